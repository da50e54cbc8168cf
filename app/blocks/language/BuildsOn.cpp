/*
 * Works out which kinds of requests a block has to wait for, as a set of bits gathered from the
 * registered name beginnings and from the block's inputs.
 */
#include "app/blocks/language/BuildsOn.h"

#include "app/blocks/language/PageDocument.h"
#include "app/blocks/language/ScriptAuthority.h"

using Quelt::Creator::Unanswered;

namespace {
PerRun<std::vector<std::pair<std::string_view, Unanswered::Kinds>>> all;
}

void BuildsOn::Add(std::string_view kind, std::initializer_list<std::string_view> blocks) {
  for (const std::string_view block : blocks) all->emplace_back(block, Unanswered::Of(kind));
}

Unanswered::Kinds BuildsOn::Of(const UnifiedBlock& block) {
  Unanswered::Kinds kinds = 0;
  // All beginnings that match count, not just the first or longest.
  for (const auto& [begins, own] : *all) {
    if (block.Type.starts_with(begins)) kinds |= own;
  }
  // Only inputs are followed; blocks in the body add nothing to the result.
  if (!block.Arguments) return kinds;
  for (const auto& [socket, value] : *block.Arguments) {
    if (const UnifiedBlock* nested = value.block())
      kinds |= Of(*nested);
    else if (ScriptAuthority::ParseAudience(AsText(value.literal).value_or("")).IsGroup())
      kinds |= Unanswered::Of("players");  // who has a role, or is in a team
  }
  return kinds;
}
