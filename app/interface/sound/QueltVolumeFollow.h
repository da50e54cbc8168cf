#pragma once
#include "app/interface/sound/QueltAudio.h"

class Label;
class Slider;

namespace Quelt::UI {

// Keeps a slider and its figure where the volume of a bus is, whoever changes it.
class QueltVolumeFollow final : public Component {
 public:
  void Bind(QueltAudioBus follows, ::Slider* at, Label* figure);
  void OnEnable() override;
  void OnDisable() override;

  QueltAudioBus bus = QueltAudioBus::Master;
  Ref<::Slider> slider;
  Ref<Label> readout;

 private:
  void Refresh();
};

}  // namespace Quelt::UI
