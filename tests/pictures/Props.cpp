/*
 * Walks a visitor through the ready-made Studio and shoots what can be used there, from one fixed
 * standpoint to the next. The order matters, since each step works on the state the last one left:
 * the ball is taken before it is thrown, and the visitor sits before standing up.
 */
#include "app/classroom/props/ChairSystem.h"
#include "app/classroom/props/QueltSceneProp.h"
#include "app/classroom/props/QueltWebWindow.h"
#include "app/classroom/props/SpeakerSystem.h"
#include "app/classroom/props/WebViewPhotonReciever.h"
#include "app/people/moving/CameraManager.h"
#include "app/people/moving/PlayerMovement.h"
#include "app/space/media/QueltSpaceVideo.h"
#include "tests/pictures/Pictures.h"
#include "tests/support/app/Visitor.h"
#include "tests/support/engine/HiddenDisplay.h"

// What people use in the ready-made Studio: balls and a hoop on its terrace, chairs, pieces of a kit, a web page.
PICTURE("props") {
  // Declared before the visitor, so it is destroyed after them and is there as long as they are.
  const HiddenDisplay display;
  Visitor mila;
  Picture::OnDevice(false);
  if (!mila.EnterReadyMade("Studio") || !mila.Appear()) return;
  // Chairs may arrive after the room does, and SitRandomly below needs them.
  mila.Until([] { return ChairSystem::Here && !ChairSystem::Here->chairs.empty(); });
  const auto save = [&](const std::string& name, double seconds) {
    mila.Until([] { return false; }, seconds);
    Picture::Shoot("props-" + name + ".png");
  };
  const auto look = [&](Vector3 from, float heading, float pitch) {
    // The heading goes to the player, the pitch to the orbit camera, and only if there is one.
    PlayerMovement::Stand(from, heading);
    if (CameraOrbit* camera = CameraOrbit::Current()) camera->yDeg = pitch;
  };
  // The hoop stands in the corner of the terrace.
  const std::vector<QueltSceneProp*> balls = Scenes::Active().top().AllBelow<QueltSceneProp>();
  look({0.6f, 0.05f, 6.6f}, 78, 4);
  save("terrace", 3);
  if (!balls.empty()) {
    // The ball is put about 0.4 metres aside of where the visitor stands, within reach, before it
    // is taken.
    balls.front()->node().SetPosition({1, 1, 6.7f});
    balls.front()->TakeInFront();
    if (CameraOrbit* camera = CameraOrbit::Current()) camera->xDeg = 58;  // its way shows from the side
    save("throw", 2);
    balls.front()->Pressed();
    save("thrown", 0.5);
  }
  look({4, 0.05f, -3}, 180, 8);
  save("kit", 2);
  look({3.2f, 0.05f, 1}, 180, 8);
  save("chair", 2);
  ChairSystem::Here->SitRandomly();
  save("sits", 8);
  ChairSystem::Here->StandUp();
  mila.Run(3);
  look({-4, 0.05f, -0.7f}, 270, 4);
  save("board", 2);
  QueltWebWindow::Open(QueltVideoServer::Root() + "sunrise-wide.png");
  mila.Until(
      [] {
        const WebPage* page = QueltWebWindow::Opened ? QueltWebWindow::Opened->node().Below<WebPage>() : nullptr;
        // The wait ends when the page has a title and no longer loads, or at once if no page is
        // there to wait for.
        return !page || (!page->title().empty() && !page->loading());
      },
      30);
  save("window", 2);
  QueltWebWindow::CloseOpen();
  if (auto* speaker = Scenes::Active().top().Below<SpeakerSystem>()) speaker->Open();
  save("speaker", 1.5);
}
