#pragma once
#include "app/making/panels/CreatorEdit.h"
#include "base/data/Json.h"

namespace Quelt::Creator {

// Puts a new thing of a feature into the space, opens its page and tells its maker.
struct NewThing {
  std::string kind;  // of the feature's records
  Json block;
  std::string name;
  CreatorEdit::Spot spot;
  std::string_view placed, failed;  // the keys of what its maker is told

  static Task<Ref<RuntimeMadeObject>> Place(NewThing thing);  // none where it failed
};

}  // namespace Quelt::Creator
