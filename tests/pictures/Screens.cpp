#include "app/activity/players/QueltPlayers.h"
#include "app/activity/roles/QueltBriefingCard.h"
#include "app/activity/roles/QueltRolePicker.h"
#include "app/activity/screens/QueltScreenNotices.h"
#include "app/interface/panels/QueltPointerMode.h"
#include "app/making/panels/CreatorEdit.h"
#include "tests/pictures/Pictures.h"
#include "tests/pictures/Stand.h"

using namespace Quelt::Creator;

namespace {

void Save(Visitor& who, const std::string& name) {
  who.Run(1);
  Frames::Picture().SavePng(Picture::Path("screens-" + name + ".png"));
}

}  // namespace

// The screen of the lesson: its own lines, a list, a picture, and a message with its bell. Then its page, for makers.
PICTURE("screens") {
  Visitor mila;
  Picture::SetSize({1920, 1080});
  mila.Row(mila.FindScene("The eight planets")).startOnlineDirectly();
  if (!mila.Arrive() || !mila.Until([] { return !QueltObjectScreen::Present().empty(); })) return;
  QueltPointerMode::SetFreeCursor(true);
  mila.Until([] { return QueltRolePicker::IsOpen(); }, 10);
  QueltPlayers::Take("r.owl", std::nullopt);
  mila.Until([] { return QueltBriefingCard::IsOpen(); }, 10);
  mila.stage.Click("players.briefing.start");
  QueltObjectScreen* screen = nullptr;
  for (QueltObjectScreen* one : QueltObjectScreen::Present()) {
    if (one->surface()) screen = one;
  }
  if (!screen) return;
  Stand(mila, {-2.6f, 0, 1.48f}, -90);
  Save(mila, "text");
  ScreenContent list;
  list.kind = ScreenContent::List;
  list.source = "leaderboard";
  list.target = "e.points";
  screen->Show(list);
  Save(mila, "list");
  screen->ShowPicture("assets/pictures/planets.jpg");
  Save(mila, "picture");
  Stand(mila, {-1.2f, 0, 1.48f}, -90);
  QueltScreenNotices::Send(*screen, "Come here", "Three planets are missing.");
  Save(mila, "bell");
  Quelt::UI::QueltLoc::SetLanguage("fr");
  screen->Show({});
  Save(mila, "french");
  Quelt::UI::QueltLoc::SetLanguage("en");
  if (!mila.stage.Has("ToolRail/Edit")) return;
  mila.stage.Click("ToolRail/Edit");
  mila.Run(1);
  (*CreatorEdit::choose)(screen->element(), true);
  mila.Run(2);
  Save(mila, "page");
}
