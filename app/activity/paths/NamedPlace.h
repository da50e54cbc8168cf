#pragma once
#include "app/space/elements/ElementFeature.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "base/Text.h"

namespace Quelt::Creator {

// What makers put into the space and call by a name.
template <class Block>
class NamedPlace : public ElementFeature<Block> {
 public:
  const std::string& Id() const { return this->element().objectApiID; }
  std::string Name() const {
    if (!this->block().name.empty()) return this->block().name;
    return this->element().myName.empty() ? this->node().name : this->element().myName;
  }
  bool HidesWords() const final { return true; }
};

// The one with this id, else the first with this name.
template <class Place>
Place* FindPlace(const std::vector<Place*>& all, std::string_view nameOrId) {
  if (nameOrId.empty()) return nullptr;
  auto found = std::ranges::find_if(all, [&](const Place* one) { return one->Id() == nameOrId; });
  if (found == all.end())
    found = std::ranges::find_if(all, [&](const Place* one) { return Text::EqualIgnoringCase(one->Name(), nameOrId); });
  return found == all.end() ? nullptr : *found;
}

}  // namespace Quelt::Creator
