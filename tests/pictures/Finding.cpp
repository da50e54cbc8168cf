/*
 * Photographs what helps people find their way: a visitor's map, tools and reactions, then a
 * creator's ghost, view from above, tour and list of checks. Both pictures go through the same
 * three looks. Enter() applies a look and Leave() takes back its scale and language, so that the
 * next one starts from the same state.
 */
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/screen/QueltUiScale.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/making/editing/QueltEditTarget.h"
#include "app/making/guidance/QueltSceneCheck.h"
#include "app/making/panels/QueltEditRail.h"
#include "app/making/topview/QueltTopView.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Screen.h"
#include "tests/pictures/Pictures.h"
#include "tests/support/app/Visitor.h"

namespace {

struct Look {
  const char *name, *language;
  Vector2 size;
  bool larger;
};
constexpr Look Looks[] = {
    {"", "en", {1920, 1080}, false}, {"-small", "fr", {1280, 720}, true}, {"-phone", "fr", {1200, 540}, false}};

// Size, language and scale are set before the studio is entered, so its interface comes up with
// them.
bool Enter(Visitor& mila, const Look& look) {
  using Quelt::UI::QueltUiScale;
  Picture::SetSize(look.size);
  Quelt::UI::QueltLoc::SetLanguage(look.language);
  if (look.larger) QueltUiScale::Set(QueltUiScale::Size::Larger);
  return mila.EnterStudio() && mila.Appear();
}

void Save(const char* name, const Look& look) { Picture::Shoot(name + std::string(look.name) + ".png"); }

void Leave(Visitor& mila) {
  Quelt::UI::QueltUiScale::Set(Quelt::UI::QueltUiScale::Size::Normal);
  Quelt::UI::QueltLoc::SetLanguage("en");
  mila.GoHome();
}

}  // namespace

// The map of a room, its card of tools, and the reactions.
PICTURE("room-screen") {
  for (const Look& look : Looks) {
    Visitor mila;
    if (!Enter(mila, look)) return;
    mila.Run(2);
    Save("room-map", look);
    mila.stage.Click("ToolRail/Tools");
    mila.Run(0.8);
    Save("room-tools", look);
    // The card is put away first, so it isn't in the picture of the reactions.
    mila.stage.Click("ToolsCard/Head/HideLeftMenu");
    mila.stage.Click("ToolRail/Animations");
    mila.Run(0.5);
    Save("room-reactions", look);
    mila.stage.Click("Reactions/Middle");
    Leave(mila);
  }
}

// A creator's map of the space, a ghost on its way, and what guides them.
PICTURE("finding") {
  for (const Look& look : Looks) {
    Visitor mila;
    if (!Enter(mila, look)) return;
    mila.Run(2);
    Picture::Edit(mila);
    mila.Run(1);
    // The first thing on the shelf, whichever it is, at a point where the mouse can reach it.
    const Vector2 tile = mila.stage.Reach(*mila.stage.Shown("ToolBox/Card/Shelf/Viewport/Content").children().front());
    mila.stage.MoveMouse(tile);
    mila.stage.HoldMouse(true);
    const Vector2 size = Screen::Size();  // on tablets, not that of the look
    // Drags in four moves instead of one jump. From a tile at (100, 900) on a screen of 1920 by
    // 1080 the goal is (864, 324), and the first move, a tenth of the way, ends near (176, 842).
    for (float share : {0.1f, 0.4f, 0.7f, 1.0f}) mila.stage.MoveMouse(Lerp(tile, size * Vector2{0.45f, 0.3f}, share));
    mila.Run(2);
    mila.stage.MoveMouse(size * Vector2{0.46f, 0.3f});
    mila.Run(0.2);
    Save("ghost", look);
    // Letting go is what sets the thing down; the picture before was taken with the button still
    // held.
    mila.stage.HoldMouse(false);
    mila.Run(3);
    Save("ghost-landed", look);
    QueltTopView::Set(true);
    Picture::TurnToThing(mila);
    Save("topview", look);
    // Nothing stays chosen from the picture before, and the view takes in the whole space.
    QueltEditPresenter::Ensure().Session().Deselect();
    QueltTopView::Instance->FitAll();
    mila.Run(1.5);
    Save("topview-all", look);
    QueltTopView::Set(false);
    Quelt::Creator::QueltEditRail::OpenTool("points");
    mila.Run(0.6);
    Save("tour", look);
    Quelt::Creator::QueltEditRail::CloseTool("points");
    // Adds a check that always reports two unfinished things, so the window has these entries
    // whatever state the room is in. It must be there before the window opens.
    Quelt::Creator::QueltSceneCheck::Add({"route", "check.path.noStops", [] {
                                            return std::vector<Quelt::Creator::QueltSceneCheck::Unfinished>{
                                                {"Tour of the studio", nullptr}, {"Way out", nullptr}};
                                          }});
    Quelt::Creator::QueltSceneCheck::Open();
    mila.Run(0.8);
    Save("check", look);
    Leave(mila);
  }
}
