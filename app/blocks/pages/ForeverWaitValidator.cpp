/*
 * Walks a page's blocks depth first and collects the control_forever loops whose bodies hold
 * nothing that takes time. Validate returns pointers into the page it is given, so that page must
 * outlive the list and stay unchanged while the list is in use. Tell turns such a list into one
 * toast, named after its first loop.
 */
#include "app/blocks/pages/ForeverWaitValidator.h"

#include <algorithm>

#include "app/blocks/language/BlockCatalog.h"
#include "app/blocks/language/BlockCommandRegistry.h"
#include "app/blocks/language/BlockText.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/notices/QueltToasts.h"

namespace {

// These types count as waiting whatever their inputs hold; TakesItsTime looks here before it asks
// the catalog.
constexpr std::string_view TakesTime[]{"control_wait_seconds",
                                       "control_wait_until",
                                       "pages_wait_until_stops",
                                       "motion_move_to",
                                       "motion_move_by",
                                       "motion_rotate_to",
                                       "motion_rotate_by",
                                       "motion_scale_to",
                                       "action_transform_translate",
                                       "action_transform_rotate",
                                       "action_transform_add_scale",
                                       "action_transform_scale",
                                       "action_transform_multiply_scale",
                                       "present_fade",
                                       "present_fade_in",
                                       "present_teleport_fade"};

// Other blocks say themselves whether the script waits for them.
bool TakesItsTime(const UnifiedBlock& block) {
  constexpr std::string_view Wait = "wait";
  if (std::ranges::find(TakesTime, block.Type) != std::end(TakesTime)) return true;
  const BlockDefinition* known = BlockCatalog::Find(block.Type);
  if (!known || std::ranges::find(known->parameters, Wait, &ParameterDefinition::paramName) == known->parameters.end())
    return false;
  // An input that the block lacks goes on as nullopt, which leaves it to WaitChosen to settle what
  // its absence means.
  const SocketValue* chosen = block.Find(Wait);
  return WaitChosen(chosen ? std::optional(Choice(BlockValues::ToText(chosen->literal))) : std::nullopt);
}

// Whether anything in it takes time. Loops in which nothing does are noted, the outer ones first.
bool IsWait(const UnifiedBlock& block, std::vector<const UnifiedBlock*>& loops) {
  // Inner loops are noted during the descent, and their outer loop then goes in at this place,
  // ahead of them. With one loop noted earlier, place is 1: the inner loop lands at 1, and the
  // outer one pushes it to 2.
  size_t place = loops.size();
  bool waits = false;
  for (const UnifiedBranch& branch : block.Body) {
    // The call stands left of the || so that it runs for each inner block. The other way round,
    // the first wait would hide the loops after it.
    for (const UnifiedBlock& inner : branch.Statements) waits = IsWait(inner, loops) || waits;
  }
  if (block.Type == "control_forever" && !waits) loops.insert(loops.begin() + static_cast<ptrdiff_t>(place), &block);
  return waits || TakesItsTime(block);
}

}  // namespace

std::vector<const UnifiedBlock*> ForeverWaitValidator::Validate(const UnifiedPageDocument& page) {
  std::vector<const UnifiedBlock*> loops;
  for (const UnifiedBlock& root : page.Roots) IsWait(root, loops);
  return loops;
}

// The list must not be empty, as its first loop gives the name.
void ForeverWaitValidator::Tell(const std::vector<const UnifiedBlock*>& loops) {
  std::string name = BlockText::Title(BlockCatalog::Find(loops[0]->Type));
  if (!loops[0]->Comment.empty()) name += " (" + loops[0]->Comment + ")";
  using Quelt::UI::QueltLoc;
  std::string text = loops.size() == 1 ? QueltLoc::Get("flow.foreverWait.one", {name})
                                       : QueltLoc::Get("flow.foreverWait.many", {static_cast<int>(loops.size()), name});
  Quelt::UI::QueltToasts::Show(text, Quelt::UI::ToastKind::Error, 6);
}
