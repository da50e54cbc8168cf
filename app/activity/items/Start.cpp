/*
 * Joins items to the rest of the program: it registers their record, tab, clues, role gifts and
 * presence rule, and boots the classes that run them. StartActivityItems only hands out the work,
 * some for Loaded and some for AfterFirstScene. The functions above it are callbacks that run
 * later, such as when a role is given out or its panel is built.
 */
#include "app/activity/clues/QueltClues.h"
#include "app/activity/conditions/PresenceInPlay.h"
#include "app/activity/items/ItemDecision.h"
#include "app/activity/items/ItemDesk.h"
#include "app/activity/items/ItemGifts.h"
#include "app/activity/items/ItemLooks.h"
#include "app/activity/items/ItemTab.h"
#include "app/activity/items/ItemsSection.h"
#include "app/activity/items/QueltBag.h"
#include "app/activity/items/QueltItem.h"
#include "app/activity/items/QueltItemRoom.h"
#include "app/activity/items/QueltItems.h"
#include "app/activity/players/QueltPlayers.h"
#include "app/activity/players/RoleGifts.h"
#include "app/activity/roles/QueltPlayerSetupPanel.h"
#include "app/activity/roles/RoleRows.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/making/panels/CreatorLinks.h"
#include "engine/scene/Program.h"
#include "engine/scene/Scene.h"

using namespace Quelt::Creator;

namespace {

// Both values are set before the event, so that its listeners see the new pair together.
void TakeSetup() {
  QueltBag::Slots = QueltPlayers::Setup().bagSlots;
  QueltBag::ShowEmpty = QueltPlayers::Setup().bagEmpty;
  (*QueltBag::Changed)();
}

void GiveItemsOf(const RoleDef& role) {
  for (const std::string& type : role.does.items) ItemGifts::GiveHere(type, 1);
}

// With which things a role begins.
void BuildItemsOfRole(Node& section, QueltPlayerSetupPanel& panel) {
  QueltItems::LoadMine().Forget();
  CreatorUI::Label(section, "players.does.items", TextRole::BodyStrong);
  RoleRows::Things kinds;
  // The first name given for a type stays. So the library's name goes before that of a placed
  // item, and NameOf serves only what neither of them has.
  const auto add = [&](const std::string& type, const std::string& name) {
    if (!type.empty() && !std::ranges::count(kinds, type, &CreatorLists::Option::id)) kinds.push_back({type, name});
  };
  for (const ItemDef& def : QueltItems::Here()) add(def.id, def.Name());
  for (const QueltItem* item : QueltItem::Present()) add(item->block().type, item->Name());
  // Types that the role already holds are added even if they are neither in the library nor
  // placed, or they would have no chip here.
  for (const std::string& type : panel.Role()->does.items) add(type, QueltItems::NameOf(type));
  if (kinds.empty()) return (void)CreatorLinks::ToTool(section, "players.does.items.none", "items");
  CreatorUI::Hint(section, "players.does.items.hint");
  RoleRows::Chips(section, panel, RoleRows::Sorted(std::move(kinds)),
                  [](RoleDef& role) -> std::vector<std::string>& { return role.does.items; });
}

// One clue at most for each type, and none if its definition has no clue.
std::vector<SceneClue> CluesOf(const ItemDef& def) {
  if (!def.clue) return {};
  return {{.def = *def.clue,
           .kind = SceneClue::Item,
           .where = Quelt::UI::QueltLoc::Get("kit.source.item", {def.Name()}),
           .picture = def.icon}};
}

bool StaysHidden(const RuntimeMadeObject& thing) {
  constexpr std::string_view Shows[]{"items_visibility"};
  const auto* item = thing.node().Get<QueltItem>();
  // An object that is no item gives false, so this rule doesn't touch it. A hidden item stays away
  // unless PresenceInPlay reports a script for its visibility.
  return item && item->block().hidden && !PresenceInPlay::ByScript(thing, Shows);
}

// A type that is placed three times is listed three times.
std::vector<std::string> PlacedKinds() {
  std::vector<std::string> kinds;
  for (const QueltItem* item : QueltItem::Present()) kinds.push_back(item->block().type);
  return kinds;
}

}  // namespace

void StartActivityItems(Start& start) {
  start.Loaded([] { QueltRecords::Add<QueltItem>(QueltItem::Kind); });
  start.Loaded(&ItemTab::Register);
  start.AfterFirstScene(&ItemsSection::Boot);
  start.AfterFirstScene(&QueltItems::Boot);
  start.AfterFirstScene(
      [] { QueltClues::Register(LibraryClues<ItemDef>::In(QueltItems::Library(), &CluesOf, &PlacedKinds)); });
  start.AfterFirstScene(&ItemGifts::Boot);
  start.AfterFirstScene([] { QueltPlayers::SetupChanged->Listen(Action<>(&TakeSetup)); });
  start.AfterFirstScene(&ItemDesk::Boot);
  start.AfterFirstScene(&ItemLooks::Boot);
  start.AfterFirstScene(&QueltItemRoom::Boot);
  // The class works through static methods except for OnFrame, which needs this one instance on a
  // node.
  start.AfterFirstScene([] { Scenes::Kept().Add("QueltItemRoom").Add<QueltItemRoom>(); });
  start.Loaded([] {
    PresenceInPlay::StaysAway->Add(&StaysHidden);
    RoleGifts::Add(&GiveItemsOf);
    QueltPlayerSetupPanel::AddRoleRow(QueltPlayerSetupPanel::Tab::Does, &BuildItemsOfRole);
  });
}
