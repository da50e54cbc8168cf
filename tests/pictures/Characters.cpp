#include "app/activity/characters/QueltCharacter.h"
#include "app/interface/panels/QueltPointerMode.h"
#include "app/people/moving/CameraOrbit.h"
#include "app/people/moving/PlayerMovement.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "engine/render/Camera.h"
#include "engine/scene/Screen.h"
#include "tests/pictures/Pictures.h"
#include "tests/support/app/Visitor.h"

using namespace Quelt::Creator;

namespace {

// In front of somebody, so many metres away.
void StandBefore(Visitor& visitor, const QueltCharacter& character, float away, float aside = 0) {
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

void Show(const char* name) { Frames::Picture().SavePng(Picture::Path(std::string("characters-") + name + ".png")); }

}  // namespace

// Those of the first lesson: one greets, one strolls, one sits.
PICTURE("characters") {
  Visitor mila;
  Screen::Set({1280, 720});
  mila.Row(mila.FindScene("The eight planets")).startOnlineDirectly();
  if (!mila.Arrive()) return;
  QueltPointerMode::SetFreeCursor(true);
  if (mila.Until([&] { return mila.stage.Has("Card_r.pilot"); }, 5)) mila.stage.Click("Card_r.pilot");
  mila.stage.Run(32);  // then the lesson begins by itself
  if (mila.stage.Has("Go")) mila.stage.Click("Go");
  PlayerNetworkSetup::Instance->model()->SetActive(false);
  for (const char* name : {"Ada", "Hugo", "Vera"}) {
    if (!mila.Until(
            [&] {
              const auto* one = QueltCharacter::Find(name);
              return one && one->Body();
            },
            20)) {
      std::printf("  %s isn't there\n", name);
      continue;
    }
    StandBefore(mila, *QueltCharacter::Find(name), 2.6f);
    mila.stage.Run(1.5);
    Show(name);
  }
  mila.GoHome();
}
