/*
 * Lists the points offered for travel in a dialog and moves the local player to the chosen one.
 * Open fills the list anew each time, a button leads through Go to Teleport, and long lists get a
 * search that hides what doesn't match. Boot adds the button that opens it, and makes scripted
 * teleports to a point take over its direction.
 */
#include "app/activity/paths/QueltPlaces.h"

#include "app/blocks/world/TeleportPlayer.h"
#include "app/interface/focus/EditMode.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/interface/panels/PlayPaper.h"
#include "app/people/moving/PlayerMovement.h"
#include "app/people/players/QueltMaterialize.h"
#include "app/room/RoomTool.h"
#include "base/Text.h"
#include "engine/interface/controls/TextField.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

namespace {

constexpr float Width = 480;
// Made at the first Open and then used again; only its content is replaced.
PerRun<Own<CreatorModal>> modal;

// One place in the list. Places of a group share a header, which is null for those listed before
// the first group; words holds name and group, so a search finds both.
struct Choice {
  Ref<Node> button, header;
  std::string words;
};

void Go(QueltPoint& point) {
  (*modal)->Show(false);
  QueltPlaces::Teleport(point);
}

void AddSearch(Node& body, const std::shared_ptr<std::vector<Choice>>& choices) {
  Label& none = CreatorUI::Hint(body, "paths.places.noMatch");
  none.node().SetActive(false);
  // The search holds its own share of the choices, which must outlive Fill.
  const Action<const std::string&> search(&none, [&none, choices](const std::string& typed) {
    std::vector<Node*> headers;
    bool any = false;
    for (const Choice& choice : *choices) {
      const bool found = CreatorUI::Finds(choice.words, typed);
      if (choice.button) choice.button->SetActive(found);
      if (!choice.header) continue;
      // A header that has a match stays, even if a later place of its group has none: with A found
      // and B not, B would otherwise hide it again.
      const bool listed = std::ranges::find(headers, choice.header.Get()) != headers.end();
      if (found && !listed) headers.push_back(choice.header.Get());
      choice.header->SetActive(found || listed);
      any = any || found;
    }
    // Places without a header were skipped above before they could count, so their buttons are
    // asked here.
    for (const Choice& choice : *choices) any = any || (choice.button && choice.button->active());
    none.node().SetActive(!any);
  });
  TextField& box = CreatorUI::SearchBox(body, search);
  // Made last, but moved to index 1, just below the hint.
  CreatorUI::SearchRow(box).SetIndex(1);
}

void Fill(Node& body) {
  CreatorUI::Clear(body);
  const std::vector<QueltPoint*> places = QueltPoints::TeleportList();
  CreatorUI::Hint(body, places.empty() ? "paths.places.empty" : "paths.places.hint");
  const auto choices = std::make_shared<std::vector<Choice>>();
  std::string group;
  Ref<Node> header;
  for (QueltPoint* place : places) {
    const std::string& own = place->block().group;
    // A header is made when the group differs from the one before: "", "A", "A", "B" give two.
    // Places of one group must therefore follow each other in the list.
    if (std::exchange(group, own) != own) {
      Label& words = CreatorUI::Overline(body, "");
      words.SetText(Text::Upper(own));
      header = words.node();
    }
    QueltButton& button = CreatorUI::Button(body, "", ButtonVariant::Secondary, "location_on",
                                            {place, [place] { Go(*place); }}, ControlSize::Large);
    Factory::FillWidth(button);
    const std::string name = UI::QueltDefaultNames::Show(place->Name());
    button.label->SetText(name);
    button.label->SetTags(false).SetAlign(AlignX::Left, AlignY::Middle);
    choices->push_back({button.node(), header, name + " " + own});
  }
  if (CreatorUI::IsLong(places.size())) AddSearch(body, choices);
}

}  // namespace

void QueltPlaces::Open() {
  if (!modal.Get()) {
    modal = CreatorUI::MakeModal("QueltPlaces", "paths.places.title", Width);
    (*modal)->Closing.Listen(Action<>(modal->Get(), [dialog = modal->Get()] { dialog->Show(false); }));
    PlayPaper::Under(**modal);
    (*modal)->InPlay();
  }
  Fill(*(*modal)->body);
  (*modal)->Show(true);
}

void QueltPlaces::Teleport(const QueltPoint& point) {
  PlayerNetworkSetup* player = PlayerNetworkSetup::Instance.Get();
  PlayerMovement* movement = PlayerMovement::Instance();
  // Nobody is moved while a script holds them or they are frozen.
  if (!movement || *PlayerMovement::heldByScript || (player && player->isFrozen)) return;
  // Read before Stand changes it, as the announcement needs both ends.
  const Vector3 from = movement->node().position();
  PlayerMovement::Stand(point.Position(), point.Yaw());
  if (player) QueltMaterialize::AnnounceTeleport(player, from, point.Position());
}

void QueltPlaces::Boot() {
  RoomTools::Add({.id = "Places",
                  .group = RoomTool::Group::Rail,
                  .icon = "location_on",
                  .label = "paths.places.title",
                  .press = &QueltPlaces::Open,
                  .shown = [] {
                    // The button is there only in play, and only if at least one point is offered.
                    const auto offered = [](const QueltPoint* point) { return point->block().teleport; };
                    return !EditMode::IsOn() && std::ranges::any_of(QueltPoint::Present(), offered);
                  }});
  // Scripts that take people to a point let them look the way it looks.
  TeleportPlayer::placed->Add([](Node& thing) {
    // For anything that isn't a point this does nothing and returns false.
    const auto* point = thing.Get<QueltPoint>();
    if (point) PlayerMovement::Stand(point->Position(), point->Yaw());
    return point != nullptr;
  });
}

}  // namespace Quelt::Creator
