#pragma once
#include "engine/interface/graphics/Graphic.h"

namespace Quelt::Creator {

class QueltVoiceTrack;

// A recorded voice as a row of bars. While one is recorded, it shows what the microphone hears.
class VoiceWave final : public Graphic {
 public:
  static VoiceWave& Make(Node& parent, const Color& color);  // grows with its row
  void Show(const QueltVoiceTrack& track);
  void Record();
  void OnFrame() override;

 protected:
  void Paint(Brush& brush) override;

 private:
  std::vector<float> levels_;  // 0 to 1, from its beginning
  bool records_ = false;
};

}  // namespace Quelt::Creator
