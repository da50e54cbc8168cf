#pragma once
#include "engine/render/Camera.h"

// Posts, shelves and whatever else stands between the view and the person it is about thin out like glass. Walls stay
// whole: nobody looks out of a room through them.
class InTheWay {
 public:
  static void Clear(const Camera& view, Vector3 subject, float ground);  // in each frame
  static void Leave();                                                   // everything is whole again
};

// Says of everything below a node whether it is a part of the building. Without, tall and wide things are walls.
class PartOfBuilding final : public Component {
 public:
  bool isWall = true;
};
