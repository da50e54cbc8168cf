#pragma once
#include "engine/interface/controls/Slider.h"

// Tells where a slider was left, not what it passed on the way.
class QueltSliderRelease final : public Component {
 public:
  Action<float> released;
  static void On(Slider& slider, Action<float> released) {
    slider.node().Add<QueltSliderRelease>().released = std::move(released);
  }

  void OnCreate() override {
    slider_ = node().Get<Slider>();
    slider_->changed.Listen(this, &QueltSliderRelease::Hear);
  }
  void OnFrame() override {
    if (wanted_ && !slider_->held()) released(*std::exchange(wanted_, std::nullopt));
  }

 private:
  void Hear(float value) { wanted_ = value; }
  Ref<Slider> slider_;
  std::optional<float> wanted_;
};
