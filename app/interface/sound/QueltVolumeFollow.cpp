/*
 * Shows the volume of a bus on a slider and, if there is one, a label. Bind and OnEnable both
 * refresh, so either may come first; until a slider is bound, Refresh does nothing.
 */
#include "app/interface/sound/QueltVolumeFollow.h"

#include "app/interface/kit/QueltNumbers.h"
#include "engine/interface/controls/Slider.h"
#include "engine/interface/graphics/Label.h"

namespace Quelt::UI {

void QueltVolumeFollow::Bind(QueltAudioBus follows, ::Slider* at, Label* figure) {
  bus = follows;
  slider = Ref<::Slider>(at);
  readout = Ref<Label>(figure);
  Refresh();
}

void QueltVolumeFollow::OnEnable() {
  QueltAudio::Changed().Listen(this, &QueltVolumeFollow::Refresh);
  Refresh();
}

void QueltVolumeFollow::OnDisable() { QueltAudio::Changed().Stop(this); }

void QueltVolumeFollow::Refresh() {
  if (!slider) return;
  const float volume = QueltAudio::GetVolume(bus);
  // Set quietly, because this shows a volume that is already in force and is not a wish of the
  // person at the slider.
  slider->SetQuietly(volume);
  if (readout) readout->SetText(QueltNumbers::Percent(volume));
}

}  // namespace Quelt::UI
