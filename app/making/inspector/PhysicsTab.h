#pragma once
#include "app/making/editing/QueltEditTarget.h"
#include "app/making/panels/InspectorTab.h"

class Toggle;

namespace Quelt::Creator {

// How a thing behaves: whether it falls, stops people, can be taken. Each switch changes all that is selected.
class PhysicsTab final : public InspectorTab {
 public:
  std::string_view Id() const override { return "physics"; }
  std::string_view TitleKey() const override { return "object.tab.physics"; }
  int Place() const override { return 10; }
  bool Applies(const RuntimeMadeObject& object) const override { return object.node().Get<QueltEditTarget>(); }
  void Build(Node& page, RuntimeMadeObject& object) override;
  void Tick(RuntimeMadeObject& object) override { Show(); }

 private:
  static constexpr size_t Count = 7;
  void Show();
  void Switch(size_t row, bool on);
  Ref<QueltEditTarget> target_;
  std::array<Ref<Toggle>, Count> toggles_;
};

}  // namespace Quelt::Creator
