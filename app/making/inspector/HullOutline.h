#pragma once
#include "app/space/elements/QueltElementProps.h"
#include "engine/scene/Node.h"

class Mesh;

// Lets those who make a space see the shape that people bump into, as long as they edit.
class HullOutline final : public Component {
 public:
  static bool Shown(const Node& thing) { return thing.Get<HullOutline>(); }
  static void Show(Node& thing, bool shown);
  void OnFrame() override;
  void OnDestroy() override;

 private:
  struct Drawn {
    std::string shape;
    Vector3 centre, size;
    int rises = 0;
    bool operator==(const Drawn&) const = default;
  };
  void Draw();
  Drawn drawn_;
  Ref<Node> outline_;
};
