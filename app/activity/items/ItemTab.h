#pragma once
#include "app/activity/items/QueltItem.h"
#include "app/making/panels/FeatureTab.h"

namespace Quelt::Creator {

// Where a creator says what a thing is as an item, and how people get it.
class ItemTab final : public FeatureTab<QueltItem> {
 public:
  ItemTab() : FeatureTab(QueltItem::Kind, "items.tab") {}
  static void Register();
  std::string Said(const RuntimeMadeObject& object) const override;

 protected:
  void Show(Node& page, QueltItem& item) override;

 private:
  template <class F>
  void Change(F change);
  void AddType(Node& page);
  void AddSupply(Node& page);
  void AddTaking(Node& page);
  void AddValues(Node& page);
};

}  // namespace Quelt::Creator
