/*
 * Brings a visitor into a ready-made place and photographs one state after another in a single
 * session, so what one step leaves behind is still there in the next. A second person takes part
 * through his own connection, which has to be pumped while the visitor's time runs.
 */
#include "app/classroom/props/WebViewPhotonReciever.h"
#include "app/network/Multiplayer.h"
#include "app/people/arriving/Stroller.h"
#include "app/people/moving/CameraManager.h"
#include "app/people/moving/PlayerMovement.h"
#include "app/room/QueltToolsPanel.h"
#include "app/room/places/CameraCloseView.h"
#include "app/room/places/ReadyMadePlaces.h"
#include "app/space/media/QueltSpaceVideo.h"
#include "app/space/media/QueltVideoGrow.h"
#include "engine/render/Camera.h"
#include "tests/pictures/Pictures.h"
#include "tests/support/app/Meanwhile.h"
#include "tests/support/app/Visitor.h"
#include "tests/support/engine/HiddenDisplay.h"

// A class in the ready-made Studio: the room set in three ways, a raised hand, a picture looked at closely, a film, a
// page.
PICTURE("classroom") {
  // Declared before the visitor, so it outlives her: locals are destroyed in reverse order.
  const HiddenDisplay display;
  Visitor mila;
  Picture::OnDevice(false);
  if (!mila.EnterReadyMade("Studio") || !mila.Appear()) return;
  // The place may still be loading after arrival, and the arrangements are used further down.
  mila.Until([] { return ReadyMadePlaces::Here && !ReadyMadePlaces::Here->Arrangement().IsNull(); });
  const auto jonas = Make<Stroller>("Jonas", 2);
  jonas->pose.position = {1.5f, 0, 0.7f};
  jonas->pose.heading = 90;
  jonas->pose.handUp = true;
  jonas->Follow(Multiplayer::Client());
  // Jonas is pumped for as long as the visitor runs, so his pose goes on arriving until the
  // picture is taken.
  const auto save = [&](const std::string& name, double seconds) {
    Meanwhile(mila, [&] { jonas->Pump(); }, seconds);
    Picture::Shoot("classroom-" + name + ".png");
  };
  PlayerMovement::Stand({4.6f, 0.05f, 0.9f}, 270);
  save("hand", 4);
  // The last way, groups, stays set for the pictures that follow.
  for (const char* way : {"rows", "open", "groups"}) {
    ReadyMadePlaces::Here->Arrangement().SelectEnvironement(way);
    save(way, 1.5);
  }
  QueltToolsPanel::Toggle();
  save("tools", 1);
  QueltToolsPanel::Toggle();
  // Only the first view at least 0.1 wide is photographed. The visitor stands 1.6 in front of it,
  // at floor height whatever the height of the view, and Escape leaves the close view again.
  for (const auto& view : CameraCloseView::Instances.Get()) {
    if (!view || view->size.x < 0.1f) continue;
    const Vector3 at = view->node().position() + view->node().rotation() * Forward * 1.6f;
    PlayerMovement::Stand({at.x, 0.05f, at.z}, 0);
    mila.Run(0.5);
    view->onClickBtn();
    save("close", 2);
    mila.stage.Press(Key::Escape);
    break;
  }
  PlayerMovement::Stand({-2.6f, 0.05f, 1.2f}, 270);
  webViewPhotonReciever& pages = *webViewPhotonReciever::Instance;
  pages.ShowCurrentWebView();
  // In a data address a bare # would begin the fragment and cut the page off, so the colour is
  // written with %23.
  pages.canvasWebView().Open(
      "data:text/html,<body style='font:28px sans-serif;padding:60px;background:%23fdf8ef'><h1>Our solar system</h1>"
      "<p>Eight planets go around the sun.</p>");
  save("page", 5);
  pages.canvasWebView().Open(QueltVideoServer::Root() + "sunrise-wide.png");
  pages.startSharing(0);
  save("shared", 3);
  pages.ShowCurrentWebView();
  save("board", 2);
  if (auto* film = Scenes::Active().top().AllBelow<QueltVideoGrow>().front()) film->Grow();
  save("film", 2);
}
