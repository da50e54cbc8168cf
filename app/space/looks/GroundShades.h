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
  };
  struct Thing {
    Ref<RuntimeMadeObject> element;
    Matrix4 place;
    bool seen = false, measured = false;
    double since = 0;  // it has stood there like this
    std::optional<Spot> spot;
  };
  void List();
  static std::optional<Spot> Measure(const RuntimeMadeObject& element);
  void Draw();

  std::vector<Thing> things_;
  int version_ = -1;
  Ref<MeshRenderer> drawn_;
};
