#pragma once
#include "app/activity/items/ItemDef.h"
#include "base/Action.h"
#include "engine/scene/Node.h"

namespace Quelt::Creator {

// Edits one value of an item, as its sort asks.
class ItemValueField {
 public:
  static void Add(Node& row, const ItemProperty& property, const Json& value, Action<const Json&> changed);
};

}  // namespace Quelt::Creator
