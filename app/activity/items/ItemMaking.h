#pragma once
#include "app/activity/items/QueltItems.h"

class RuntimeMadeObject;

namespace Quelt::Creator {

// Turns things of a space into kinds of items, and those into things again.
class ItemMaking {
 public:
  static bool CanBeItem(const RuntimeMadeObject& element);
  static std::vector<RuntimeMadeObject*> Models();  // that could be one, by name
  // With its model and a picture of it. None if it failed, which is said.
  static Task<QueltItems::Typed> MakeType(std::string name, Ref<RuntimeMadeObject> from);
  static Task<bool> AddPicture(std::string type, std::string png);  // wherever it is edited meanwhile
  static Task<bool> Place(ItemDef def);                             // where new things go
  static void MakeItem(RuntimeMadeObject& element, const std::string& type);
};

}  // namespace Quelt::Creator
