/*
 * Hooks screens into the start of the program in two stages: what other code looks up by name or
 * kind is registered on loading, and the services that run are booted after the first scene.
 */
#include "app/activity/screens/MadeForWords.h"
#include "app/activity/screens/QueltScreenNotices.h"
#include "app/activity/screens/ScreenBlocks.h"
#include "app/activity/screens/ScreenDesk.h"
#include "app/activity/screens/ScreenLists.h"
#include "app/activity/screens/ScreenSurface.h"
#include "app/activity/screens/ScreenTab.h"
#include "app/activity/screens/ScreenValues.h"
#include "app/space/looks/CanvasCopies.h"
#include "engine/scene/Program.h"

using namespace Quelt::Creator;

void StartActivityScreens(Start& start) {
  start.Loaded([] {
    QueltRecords::Add<QueltObjectScreen>(QueltObjectScreen::Kind);
    ScreenValues::Boot();
    ScreenLists::Boot();
    ScreenTab::Register();
    RegisterScreenBlocks();
  });
  start.AfterFirstScene([] {
    ScreenDesk::Boot();
    MadeForWords::Boot();
    QueltScreenNotices::Boot();
    CanvasCopies::LyingOn->Listen(CanvasCopies::Tell([](const Node& thing, std::vector<Node*>& canvases) {
      // A thing without a screen, or whose screen has no surface at the moment, adds no canvas.
      const auto* screen = thing.Get<QueltObjectScreen>();
      if (screen && screen->surface()) canvases.push_back(&screen->surface()->node());
    }));
  });
}
