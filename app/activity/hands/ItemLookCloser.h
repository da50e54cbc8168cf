#pragma once
#include "app/activity/items/ItemUnit.h"
#include "base/Event.h"
#include "base/PerRun.h"

namespace Quelt::Creator {

// The window about one item: its picture, what it is, and what it says of itself.
class ItemLookCloser {
 public:
  static void Show(const ItemUnit& unit);  // only its name, where its maker wants no more
  static inline PerRun<Event<const ItemDef&>> Shown;
  static inline PerRun<Event<const ItemUnit&>> Asked;  // somebody wants to see all that there is of it
};

}  // namespace Quelt::Creator
