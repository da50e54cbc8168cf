#pragma once
#include "app/people/moving/CameraOrbit.h"
#include "app/people/moving/PlayerMovement.h"
#include "tests/support/app/Visitor.h"

// Puts who plays here to this place, looking that way.
inline void Stand(Visitor& who, Vector3 place, float heading) {
  PlayerMovement::Instance()->changeMyPosition(place);
  PlayerMovement::Instance()->node().SetRotation(Quaternion::Euler({0, heading, 0}));
  if (CameraOrbit* orbit = CameraOrbit::Current()) orbit->xDeg = heading;
  who.Run(0.5);
}
