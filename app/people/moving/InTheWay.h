#pragma once
#include "engine/render/Camera.h"

// Posts, shelves and whatever else stands between the view and the person it is about thin out like glass. Walls and
// ceilings stay whole: nobody looks out of a room through them.
class InTheWay {
 public:
  static void Clear(const Camera& view, Vector3 subject, float ground);  // in each frame
  static void Leave();                                                   // everything is whole again
};

// Says whether all that is below a node are walls and roofs, or may thin out. Without it, the size of each thing tells.
class PartOfBuilding final : public Component {
 public:
  bool isWall = true;
};
