/*
 * Supplies the rows of ranked lists on screens. Boot registers three sources: the people in a
 * zone, the finders of a hunt and the contents of a drop spot. Each has functions that offer
 * targets, name one and turn its id into at most the wanted number of rows. Screens and their
 * settings look sources up by id, so a feature can add its own through Register, and one that
 * fills its rows through Add gets shared places for ties.
 */
#include "app/activity/screens/ScreenLists.h"

#include "app/activity/hunts/QueltHunt.h"
#include "app/activity/players/QueltPlayers.h"
#include "app/activity/screens/IdsByName.h"
#include "app/activity/spots/QueltDropSpot.h"
#include "app/activity/zones/QueltZonePresence.h"
#include "app/interface/kit/QueltLoc.h"

namespace Quelt::Creator {

using Net = QueltCreatorNet;
using Rows = ScreenLists::Rows;

namespace {

// An unknown zone and a player who is offline both give an empty list, not an error.
Rows InZone(const std::string& id, size_t most) {
  Rows rows;
  const QueltZone* zone = QueltZone::Get(id);
  if (!zone || !Net::Online()) return rows;
  for (const RoomPlayer* player : QueltZonePresence::PlayersIn(zone)) {
    if (rows.size() == most) break;
    rows.push_back({Net::NameOf(player), QueltPlayers::RoleName(QueltPlayers::RoleOf(player)), player == Net::Me()});
  }
  return rows;
}

Rows OfHunt(const std::string& id, size_t most) {
  const QueltHunt* hunt = QueltHunt::Get(id);
  if (!hunt) return {};
  const std::string total = " / " + std::to_string(hunt->Total());
  // Offline there is no room to rank, so the list is the one row of who plays here, with their own
  // count.
  if (!Net::Online())
    return {{UI::QueltLoc::Get("screens.value.you"), std::to_string(hunt->FoundCount()) + total, true}};
  std::vector<std::pair<int, const RoomPlayer*>> finders;
  for (const RoomPlayer* player : Net::EveryoneNow()) finders.emplace_back(hunt->FoundCount(player), player);
  // Stable, so that people with equal counts keep the order in which the room gave them and don't
  // swap rows between refreshes.
  std::ranges::stable_sort(finders, std::greater(), &std::pair<int, const RoomPlayer*>::first);
  if (finders.size() > most) finders.resize(most);
  Rows rows;
  for (size_t i = 0; i < finders.size(); ++i) {
    const auto& [found, player] = finders[i];
    // Level means the same count as the row before. Counts of 5, 5 and 3 are shown as places 1, 1
    // and 3.
    const bool level = i > 0 && found == finders[i - 1].first;
    ScreenLists::Add(rows, {Net::NameOf(player), std::to_string(found) + total, player == Net::Me()}, level);
  }
  return rows;
}

// Things of a kind together, in the order in which they came.
Rows InSpot(const std::string& id, size_t most) {
  const QueltDropSpot* spot = QueltDropSpot::Get(id);
  if (!spot) return {};
  struct Kind {
    const ItemUnit* first;
    int count = 0;
    float sum = 0;
  };
  std::vector<Kind> kinds;
  const std::string& total = spot->block().total;
  for (const SpotEntry& entry : spot->Contents()) {
    auto kind = std::ranges::find(kinds, entry.unit.type, [](const Kind& one) { return one.first->type; });
    if (kind == kinds.end()) kind = kinds.insert(kind, Kind{&entry.unit});
    ++kind->count;
    if (!total.empty()) kind->sum += ItemProperty::AsNumber(entry.unit.Value(total).value_or(nullptr));
  }
  // Cut after the whole spot is counted: stopping at the limit earlier would miss later things of
  // a kind that is already listed.
  if (kinds.size() > most) kinds.resize(most);
  Rows rows;
  for (const Kind& kind : kinds) {
    const std::shared_ptr<const ItemDef> def = kind.first->Def();
    // Without a definition, or without that property in it, the right side stays empty, whatever
    // the sum is.
    const ItemProperty* property = def && !total.empty() ? def->Property(total) : nullptr;
    rows.push_back({(def ? def->Name() : "?") + (kind.count > 1 ? " x" + std::to_string(kind.count) : ""),
                    property ? property->Words(kind.sum) : ""});
  }
  return rows;
}

}  // namespace

void ScreenLists::Add(Rows& rows, Row row, bool level) {
  // A place of 0 in the row before means its own, which is then the number of rows so far: with
  // one row there, the second gets 1, and a third that is level copies that 1. Level therefore
  // needs a row to be there already.
  if (level) row.place = rows.back().place ? rows.back().place : rows.size();
  rows.push_back(std::move(row));
}

void ScreenLists::Register(Source source) {
  // The new source goes to the end, so replacing one also changes its position among the choices.
  std::erase_if(All.Get(), [&](const Source& one) { return one.id == source.id; });
  All->push_back(std::move(source));
}

void ScreenLists::Boot() {
  Register({.id = "zone",
            .nameKey = "screens.list.zone",
            .targets = [] { return IdsByName(QueltZone::Present()); },
            .say =
                [](const std::string& id) {
                  const QueltZone* zone = QueltZone::Get(id);
                  return zone ? zone->Name() : "?";
                },
            .rows = &InZone,
            .list = "zones"});
  Register({.id = "hunt",
            .nameKey = "screens.list.hunt",
            .targets = [] { return IdsByName(QueltHunt::Present()); },
            .say =
                [](const std::string& id) {
                  const QueltHunt* hunt = QueltHunt::Get(id);
                  return hunt ? hunt->Title() : "?";
                },
            .rows = &OfHunt,
            .list = "hunts"});
  Register({.id = "spot",
            .nameKey = "screens.list.spot",
            .targets = [] { return IdsByName(QueltDropSpot::Present()); },
            .say =
                [](const std::string& id) {
                  const QueltDropSpot* spot = QueltDropSpot::Get(id);
                  return spot ? spot->Name() : "?";
                },
            .rows = &InSpot});
}

}  // namespace Quelt::Creator
