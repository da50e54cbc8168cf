// Whether learners can find what a hunt asks for.
#include "app/activity/hunts/QueltHunt.h"
#include "app/activity/items/ItemSupply.h"
#include "app/activity/players/QueltPlayers.h"
#include "app/activity/spots/QueltDropSpot.h"
#include "app/blocks/pages/SceneBlocks.h"

namespace Quelt::Creator {

namespace {

std::string WordOf(const HuntTarget& target) { return std::string(ItemUnit::TagPrefix) + target.tag; }

// Where things have to go, they have to be let in.
bool IsLetIn(const QueltHunt& hunt, const ItemUnit& unit) {
  // Only a hunt that wants things dropped cares about the spot. A spot that doesn't refuse wrong
  // things lets in whatever can be held, so Accepts matters only with Refuse.
  if (hunt.block().means != HuntBlock::Drop) return true;
  const QueltDropSpot* spot = QueltDropSpot::Find(hunt.Spot());
  return spot && ItemSupply::CanBeHeld(unit.type) &&
         (spot->block().wrong.action != DropWrong::Refuse || spot->Accepts(unit));
}

std::vector<QueltItem*> ThatCount(const HuntTarget& target) {
  std::vector<QueltItem*> found;
  for (QueltItem* item : QueltItem::Present()) {
    // A placed id wins over a tag. A target with neither matches nothing; without that check, the
    // bare prefix would be compared.
    const bool counts =
        target.placed.empty() ? !target.tag.empty() && item->Unit().Is(WordOf(target)) : item->Id() == target.placed;
    if (counts && ItemSupply::CanBeFound(*item)) found.push_back(item);
  }
  return found;
}

}  // namespace

// Of a pile, one counts.
int QueltHunt::CanFind(const HuntTarget& target) const {
  // Without its spot a drop hunt can't be done, whatever lies around. This comes before the check
  // for given items, which would otherwise answer Many.
  if (block().means == HuntBlock::Drop && !QueltDropSpot::Find(Spot())) return 0;
  if (target.placed.empty() && !target.tag.empty() && ItemSupply::IsGiven(WordOf(target))) return ItemSupply::Many;
  return static_cast<int>(
      std::ranges::count_if(ThatCount(target), [this](const QueltItem* item) { return IsLetIn(*this, item->Unit()); }));
}

int QueltHunt::CanFind() const {
  int count = 0;
  // Each target adds no more than it asks for, so plenty of one thing can't make up for another
  // that is missing: with 5 of 3 and 0 of 1, the sum is 3, not 4.
  for (const HuntTarget& target : block().find) count += std::min(CanFind(target), target.Count());
  return count;
}

bool QueltHunt::IsStarted() const {
  constexpr std::string_view Starts[]{"items_start_hunt"};
  const std::string names[]{Id(), Name()};
  // A hunt that waits for a script counts as started if there is a start block for its id or its
  // name.
  return block().starts == HuntBlock::StartsRoom || SceneBlocks::HasFor(Starts, names);
}

std::vector<QueltItem*> QueltHunt::OnlyOnce() const {
  std::vector<QueltItem*> once;
  const bool isForSeveral =
      block().scope == HuntBlock::Each || (block().scope == HuntBlock::Team && QueltPlayers::Setup().teams.size() > 1);
  const QueltDropSpot* spot = block().means == HuntBlock::Drop ? QueltDropSpot::Find(Spot()) : nullptr;
  // Picking up uses a thing up for the others. Dropping does so too, unless the spot lets people
  // take it back.
  const bool isGone = block().means == HuntBlock::Pickup || (spot && spot->block().after != DropSpotBlock::TakeBack);
  if (!isForSeveral || !isGone) return once;
  for (const HuntTarget& target : block().find) {
    std::vector<QueltItem*> shared = ThatCount(target);
    const int all = CanFind(target);
    std::erase_if(shared, [](const QueltItem* one) { return !one->block().IsOnlyOne(); });
    // Warns only if the things that don't run out are too few. With 5 to find, 3 of them single, a
    // target of 3 lists those three, since 5 - 3 = 2; a target of 2 lists none. ssize keeps the
    // subtraction signed.
    if (all - std::ssize(shared) < target.Count()) std::ranges::move(shared, std::back_inserter(once));
  }
  return once;
}

}  // namespace Quelt::Creator
