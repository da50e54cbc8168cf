#pragma once
#include "app/activity/characters/QueltCharacter.h"
#include "app/interface/panels/QueltPointerMode.h"
#include "app/people/moving/CameraOrbit.h"
#include "app/people/moving/PlayerMovement.h"
#include "app/people/players/PlayerNetworkSetup.h"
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

// Into the first lesson, until one's role is given and Ada stands there. Nobody sees the visitor.
inline const Quelt::Creator::QueltCharacter* MeetAda(Visitor& visitor) {
  using namespace Quelt::Creator;
  visitor.Row(visitor.FindScene("The eight planets")).startOnlineDirectly();
  if (!visitor.Arrive() || !visitor.Appear()) return nullptr;
  QueltPointerMode::SetFreeCursor(true);
  // Who doesn't choose a role gets one.
  if (visitor.Until([&] { return visitor.stage.Has("players.briefing.start"); }, 45)) {
    visitor.Run(0.5);
    visitor.stage.Click("players.briefing.start");
  }
  PlayerNetworkSetup::Instance->model()->SetActive(false);
  const auto ada = [] {
    const QueltCharacter* one = QueltCharacter::Get("Ada");
    return one && one->Body() ? one : nullptr;
  };
  visitor.Until(ada, 20);
  return ada();
}
