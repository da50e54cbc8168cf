#pragma once
#include "app/activity/inspect/QueltInspect.h"
#include "app/making/panels/FeatureTab.h"

namespace Quelt::Creator {

// Where a creator says how people may look at a thing closely.
class InspectTab final : public FeatureTab<QueltInspect> {
 public:
  InspectTab() : FeatureTab(QueltInspect::Kind, "parts.inspect") {}
  static void Register();  // the page, and the role by which a thing can be looked at

 protected:
  void Show(Node& page, QueltInspect& thing) override;
};

}  // namespace Quelt::Creator
