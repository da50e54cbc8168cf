#pragma once
#include "app/worlds/WorldState.h"
#include "base/Only.h"
#include "engine/scene/Node.h"

class Collider;
class ObjectReseter;
class RibbonHalf;

struct RibbonState {
  int64_t cut = 0;  // when it was cut, by the room's clock; 0: it is whole
  FIELDS(cut)
};

// The ribbon before the door to the garden. Once somebody has cut it, it falls apart for everybody, and the door opens.
class CutManager final : public Component {
 public:
  static inline Only<CutManager> Instance;

  bool hasCut() const { return game_->cut != 0; }
  Collider& Area() const { return *area_; }
  void OnCut() const;  // by who plays here

  void OnCreate() override;
  void OnFrame() override;

 private:
  void Cut(RoomPlayer* by, const std::string& message);
  void Follow();
  void Mend();  // for the next session
  Routine Fall(float since);
  void AddHalf(float side);
  void OpenDoor(bool atOnce);

  WorldState<RibbonState> game_{"ribbon"};
  Ref<Node> ribbon_;
  Ref<Collider> area_;
  std::vector<Ref<RibbonHalf>> cloth_;
  bool shown_ = false;
};
