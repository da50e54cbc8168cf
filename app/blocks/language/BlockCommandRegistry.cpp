/*
 * Holds three tables by block id: factories that make commands, reporters that give values and
 * reporters that give truth values. Registration fills them, and Create, Find and TargetProvider
 * look into them at the time of the call, so a block must be registered before it is asked for.
 */
#include "app/blocks/language/BlockCommandRegistry.h"

#include "app/blocks/language/BlockCompiler.h"
#include "base/Text.h"

namespace {

template <class T>
struct Entry {
  T reporter;
  std::string targets;
};
template <class T>
using Table = std::map<std::string, T, std::less<>>;

PerRun<Table<BlockCommandRegistry::Factory>> factories;
PerRun<Table<Entry<ValueReporter>>> values;
PerRun<Table<Entry<BoolReporter>>> conditions;

template <class T>
void Put(Table<Entry<T>>& table, std::string_view blockId, T reporter, std::string_view targets) {
  // An empty id or reporter is passed over in silence; a second registration replaces the first.
  if (!blockId.empty() && reporter) table[std::string(blockId)] = {reporter, std::string(targets)};
}
template <class T>
Entry<T> Get(const Table<Entry<T>>& table, std::string_view blockId) {
  // An unknown id gives an empty entry, so Find returns an empty reporter and TargetProvider an
  // empty text.
  auto found = table.find(blockId);
  return found == table.end() ? Entry<T>() : found->second;
}

}  // namespace

bool WaitChosen(const std::optional<Choice>& wait) {
  // No choice counts as empty text, which begins with none of these words, so the block waits; "
  // Don't wait" becomes "don't wait" and goes on at once.
  const std::string word = Text::Lower(Text::Trim(wait.value_or(Choice())));
  return std::ranges::none_of(std::array{"skip", "don", "continue"}, [&](auto no) { return word.starts_with(no); });
}

void BlockCommandRegistry::Register(std::string_view blockId, Factory factory) {
  (*factories)[std::string(blockId)] = std::move(factory);
}

bool BlockCommandRegistry::IsRegistered(std::string_view blockId) {
  return factories->contains(blockId) || BlockCompiler::IsBuiltIn(blockId);
}

bool BlockCommandRegistry::Runs(const BlockDefinition& block) {
  // Either the id or the command kind will do; operators count here, though IsRegistered doesn't
  // ask for them.
  auto known = [](const std::string& id) { return IsRegistered(id) || BlockCompiler::IsOperator(id); };
  return known(block.blockId) || known(block.CommandKind());
}

std::vector<std::string> BlockCommandRegistry::RegisteredKinds() {
  std::vector<std::string> kinds = BlockCompiler::BuiltIns();
  for (const auto& [kind, factory] : *factories) kinds.push_back(kind);
  return kinds;
}

// Looks at the factories alone, so a built-in that IsRegistered accepts can still give nullptr
// here.
Own<ExecutableCommand> BlockCommandRegistry::Create(std::string_view blockId, BlockParameters& inputs) {
  auto found = factories->find(blockId);
  return found == factories->end() ? nullptr : found->second(inputs);
}

void ValueReporters::Register(std::string_view blockId, ValueReporter reporter, std::string_view targetProvider) {
  Put(values.Get(), blockId, reporter, targetProvider);
}
ValueReporter ValueReporters::Find(std::string_view blockId) { return Get(values.Get(), blockId).reporter; }
std::string ValueReporters::TargetProvider(std::string_view blockId) { return Get(values.Get(), blockId).targets; }

void BoolReporters::Register(std::string_view blockId, BoolReporter reporter, std::string_view targetProvider) {
  Put(conditions.Get(), blockId, reporter, targetProvider);
}
BoolReporter BoolReporters::Find(std::string_view blockId) { return Get(conditions.Get(), blockId).reporter; }
std::string BoolReporters::TargetProvider(std::string_view blockId) { return Get(conditions.Get(), blockId).targets; }
