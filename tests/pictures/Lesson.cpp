#include <cstdio>

#include "app/activity/items/QueltBag.h"
#include "app/activity/items/QueltItemRoom.h"
#include "app/activity/players/QueltPlayers.h"
#include "app/activity/roles/QueltBriefingCard.h"
#include "app/activity/roles/QueltRolePicker.h"
#include "app/activity/spots/QueltDropSpot.h"
#include "app/blocks/language/ExecutableContext.h"
#include "app/blocks/language/VariablesManager.h"
#include "app/interface/panels/QueltPointerMode.h"
#include "app/people/moving/CameraOrbit.h"
#include "app/people/moving/PlayerMovement.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "engine/scene/Screen.h"
#include "tests/pictures/Pictures.h"
#include "tests/support/app/Visitor.h"

using namespace Quelt::Creator;

namespace {

// In the axes of the studio's plan, in which the lesson is written.
void Stand(Visitor& visitor, double x, double y, double z, float heading) {
  PlayerMovement& player = *PlayerMovement::Instance();
  player.changeMyPosition(Vector3(-x, y, z));
  player.node().SetRotation(Quaternion::Euler({0, heading, 0}));
  CameraOrbit::Current()->xDeg = heading;
  visitor.stage.Run(1);
}

void Show(Visitor& visitor, const char* name) {
  visitor.stage.Run(0.5);
  Frames::Picture().SavePng(Picture::Path(std::string("lesson-") + name + ".png"));
}

// Takes the ball, and puts it onto the stand where it belongs. The tomato, also a red ball, belongs to Hugo.
bool CarryHome(Visitor& visitor, const std::string& name) {
  for (QueltItem* item : QueltItem::Present()) {
    if (item->element().myName != name || !visitor.Until([&] { return item->Def() != nullptr; }, 10)) continue;
    for (QueltDropSpot* stand : QueltDropSpot::Present()) {
      if (stand->Person() || !stand->Accepts(item->Unit())) continue;
      QueltItemRoom::Take(*item, false);
      if (!visitor.Until([] { return QueltBag::Hand() != nullptr; }, 10)) return false;
      stand->PutHand();
      return visitor.Until([&] { return stand->Complete(); }, 10);
    }
  }
  return false;
}

}  // namespace

// The eight planets, from the door to the argument.
PICTURE("lesson") {
  Visitor mila;
  Screen::Set({1280, 720});
  mila.Row(mila.FindScene("The eight planets")).startOnlineDirectly();
  if (!mila.Arrive() || !mila.Until([] { return PageExecutionRegistry::IsRunning("planets"); })) return;
  QueltPointerMode::SetFreeCursor(true);
  mila.Until([] { return QueltRolePicker::IsOpen(); }, 10);
  QueltPlayers::Take("r.owl", std::nullopt);
  mila.Until([] { return QueltBriefingCard::IsOpen(); }, 10);
  mila.stage.Click("players.briefing.start");
  mila.Run(1);
  Show(mila, "1-arrival");
  Stand(mila, -3, 0, 7.6, 0);
  Show(mila, "2-garden");
  struct {
    const char *ball, *name;
    double x, y, z;
  } balls[] = {{"Red ball", "3-mars", -2.2, -0.36, 9.3},
               {"Large ball", "4-jupiter", -3.8, -0.36, 11.6},
               {"Blue ball", "5-neptune", -4.2, -0.36, 31.5}};
  for (auto& ball : balls) {
    Stand(mila, ball.x, ball.y, ball.z, 0);
    Show(mila, ball.name);
    if (!CarryHome(mila, ball.ball)) std::printf("  %s can't be carried home\n", ball.ball);
  }
  Stand(mila, 1.5, 0, 2.4, 0);
  Show(mila, "6-stands");
  // The rest of the way, without waiting for anybody.
  const auto step = [&](int number) {
    const auto value = [](const char* name) {
      return PageExecutionRegistry::GetContext("planets")->PageVariables->GetVariableByKey(name);
    };
    while (mila.Until([&] { return value("stage")->Int() >= 2; }, 10) && value("stage")->Int() < number) {
      value("clock")->Set(1000);
      mila.Run(1.2);
    }
  };
  step(3);
  Stand(mila, -3.4, 0, 0.2, 20);
  Show(mila, "7-hugo");
  step(6);
  Stand(mila, 1.2, 0, 0.6, 130);
  Show(mila, "8-vera");
  step(7);
  Stand(mila, 3.4, 0, 1, 280);
  Show(mila, "9-argument");
  step(9);
  Stand(mila, 3.4, 0, -1.2, 0);
  Show(mila, "10-sizes");
  step(11);
  Show(mila, "11-final-round");
  step(12);
  Stand(mila, -1, 0, -1, 60);
  Show(mila, "12-sky");
  mila.GoHome();
}
