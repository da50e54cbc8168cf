#pragma once
#include "app/making/panels/CreatorEdit.h"
#include "base/data/Record.h"

namespace Quelt::Creator {

// Puts a new thing of a feature into the space, opens its page and tells its maker. Gives none where that failed.
//
//   return NewThing::Place<QueltZone>(block, block.name, spot, {"zones.added", "zones.createFailed"});
class NewThing {
 public:
  struct Words {
    std::string_view placed, failed;  // keys
  };
  template <class Feature, class Block>
  static Task<Ref<RuntimeMadeObject>> Place(const Block& block, std::string name, CreatorEdit::Spot spot, Words words) {
    return Create(Feature::Kind, Record::ToTree(block, Record::Blocks), std::move(name), spot, words);
  }

 private:
  static Task<Ref<RuntimeMadeObject>> Create(std::string kind, Json block, std::string name, CreatorEdit::Spot spot,
                                             Words words);
};

}  // namespace Quelt::Creator
