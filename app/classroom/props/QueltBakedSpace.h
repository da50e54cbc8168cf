#pragma once
#include "engine/render/Environment.h"
#include "engine/scene/Node.h"

class RuntimeMadeObject;

// Marks a space that comes as one object: names points in it, and lights the room with three colours of its own while
// it is shown.
class QueltBakedSpace final : public Component {
 public:
  Ref<Node> Points;  // its children are the points: "Spawn" first of all
  bool SetAmbient = true;
  Color AmbientSky{0.86f, 0.86f, 0.84f, 1}, AmbientEquator{0.74f, 0.75f, 0.74f, 1},
      AmbientGround{0.55f, 0.55f, 0.53f, 1};

  Node* Point(std::string_view name) const { return Points ? Points->Child(name) : nullptr; }
  // So that its point "Spawn" lies below who is to stand there.
  Vector3 PlaceFor(Vector3 feet) const;
  static void Arrive(RuntimeMadeObject& placed);  // one that somebody here has just placed stands around them
  void OnEnable() override;
  void OnDisable() override;

 private:
  bool applied_ = false;
};
