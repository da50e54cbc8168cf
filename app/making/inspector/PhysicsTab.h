#pragma once
#include "app/making/editing/QueltEditTarget.h"
#include "app/making/inspector/PhysicsSummary.h"
#include "app/making/panels/InspectorTab.h"

namespace Quelt::Creator {

// How a thing behaves, and what could change that. The switches are on the pages of those parts.
class PhysicsTab final : public InspectorTab {
 public:
  std::string_view Id() const override { return "physics"; }
  std::string_view TitleKey() const override { return "object.tab.physics"; }
  int Place() const override { return 10; }
  bool Applies(const RuntimeMadeObject& object) const override { return object.node().Get<QueltEditTarget>(); }
  void Build(Node& page, RuntimeMadeObject& object) override {}  // the summary comes with every page of this name
};

}  // namespace Quelt::Creator
