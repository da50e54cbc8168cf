/*
 * Puts visitors before screens in two scenes and saves a picture after each change of what a
 * screen shows. The lesson pictures share a way in that finds the screen by name, and a message
 * sent to it; the media picture takes whatever screens the scene has. Size and place come before
 * the first save, and a picture ends with nothing saved if its scene or screen doesn't turn up.
 */
#include "app/activity/screens/QueltScreenNotices.h"
#include "app/files/pictures/CreatorPictures.h"
#include "app/interface/panels/QueltPointerMode.h"
#include "app/making/panels/CreatorEdit.h"
#include "app/making/panels/QueltInspectorTabs.h"
#include "base/data/Assets.h"
#include "tests/pictures/Pictures.h"
#include "tests/pictures/Stand.h"
#include "tests/support/app/PlanetsLesson.h"

using namespace Quelt::Creator;

namespace {

// The big screen of the lesson.
QueltObjectScreen* Enter(Visitor& who) {
  if (!PlanetsLesson{who}.Enter()) return nullptr;
  QueltPointerMode::SetFreeCursor(true);
  // Walks a copy of the list, so the loop keeps its own pointers even if the present screens
  // change meanwhile.
  for (QueltObjectScreen* screen : std::vector(QueltObjectScreen::Present())) {
    if (IsCalled(screen->element().myName, "The big screen")) return screen;
  }
  return nullptr;
}

void CallPeople(QueltObjectScreen& screen) {
  if (Picture::InFrench())
    QueltScreenNotices::Send(screen, "Venez ici", "Il manque trois planètes.");
  else
    QueltScreenNotices::Send(screen, "Come here", "Three planets are missing.");
}

}  // namespace

// The screen of the lesson: its own lines, a list, a picture, and a message with its bell. Then its page, for makers.
PICTURE("screens") {
  Visitor jonas("jonas");  // whose lesson it is
  Picture::SetSize({1920, 1080});
  QueltObjectScreen* screen = Enter(jonas);
  if (!screen) return;
  Stand(jonas, {-2.6f, 0, 1.48f}, -90);
  Picture::Save(jonas, "screens-text", 2);
  ScreenContent list;
  list.kind = ScreenContent::List;
  list.source = "leaderboard";
  list.target = "e.steps";
  screen->Show(list);
  Picture::Save(jonas, "screens-list", 1);
  const std::string planets = "files/planets.jpg";
  // The file is kept before the screen is told to show it, since the screen gets no more than the
  // path. An asset that can't be read is kept as an empty string and doesn't stop the run.
  CreatorPictures::Keep(planets, Assets::Read("pictures/planets.jpg").value_or(""));
  screen->ShowPicture(planets);
  Picture::Save(jonas, "screens-picture", 1);
  Stand(jonas, {-1.2f, 0, 1.48f}, -90);
  CallPeople(*screen);
  Picture::Save(jonas, "screens-bell", 1);
  Quelt::UI::QueltLoc::SetLanguage("fr");
  screen->Show({});
  Picture::Save(jonas, "screens-french", 1);
  // Set to English whatever the language was at the start, so the maker's pages below don't follow
  // the French picture.
  Quelt::UI::QueltLoc::SetLanguage("en");
  Picture::Edit(jonas);
  jonas.Run(1);
  (*CreatorEdit::choose)(screen->element(), true);
  jonas.Run(2);
  QueltInspectorTabs::Open("screen");
  Picture::Save(jonas, "screens-page", 1);
  for (const char* kind : {"pictures", "list"}) {
    QueltRecords::Change(*screen, [&](ScreenBlock& block) {
      block.content.kind = kind;
      block.content.pictures = {planets, "files/film.mp4"};
    });
    Picture::Save(jonas, std::string("screens-page-") + kind, 1);
  }
}

PICTURE("screens-phone") {
  Visitor mila;
  Picture::SetSize({1200, 540});
  Picture::OnDevice(true);
  QueltObjectScreen* screen = Enter(mila);
  if (!screen) return;
  Stand(mila, {-2.6f, 0, 1.48f}, -90);
  CallPeople(*screen);
  Picture::Save(mila, "screens-phone", 1);
}

// Films and pictures become screens as soon as somebody shows something on them.
PICTURE("screens-media") {
  Visitor jonas("jonas");
  Picture::SetSize({1280, 720});
  jonas.Row(jonas.FindScene("The film of the month")).startOnlineDirectly();
  // The steps run in this order and stop at the first that fails. The last one guarantees at least
  // one screen, which the [0] further down relies on.
  if (!jonas.Arrive() || !jonas.Appear() || !jonas.Until([] { return !QueltObjectScreen::Present().empty(); })) return;
  for (QueltObjectScreen* screen : std::vector(QueltObjectScreen::Present()))
    screen->ShowText(Picture::InFrench() ? "Ce soir\nà huit heures" : "Tonight\nat eight");
  // The visitor goes 3.5 before the side that shows something, which for a screen used on its back
  // is against the node's forward. The heading is that way reversed, so that the visitor looks at
  // the screen: with ahead (1, 0, 0) it is atan2(-1, 0), or -90 degrees.
  const Node& thing = QueltObjectScreen::Present()[0]->node();
  const Vector3 ahead =
      QueltObjectScreen::Present()[0]->Look().face == ScreenBlock::Back ? -thing.forward() : thing.forward();
  Vector3 place = thing.position() + ahead * 3.5f;
  place.y = 0;
  Stand(jonas, place, std::atan2(-ahead.x, -ahead.z) * ToDegrees);
  Picture::Save(jonas, "screens-media", 1);
}
