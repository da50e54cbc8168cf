#pragma once
#include <optional>

#include "app/space/elements/RuntimeMadeObject.h"

// Soft dark spots under the things that people have put into a room: without them, things seem to float. A thing has
// its spot once it stands still, and all spots are one mesh.
class GroundShades final : public Component {
 public:
  void OnCreate() override;
  void OnLateFrame() override;

 private:
  struct Spot {
    Vector3 middle, along, aside;  // on the ground: its middle, and half of its length and width from there
    float height = 0;              // of the thing
    float Margin() const;          // how far it reaches beyond its thing
  };
  struct Thing {
    Ref<RuntimeMadeObject> element;
    Matrix4 place;
    bool seen = false, measured = false;
    double since = 0;          // it has stood there like this
    size_t look = 0;           // what of it was measured; 0: nothing
    std::optional<Spot> sole;  // with which it would stand on something
    std::optional<Spot> spot;  // as it is drawn
  };
  void List();
  static std::optional<Spot> Measure(Thing& thing);
  static std::optional<Spot> SoleOf(const Node& node, const std::vector<const MeshRenderer*>& parts);
  void Draw();

  std::vector<Thing> things_;
  int version_ = -1;
  Ref<MeshRenderer> drawn_;
};
