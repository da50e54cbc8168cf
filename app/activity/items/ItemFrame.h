#pragma once
#include "app/activity/items/ItemDef.h"
#include "engine/interface/graphics/Image.h"

namespace Quelt::Creator {

// Shows how a kind of item looks in a box of the interface. Until its picture is here, an icon stands there.
class ItemFrame {
 public:
  static void Fill(Node& frame, std::shared_ptr<const ItemDef> def, float iconSize);
};

}  // namespace Quelt::Creator
