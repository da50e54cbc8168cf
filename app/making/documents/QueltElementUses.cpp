/*
 * Gathers the library documents named in the properties of the scene's made elements, and keeps
 * the result until a record changes. A change just sets a flag; the next call of Uses then reads
 * the elements again through In.
 */
#include "app/making/documents/QueltElementUses.h"

#include <set>

#include "app/making/documents/QueltFlowUses.h"
#include "app/space/elements/QueltRecords.h"
#include "app/space/elements/RuntimeMadeObject.h"

namespace Quelt::Creator {

namespace {

struct Known {
  QueltLibraryUsage::Uses uses;
  bool changed = true;  // since they were gathered
};
PerRun<Known> known;

}  // namespace

// Searches the text instead of its tree: some blocks hold JSON within texts, and most elements name no document.
QueltLibraryUsage::Uses QueltElementUses::In(std::string_view properties) {
  constexpr std::string_view Ends = "\"\\";
  QueltLibraryUsage::Uses uses;
  // Each underscore is widened to the quotes or backslashes around it: from "quiz":"q_7g3k" comes
  // q_7g3k. The search goes on at the end of that value, so one with several underscores is tested
  // once.
  for (size_t at = properties.find('_'); at != properties.npos; at = properties.find('_', at)) {
    const size_t before = properties.find_last_of(Ends, at), begin = before == properties.npos ? 0 : before + 1,
                 end = std::min(properties.find_first_of(Ends, at), properties.size());
    const std::string_view value = properties.substr(begin, end - begin);
    at = end;
    if (std::string use = QueltFlowUses::UseIn(value); !use.empty()) uses.push_back(std::move(use));
  }
  return uses;
}

QueltLibraryUsage::Uses QueltElementUses::Uses() {
  if (!std::exchange(known->changed, false)) return known->uses;
  // Several elements may name the same document; the set keeps it once.
  std::set<std::string> all;
  for (const RuntimeMadeObject* element : *RuntimeMadeObject::All) {
    for (std::string& use : In(element->CurrentProps())) all.insert(std::move(use));
  }
  known->uses = {all.begin(), all.end()};
  return known->uses;
}

void QueltElementUses::Boot() {
  QueltLibraryUsage::RegisterScene("elements", &Uses);
  QueltRecords::Changed->Listen(Action<std::string_view, RuntimeMadeObject&>(
      [](std::string_view, RuntimeMadeObject&) { known->changed = true; }));
}

}  // namespace Quelt::Creator
