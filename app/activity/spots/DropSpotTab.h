#pragma once
#include "app/activity/spots/QueltDropSpot.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/making/panels/FeatureTab.h"

namespace Quelt::Creator {

// Where a creator says what belongs into a drop spot, and what happens there.
class DropSpotTab final : public FeatureTab<QueltDropSpot> {
 public:
  DropSpotTab() : FeatureTab(QueltDropSpot::Kind, "items.spot.tab") {}
  static void Register();
  std::string Said(const RuntimeMadeObject& object) const override;

 protected:
  void Show(Node& page, QueltDropSpot& spot) override;

 private:
  template <class F>
  void Change(F change);
  void AddAccepts(Node& page);
  void AddWrong(Node& page);
  void AddMore(Node& page);
  void AddChip(Node& row, const std::string& words, Action<> remove);
  std::string language_ = QueltLoc::Language();
};

}  // namespace Quelt::Creator
