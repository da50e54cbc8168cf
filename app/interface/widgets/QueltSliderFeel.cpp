#include "app/interface/widgets/QueltSliderFeel.h"

#include "app/interface/kit/QueltMotion.h"

namespace Quelt::UI {

// It comes after the slider on its node, which knows by now how it stands.
void QueltSliderFeel::Show() {
  auto* slider = node().Get<::Slider>();
  if (!slider || !slider->handle()) return;
  float scale = !slider->Usable() ? 1 : slider->held() ? 1.2f : slider->hovered() ? 1.1f : 1;
  QueltMotion::ScaleTo(&slider->handle()->node(), scale);
}

void QueltSliderFeel::OnDisable() {
  auto* slider = node().Get<::Slider>();
  if (!slider || !slider->handle()) return;
  Tween::StopAll(slider->handle()->node());
  slider->handle()->node().SetLocalScale(One);
}

}  // namespace Quelt::UI
