/*
 * Enters the studio and goes through its video, sound and PDF elements with a camera of its own.
 * Each is shot at rest and then in use: a board is enlarged and turned to its next page, the
 * others play for a while and are stopped again.
 */
#include "app/people/moving/PlayerMovement.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "app/space/media/QueltPdfBoard.h"
#include "base/Workers.h"
#include "engine/film/FilmPlayer.h"
#include "engine/render/Camera.h"
#include "tests/pictures/Pictures.h"
#include "tests/support/app/Visitor.h"

// What plays and what is read in the first space, from where people stand before it.
PICTURE("media") {
  Visitor mila;
  Picture::SetSize({1280, 800});
  if (!mila.EnterStudio()) return;
  Camera::Main()->SetEnabled(false);  // buttons in the room are aimed at through the eye that sees them
  Camera& eye = mila.stage.Add("Eye").Add<Camera>([](Camera& camera) {
    camera.depth = 10;
    camera.near = 0.05f;
  });
  eye.node().tag = "MainCamera";
  PlayerMovement::Instance()->mainCamera = eye;
  for (RuntimeMadeObject* element : std::vector(RuntimeMadeObject::All.Get())) {
    if (element->mytype != "myvideo" && element->mytype != "myaudio" && element->mytype != "PDF") continue;
    // An element at the origin that faces along z is seen from (0.5, 0.1, -1.9): 2.4 back along
    // its forward, then moved by the fixed offset.
    Vector3 there = element->node().position(),
            from = there - element->node().forward() * 2.4f + Vector3{0.5f, 0.1f, 0.5f};
    eye.node().SetLocalPose(from, Quaternion::Looking(there - from), One);
    // The condition stays false, so the frames run for the full time; background work is finished
    // before the shot.
    auto look = [&](const char* when, double seconds) {
      mila.Until([] { return false; }, seconds);
      Workers::Finish();
      Picture::Shoot("media-" + element->mytype + "-" + when + ".png");
    };
    // Prompts show to who is near.
    if (element->mytype == "myaudio")
      PlayerNetworkSetup::Instance->node().SetPosition({from.x + 1, 0.05f, from.z + 0.9f});
    look("at-rest", 5);
    if (auto* board = element->node().Get<QueltPdfBoard>()) {
      board->opener->Grow();
      board->Step(1);
      look("large", 1);
      ViewImageOnClickManager::Instance->Close();
      look("next", 1);
      continue;
    }
    element->SetMediaPlaying(true);
    look("playing", 3);
    element->SetMediaPlaying(false);
  }
}
