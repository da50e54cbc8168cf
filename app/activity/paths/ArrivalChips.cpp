/*
 * Adds chips with which a creator chooses the roles and teams that a point is for. Add finds the
 * point and what there is to choose from, AddGroups makes a named grid for one sort, and AddChip
 * ties a chip to one id. The member pointer Chosen tells the shared code which list of the block
 * is meant. A click only saves the block; the chip changes its look when the element reports the
 * change.
 */
#include "app/activity/paths/ArrivalChips.h"

#include "app/activity/paths/QueltPoint.h"
#include "app/activity/players/QueltPlayers.h"
#include "app/interface/panels/CreatorLists.h"
#include "app/interface/panels/FieldName.h"

namespace Quelt::Creator {

namespace {

using Chosen = std::vector<std::string> PointBlock::*;

void AddChip(Node& row, QueltPoint& point, const CreatorLists::Option& who, Chosen chosen) {
  // Copies the id, because the option is a temporary made for one call. The Ref lets a chip that
  // outlives its point simply say no.
  const auto isChosen = [here = Ref<QueltPoint>(point), id = who.id, chosen] {
    return here && std::ranges::count(here->block().*chosen, id) > 0;
  };
  QueltButton& chip = CreatorLists::Chip(row, who, isChosen(), {&point, [&point, id = who.id, chosen] {
                                                                  PointBlock changed = point.block();
                                                                  // Works on a copy that is saved as a whole. If
                                                                  // nothing was erased, the id wasn't chosen yet and
                                                                  // is added.
                                                                  if (!std::erase(changed.*chosen, id))
                                                                    (changed.*chosen).push_back(id);
                                                                  point.Save(changed);
                                                                }});
  point.element().PropsChanged.Listen(&chip, [&chip, isChosen] { chip.SetSelected(isChosen()); });  // by whomever
}

template <class Group>
void AddGroups(Node& page, QueltPoint& point, const char* key, const std::vector<Group>& groups, Chosen chosen) {
  // Leaves out the name too, so that it doesn't stand above an empty grid.
  if (groups.empty()) return;
  FieldName(page, key);
  Box& chips = CreatorUI::Grid(page, "Chips", {150, 34}, 8);
  for (const Group& group : groups) AddChip(chips, point, {group.id, group.Name()}, chosen);
}

}  // namespace

void ArrivalChips::Add(Node& page, RuntimeMadeObject& object) {
  auto* point = object.node().Get<QueltPoint>();
  const PlayersSetup& setup = QueltPlayers::Setup();
  // An object that isn't a point, or a setup without roles and teams, gets no column at all.
  if (!point || (setup.roles.empty() && setup.teams.empty())) return;
  Box& who = CreatorUI::Column(page, "WhoArrives", 8);
  AddGroups(who, *point, "paths.point.forRoles", setup.roles, &PointBlock::roles);
  AddGroups(who, *point, "paths.point.forTeams", setup.teams, &PointBlock::teams);
  CreatorUI::Hint(who, "paths.point.forAll");
  who.node().SetIndex(1);  // below the line that says what the page is about
}

}  // namespace Quelt::Creator
