/*
 * Crowds the screen with cards and saves it twice per layout: first with what FillPlaces adds,
 * then with the tools panel, a badge, a conversation, a toast and a standing notice competing for
 * the same room. Draw sets the device and size before it builds the interface, because FillPlaces
 * words its cards by what DeviceManager says at that moment. The cards of the first picture stay
 * up for the second.
 */
#include "app/Start.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/kit/QueltUIFactory.h"
#include "app/interface/notices/QueltStandingNotice.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/notices/ScreenNews.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltUiScale.h"
#include "app/room/MainSceneUI.h"
#include "app/room/QueltToolsPanel.h"
#include "app/room/map/QueltMiniMap.h"
#include "tests/pictures/Pictures.h"

using namespace Quelt::UI;
using Factory = QueltUIFactory;

namespace {

// The colour is set on the finished text, so this relies on Factory::Text giving its node a
// QueltThemedText.
void Say(Node& parent, TextRole role, const char* words, ColorRole colour = ColorRole::TextPrimary) {
  Factory::Text(parent, "Words", role, "", words, Align::MiddleLeft).node().Get<QueltThemedText>()->SetColor(colour);
}

// Hands back the card so that callers can chain FillWidth and SetShort. An empty line adds no
// second text at all, as with the card about the red team.
ScreenCard& Add(ScreenPlace place, const char* name, int rank, const char* title, const char* line) {
  ScreenCard& card = ScreenPlaces::Add(place, name, rank);
  Say(card.body(), TextRole::BodyStrong, title);
  if (*line) Say(card.body(), TextRole::BodySmall, line, ColorRole::TextSecondary);
  return card;
}

// What people see who are busy with everything at once.
void FillPlaces() {
  Add(ScreenPlace::Left, "Task", 0, "Bring Mars to Ada", "She knows where it belongs. It is the one that looks rusty.")
      .FillWidth()
      .SetShort("flag", "2 / 5", "Bring Mars to Ada");
  Add(ScreenPlace::Left, "Talk", 10, "You talk with the red team", "").SetShort("mic", "", "Red team");
  Add(ScreenPlace::Right, "Stars", 0, "Hidden stars", "Leo found the last one").FillWidth().SetShort("search", "3 / 8");
  Add(ScreenPlace::Right, "Oxygen", 10, "Oxygen", "72 %").FillWidth().SetShort("air", "72 %");
  for (const char* score : {"Points 120", "Red team 340", "Curiosity 60 %", "Patience 3"})
    Say(ScreenPlaces::Add(ScreenPlace::Scores, score).body(), TextRole::BodyStrong, score);
  const bool phone = DeviceManager::IsMobile();  // has no keys, and a bag as narrow as a finger
  Add(ScreenPlace::Bottom, "Keys", 10,
      phone ? "Give it to Ada    Put it in the bag" : "E  give it to Ada    Q  put it in the bag", "");
  Add(ScreenPlace::Bag, "Bag", 0, phone ? "Mars" : "Mars     Saturn     Moon     Key", "");
}

// The letters count on a desktop only: the Large that comes with the phone changes nothing. Names
// grow from the layout, so "wide" gives "places-wide" and "places-wide-busy".
void Draw(const std::string& name, QueltUiScale::Size letters, bool phone) {
  Stage stage(StartQuelt);
  Picture::OnDevice(phone);
  Picture::SetSize(phone ? Vector2{2400, 1080} : Vector2{1920, 1080});
  if (!DeviceManager::IsMobile()) QueltUiScale::Set(letters);  // phones have letters of their own
  Node& screen = stage.Add("Interface");
  // Stays inactive while the interface and the map are built beneath it, so that both come alive
  // together once they are complete.
  screen.SetActive(false);
  MainSceneUI::Build(screen);
  QueltMiniMap::Build(screen);
  screen.SetActive(true);
  stage.Run(0.3);
  FillPlaces();
  stage.Run(0.5);
  Picture::Save(stage, "places-" + name);
  // Has to follow the first Save, which shows the cards without the panel and the news.
  QueltToolsPanel::Toggle();
  ScreenNews::Show(ScreenNews::Badge, [](Node& plate) {
    Say(plate, TextRole::Caption, "BADGE EARNED", ColorRole::Accent);
    Say(plate, TextRole::Heading, "Good listener");
  });
  Add(ScreenPlace::Conversation, "Replies", 10, "Red team: everybody votes",
      "Mars: solid ground, and ice at the poles.")
      .FillWidth();
  QueltToasts::Show("Inès has joined.");
  QueltStandingNotice::Raise(QueltStandingNotice::Muted, 0xE02B, QueltLoc::Get("admin.standing.muted"), "",
                             ColorRole::Warning);
  stage.Run(0.6);
  Picture::Save(stage, "places-" + name + "-busy");
}

}  // namespace

// Where cards for people who play stand, and what gives way.
PICTURE("places") {
  Draw("wide", QueltUiScale::Size::Normal, false);
  Draw("narrow", QueltUiScale::Size::Larger, false);
  Draw("phone", QueltUiScale::Size::Large, true);
}
