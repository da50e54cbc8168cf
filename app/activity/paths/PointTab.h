#pragma once
#include "app/activity/paths/QueltPoint.h"
#include "app/making/panels/FeatureTab.h"
#include "engine/interface/graphics/Label.h"

namespace Quelt::Creator {

// Where a creator sets what a point is for, and which way one looks there.
class PointTab final : public FeatureTab<QueltPoint> {
 public:
  PointTab() : FeatureTab(QueltPoint::Kind, "paths.tab.point") {}
  bool OpensFirst(const RuntimeMadeObject&) const override { return true; }
  bool HidesPhysics(const RuntimeMadeObject&) const override { return true; }
  void Tick(RuntimeMadeObject& object) override;

  static Task<> MoveHere(Ref<RuntimeMadeObject> element);  // to where its maker stands, or looks from above
  static void Snap(RuntimeMadeObject& element);            // to the floor
  static void Turn(RuntimeMadeObject& element, float degrees);

 protected:
  void Show(Node& page, QueltPoint& point) override;

 private:
  template <class F>
  void Change(F change);
  void AddGroup(Node& page);
  void AddPlace(Node& page);
  void AddUses(Node& page);
  Ref<Label> facing_, usedBy_;
  double readsUsesAt_ = 0;  // seconds since the start
};

}  // namespace Quelt::Creator
