/*
 * Turns the loosely written inputs of blocks into players and switches, and logs what a block
 * lacks.
 */
#include "app/activity/flow/CreatorFlowBlocks.h"

#include "base/Log.h"
#include "base/Text.h"

namespace Quelt::Creator {

std::vector<RoomPlayer*> CreatorFlowBlocks::PlayersOf(const std::optional<Choice>& audience, const ScriptRun& run,
                                                      const Audience& otherwise) {
  return QueltPlayers::Of(ScriptAuthority::ParseAudience(audience.value_or(Choice()), otherwise), &run);
}

std::optional<std::vector<RoomPlayer*>> CreatorFlowBlocks::PlayersOrAll(const std::optional<Choice>& audience,
                                                                        const ScriptRun& run) {
  // An audience that is not given is read as everyone here, so it gives none, and not a list of
  // those present now.
  if (ScriptAuthority::ParseAudience(audience.value_or(Choice()), Audience::Everyone) == Audience::Everyone)
    return std::nullopt;
  return PlayersOf(audience, run);
}

bool CreatorFlowBlocks::IsOn(const std::optional<Choice>& action) {
  // Only the beginning counts, without outer spaces or case: " Blocked" becomes "blocked", begins
  // with "block" and is off.
  const std::string word = Text::Lower(Text::Trim(action.value_or(Choice())));
  return std::ranges::none_of(std::array{"no", "off", "block", "false", "0"},
                              [&](auto off) { return word.starts_with(off); });
}

void CreatorFlowBlocks::Missing(std::string_view block, std::string_view what) {
  Log::Warning("[Flow] " + std::string(block) + ": " + std::string(what));
}

}  // namespace Quelt::Creator
