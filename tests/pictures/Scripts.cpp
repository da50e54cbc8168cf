#include <cstdio>

#include "app/blocks/language/ExecutableContext.h"
#include "app/blocks/language/ObjectSelectorRegistry.h"
#include "app/blocks/world/WorldPointerListener.h"
#include "app/people/moving/CameraOrbit.h"
#include "app/people/moving/PlayerMovement.h"
#include "app/people/moving/QueltPointerMode.h"
#include "app/people/pointing/QueltViewer.h"
#include "engine/render/Camera.h"
#include "engine/scene/Screen.h"
#include "tests/pictures/Pictures.h"
#include "tests/support/app/Visitor.h"

// Somebody clicks the globe of the studio: it turns, and the words on the wall count.
PICTURE("scripts") {
  Visitor mila;
  Screen::Set({1280, 720});
  mila.Row(mila.FindScene("Morning in the studio")).startOnlineDirectly();
  if (!mila.Arrive() || !mila.Until([] { return PageExecutionRegistry::IsRunning("globe"); })) return;
  Node* globe = ObjectSelectorRegistry::GetObject("Globe");
  if (!globe || !mila.Until([&] { return globe->Get<WorldPointerListener>() != nullptr; })) return;
  PlayerMovement::Instance()->changeMyPosition(globe->position() + Vector3{-1.6f, 0, 1.2f});
  Vector3 way = globe->position() - PlayerMovement::Instance()->node().position();
  CameraOrbit::Current()->xDeg = std::atan2(way.x, way.z) * ToDegrees - 25;  // beside her
  QueltPointerMode::SetFreeCursor(true);
  mila.stage.Run(1);
  Vector3 seen = QueltViewer::Camera()->ToScreen(globe->position() + Up * 0.15f);
  mila.stage.ClickAt({seen.x, seen.y});
  for (int i = 1; i <= 5; ++i) {
    Frames::Picture().Resized(960, 540).SavePng(Picture::Path("scripts-" + std::to_string(i) + ".png"));
    std::printf("  the globe stands at %.0f degrees\n", globe->rotation().ToEuler().y);
    mila.stage.Run(1.05);
  }
  mila.GoHome();
}
