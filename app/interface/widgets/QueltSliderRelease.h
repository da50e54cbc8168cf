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
    if (!slider_->held()) Tell();
  }
  void OnDisable() override { Tell(); }  // its page may go in the frame in which it was moved

 private:
  void Hear(float value) { wanted_ = value; }
  void Tell() {
    if (const std::optional<float> value = std::exchange(wanted_, std::nullopt)) released(*value);
  }
  Ref<Slider> slider_;
  std::optional<float> wanted_;
};
