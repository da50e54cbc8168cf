#pragma once
#include "app/activity/zones/QueltZone.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/making/panels/FeatureTab.h"

namespace Quelt::Creator {

// Where a creator sets where a zone is, whom it notices, and what it does.
class ZoneTab final : public FeatureTab<QueltZone> {
 public:
  ZoneTab() : FeatureTab(QueltZone::Kind, "zones.tab") {}
  bool OpensFirst(const RuntimeMadeObject&) const override { return true; }
  bool HidesPhysics(const RuntimeMadeObject&) const override { return true; }
  void Tick(RuntimeMadeObject& object) override;

  static void ChangeKind(ZoneBlock& block, const char* kind);

 protected:
  void Show(Node& page, QueltZone& zone) override;

 private:
  void AddSizes(Node& page);
  void AddNotices(Node& page);
  void AddEffect(Node& page, std::string_view effect);
  std::string Summary(std::string_view effect) const;
  Ref<Label> size_;
};

}  // namespace Quelt::Creator
