#pragma once
#include "app/activity/characters/QueltCharacter.h"
#include "app/people/moving/CameraOrbit.h"
#include "app/people/moving/PlayerMovement.h"
#include "tests/support/app/Visitor.h"

// Puts a visitor in front of somebody, so many metres away, and lets them look there.
inline void StandBefore(Visitor& visitor, const Quelt::Creator::QueltCharacter& character, float away,
                        float aside = 0) {
  const Vector3 forward = character.node().rotation() * Forward, right = character.node().rotation() * Right;
  const Vector3 place = character.node().position() + forward * away + right * aside;
  PlayerMovement& player = *PlayerMovement::Instance();
  player.changeMyPosition(place);
  const Vector3 look = character.node().position() - place;
  const float heading = std::atan2(look.x, look.z) * ToDegrees;
  player.node().SetRotation(Quaternion::Around(Up, heading));
  CameraOrbit::Current()->xDeg = heading;
  visitor.stage.Run(1);
}
