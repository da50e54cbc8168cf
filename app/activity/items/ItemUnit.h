#pragma once
#include "app/activity/items/ItemDef.h"

namespace Quelt::Creator {

// One item in a hand, in a bag, on the floor or on its way between people.
struct ItemUnit {
  static constexpr const char *One = "one", *Copy = "copy", *Given = "given";
  static constexpr std::string_view TagPrefix = "tag:";
  std::string type;          // the id of its ItemDef
  std::string src;           // the id of the placed item it was taken from; empty if it was none
  std::string copy = Given;  // One: the placed item is gone while somebody has this; Copy: it has more of them
  bool personal = false;     // everybody takes their own
  Json overrides;            // values of its own, by the keys of its properties
  FIELDS(Named("t", type), Named("src", src), Named("c", copy), Named("p", personal), Named("ov", overrides))

  std::shared_ptr<const ItemDef> Def() const;  // none while its type isn't known here
  std::string Name() const;
  int Stack() const;                                      // so many share a slot
  bool Is(std::string_view typeOrTag) const;              // "item_5f3a", or "tag:fruit" in any case of letters
  bool SameAs(const ItemUnit& other) const;               // they share a slot
  std::optional<Json> Value(std::string_view key) const;  // its own, else that of its type; may be a null

  // A member of `values` by its name in any case of letters.
  static const Json* Find(const Json& values [[clang::lifetimebound]], std::string_view key);
};

// Items that lie together, the last one on top.
using BagSlot = std::vector<ItemUnit>;

}  // namespace Quelt::Creator
