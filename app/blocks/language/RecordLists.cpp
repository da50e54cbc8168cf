/*
 * Registers drop-downs whose options are record ids and whose shown texts are the records' names.
 * Reading the options also fills a table of names, from which the texts are then taken.
 */
#include "app/blocks/language/RecordLists.h"

#include <algorithm>
#include <memory>
#include <unordered_map>

#include "app/blocks/language/DynamicDropdownRegistry.h"
#include "app/interface/kit/QueltLoc.h"
#include "base/Text.h"
#include "engine/scene/Clock.h"

namespace {

// Long lists are read once a frame, not once for each of their names.
struct Names {
  int64_t frame = -1;
  std::unordered_map<std::string, std::string> byId;
};

}  // namespace

void RecordLists::Add(const char* list, All all, const char* goneKey) {
  // Shared by both functions below, and kept alive by them after Add has returned.
  auto names = std::make_shared<Names>();
  auto read = [all, names] {
    std::vector<std::string> ids;
    names->frame = Clock::Frame();
    names->byId.clear();
    for (NamedRecord& record : all()) {
      if (record.id.empty()) continue;
      ids.push_back(record.id);
      // With a repeated id the first name stays. The id is moved only after its copy went into the
      // list.
      names->byId.try_emplace(std::move(record.id), std::move(record.name));
    }
    return ids;
  };
  auto say = [read, names, goneKey](const std::string& id, const std::string&) {
    if (id.empty()) return id;
    if (names->frame != Clock::Frame()) read();
    const auto found = names->byId.find(id);
    // A record without a name reads like one that is gone.
    return found == names->byId.end() || found->second.empty() ? Quelt::UI::QueltLoc::Get(goneKey) : found->second;
  };
  DynamicDropdownRegistry::Register(list, {.options = read, .say = say});
}

std::vector<NamedRecord> RecordLists::Sorted(std::vector<NamedRecord> all) {
  // Stable, so records whose names compare equal keep the order they came in.
  std::ranges::stable_sort(all, [](const auto& a, const auto& b) { return Text::Order(a.name, b.name) < 0; });
  return all;
}
