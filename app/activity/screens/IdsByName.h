#pragma once
#include "app/blocks/language/RecordLists.h"

namespace Quelt::Creator {

// The ids of things that the backend knows, in the order of their names.
template <class Thing, class F>
std::vector<std::string> IdsByName(const std::vector<Thing*>& things, F counts) {
  std::vector<NamedRecord> all;
  for (const Thing* one : things) {
    if (!one->Id().empty() && counts(*one)) all.push_back({one->Id(), one->Name()});
  }
  std::vector<std::string> ids;
  for (NamedRecord& one : RecordLists::Sorted(std::move(all))) ids.push_back(std::move(one.id));
  return ids;
}

template <class Thing>
std::vector<std::string> IdsByName(const std::vector<Thing*>& things) {
  return IdsByName(things, [](const Thing&) { return true; });
}

}  // namespace Quelt::Creator
