#pragma once
#include "base/Only.h"
#include "engine/scene/Node.h"

struct SpaceWalk;

// What people do together in the museum: each attraction is a child of its own.
class Museum final : public Component {
 public:
  static constexpr const char* World = "museum";
  static inline Only<Museum> Instance;
  static void Find(Node& root, SpaceWalk& walk);  // once the world stands
  static void AddTools();

 private:
  void Build(SpaceWalk& walk);
  void AddPoems();
  bool built_ = false;
};
