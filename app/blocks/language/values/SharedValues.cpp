/*
 * Finds whose matter a condition is. HolderOf walks through the blocks of the condition once and
 * keeps a function and a target for each personal one; what it returns asks these functions anew
 * at every call. A block has to be added before that walk, or it counts as each person's own.
 */
#include "app/blocks/language/values/SharedValues.h"

#include <map>

#include "app/blocks/language/BlockCatalog.h"
#include "app/blocks/language/BlockCommandRegistry.h"

namespace {

PerRun<std::map<std::string, SharedValues::Whose, std::less<>>> shared;

HeldBy OfEachPerson(const std::string&) { return HeldBy::Person; }

using Asked = std::vector<std::pair<SharedValues::Whose, std::string>>;

void Collect(const SocketValue* value, Asked& asked) {
  const UnifiedBlock* block = value ? value->block() : nullptr;
  if (!block) return;
  const BlockDefinition* known = BlockCatalog::Find(block->Type);
  // Either name may be the personal one; the first that is ends the search, so a block counts
  // once.
  for (const std::string& kind : {block->Type, known ? known->CommandKind() : block->Type}) {
    if (!ValueReporters::Find(kind).IsPersonal() && !BoolReporters::Find(kind).IsPersonal()) continue;
    const auto found = shared->find(kind);
    const SocketValue* target = BlockValues::Find(*block, "target");
    asked.emplace_back(found == shared->end() ? &OfEachPerson : found->second,
                       target ? BlockValues::ToText(target->literal) : std::string());
    break;
  }
  if (!block->Arguments) return;
  for (const auto& [socket, inner] : *block->Arguments) Collect(&inner, asked);
}

}  // namespace

void SharedValues::Add(std::string_view blockId, Whose whose) { (*shared)[std::string(blockId)] = whose; }

std::function<HeldBy()> SharedValues::HolderOf(const SocketValue* condition) {
  Asked asked;
  Collect(condition, asked);
  return [asked = std::move(asked)] {
    // Relies on HeldBy going from the smallest circle to the largest: Team with Person gives
    // Person. Without personal blocks it stays Room.
    HeldBy smallest = HeldBy::Room;
    for (const auto& [whose, target] : asked) smallest = std::min(smallest, whose(target));
    return smallest;
  };
}
