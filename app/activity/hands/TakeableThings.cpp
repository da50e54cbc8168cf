/*
 * Treats placed items, loose ones and those in drop spots as one kind of thing to take. Each finds
 * them around a place and hands every one to the visitor as a Takeable with a single source set,
 * and the other methods pick their way by that source.
 */
#include "app/activity/hands/TakeableThings.h"

#include "app/activity/hunts/QueltHunt.h"
#include "app/activity/players/QueltPlayers.h"
#include "app/interface/kit/QueltParts.h"

namespace Quelt::Creator {

ItemUnit Takeable::Unit() const {
  if (item) return item->Unit();
  return lying ? lying->unit : inSpot ? inSpot->entry.unit : ItemUnit();
}

Bounds Takeable::Area() const {
  constexpr float Half = 0.1f;
  Bounds area;
  for (const Renderer* part : UI::QueltParts::Shapes(node.Get())) {
    if (part->ActiveAndEnabled()) area.Add(part->WorldBounds());
  }
  // With no visible shape there is still something to aim at: a box that reaches 0.1 to each side,
  // so 0.2 wide.
  return area.Empty() ? Bounds{node->position() - One * Half, node->position() + One * Half} : area;
}

void Takeable::Take(bool wantsBag) const {
  if (item)
    QueltItemRoom::Take(*item, wantsBag, !wantsBag && item->Def() && item->Def()->carry.touch);
  else if (lying)
    QueltItemRoom::Pick(*lying, wantsBag);
  else if (inSpot && inSpot->spot && !wantsBag)
    inSpot->spot->TakeBack(inSpot->entry);
}

bool Takeable::Allowed() {
  const RoleDef* role = QueltPlayers::RoleDefOf();
  return !role || role->can.pickUp;
}

void Takeable::Each(Vector3 around, float away, bool byHand, const std::function<void(const Takeable&)>& visit) {
  if (!Allowed()) return;
  const auto near = [&](const Node& node) { return Distance(node.position(), around) <= away; };
  for (QueltItem* item : QueltItem::Present()) {
    if (!near(item->node()) || !item->Def()) continue;
    // By hand, only items with a prompt count. Otherwise those taken by a click do too, and so do
    // click targets of a hunt, even where the item itself can't be taken.
    const bool usual =
        (item->TakenByPrompt() || (!byHand && item->TakenByClick())) && !QueltHunt::StaysForOthers(*item);
    if (!usual && (byHand || !QueltHunt::IsClickTarget(*item))) continue;
    if (item->ShownForMe() && item->TakeableNow()) visit({.node = item->node(), .item = item});
  }
  for (const Own<WorldItem>& lying : QueltItemRoom::Lying()) {
    if (lying->look && near(*lying->look)) visit({.node = lying->look, .lying = lying});
  }
  for (const QueltDropSpot* spot : QueltDropSpot::Present()) {
    // The distance is that of the spot, not of each thing in it.
    if (spot->block().after != DropSpotBlock::TakeBack || !near(spot->node())) continue;
    for (QueltSpotItem* lying : spot->Items()) visit({.node = lying->node(), .inSpot = lying});
  }
}

}  // namespace Quelt::Creator
