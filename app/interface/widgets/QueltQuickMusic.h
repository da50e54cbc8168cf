#pragma once
#include "app/interface/widgets/QueltButton.h"
#include "engine/interface/controls/Slider.h"

namespace Quelt::UI {

// A button of a bar that slides open a tray with the volume of the music.
class QueltQuickMusic final : public Component {
 public:
  static constexpr float Width = 204, ReadoutWidth = 48, Glide = 0.16f;  // open; of the figure; seconds
  Ref<Node> tray;
  Ref<::Slider> slider;
  Ref<Label> readout;
  Ref<QueltButton> button;

  static QueltQuickMusic& Build(Node& bar);
  void Toggle() { Turn(!open_); }
  void Close() { Turn(false); }
  bool IsOpen() const { return open_; }

  void OnEnable() override;
  void OnDisable() override;
  void OnFrame() override;

 private:
  void Turn(bool open);
  void ShowState();
  void OnSlider(float value);
  void Apply(float width);
  bool open_ = false;
  float shown_ = 0;  // the tray's width
};

}  // namespace Quelt::UI
