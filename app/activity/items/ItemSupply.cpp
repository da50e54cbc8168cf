/*
 * Works out how many items of a kind or tag people can come by in a scene, from three sources:
 * things placed in it, items that roles begin with, and scripts that give them. The public
 * questions turn the item into a test on kinds and share the same count. OnlyForOne compares that
 * count with the placed things, and LetEachTake acts on its result.
 */
#include "app/activity/items/ItemSupply.h"

#include "app/activity/conditions/PresenceInPlay.h"
#include "app/activity/items/QueltItem.h"
#include "app/activity/items/QueltItems.h"
#include "app/activity/players/QueltPlayers.h"
#include "app/blocks/pages/SceneBlocks.h"
#include "app/interface/notices/QueltToasts.h"

namespace Quelt::Creator {

namespace {

std::function<bool(const std::string&)> Is(std::string_view item) {
  // The test keeps a view and not a copy of the text: it must not outlive the string that `item`
  // points to.
  return [item](const std::string& type) { return ItemUnit{.type = type}.Is(item); };
}

// A script may name the item as asked for, or any matching kind by its id or its name, so all of
// these are searched for.
bool ScriptGives(std::string_view item, const std::function<bool(const std::string&)>& counts) {
  constexpr std::string_view Gives[]{"items_give"};
  std::vector<std::string> names{std::string(item)};
  for (const ItemDef& type : QueltItems::Here()) {
    if (counts(type.id)) names.insert(names.end(), {type.id, type.Name()});
  }
  return SceneBlocks::HasFor(Gives, names);
}

}  // namespace

bool ItemSupply::CanBeFound(const QueltItem& item) { return PresenceInPlay::Of(item.element()) == Presence::Here; }

bool ItemSupply::IsGiven(std::string_view item) { return ScriptGives(item, Is(item)); }

int ItemSupply::Of(std::string_view item) { return Of(item, Is(item)); }

int ItemSupply::Of(std::string_view item, const std::function<bool(const std::string&)>& counts) {
  int count = 0;
  for (const QueltItem* one : QueltItem::Present()) {
    const ItemBlock& block = one->block();
    if (counts(block.type) && CanBeFound(*one))
      count += block.IsSingle() ? 1 : block.supply == ItemBlock::Stock ? block.stock : Many;
  }
  for (const RoleDef& role : QueltPlayers::Setup().roles)
    count += static_cast<int>(std::ranges::count_if(role.does.items, counts));
  return ScriptGives(item, counts) ? Many : count;
}

int ItemSupply::ToHold(std::string_view item) {
  return Of(item, [counts = Is(item)](const std::string& type) { return counts(type) && CanBeHeld(type); });
}

bool ItemSupply::CanBeHeld(const std::string& type) {
  const auto def = QueltItems::Known(type);
  // A kind that isn't known counts as one that can be held.
  return !def || def->carry.hand;
}

std::vector<QueltItem*> ItemSupply::OnlyForOne(std::string_view item) {
  return item.empty() ? std::vector<QueltItem*>() : OnlyForOne(item, Is(item));
}

std::vector<QueltItem*> ItemSupply::OnlyForOne(std::string_view item,
                                               const std::function<bool(const std::string&)>& counts) {
  std::vector<QueltItem*> only;
  for (QueltItem* one : QueltItem::Present()) {
    const ItemBlock& block = one->block();
    if (!counts(block.type) || !CanBeFound(*one)) continue;
    // One thing that leaves something for others is enough: the whole list is then empty.
    if (!block.IsOnlyOne()) return {};
    only.push_back(one);
  }
  if (Of(item, counts) > std::ssize(only)) only.clear();  // roles or scripts give it, too
  return only;
}

void ItemSupply::LetEachTake(const std::vector<QueltItem*>& only) {
  for (QueltItem* one : only) QueltRecords::Change(*one, [](ItemBlock& block) { block.mode = ItemBlock::Personal; });
  if (!only.empty()) UI::QueltToasts::ShowKey("objectives.eachTakes");
}

}  // namespace Quelt::Creator
