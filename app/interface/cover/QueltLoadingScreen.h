#pragma once
#include <optional>

#include "app/interface/widgets/QueltSmallWidgets.h"
#include "engine/interface/canvas/Group.h"
#include "engine/interface/controls/Slider.h"
#include "engine/interface/graphics/Label.h"

namespace Quelt::UI {

// The parts of the loading cover that change: the line that says what is happening, and the bar, which counts, or
// sweeps where nobody knows how long it takes.
class QueltLoadingScreen final : public Component {
 public:
  Ref<Label> status, tip;
  Ref<Slider> progress;  // says the amount; the fill glides there
  Ref<Box> fill;
  Ref<Box> trail;  // how far it had come, under the sweep
  Ref<QueltIndeterminateBar> sweep;

  void SetIndeterminate(bool indeterminate);
  void Restart();  // another wait begins
  void OnEnable() override { Restart(); }
  void OnLateFrame() override;

 private:
  float Amount() const { return progress ? progress->share() : 0; }
  void Fill(float share);
  void Sweep(float strength);
  std::optional<bool> counting_;
  float filled_ = 0, reached_ = 0;  // the second since the cover went up
  float sweeping_ = 0;              // seconds
};

}  // namespace Quelt::UI
