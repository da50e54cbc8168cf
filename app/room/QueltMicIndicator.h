#pragma once
#include "app/interface/widgets/QueltButton.h"

// The two buttons of the microphone, of which one is shown: a dot says whether one is heard, and around the open one a
// ring swells with the voice.
class QueltMicIndicator final : public Component {
 public:
  static constexpr float Ease = 9, Least = 0.25f;  // levels a second; what an open microphone shows in silence
  static QueltMicIndicator& Build(Quelt::UI::QueltButton& live, Quelt::UI::QueltButton& muted);
  float level() const { return level_; }
  void OnFrame() override;

 private:
  Ref<Quelt::UI::QueltButton> live_, muted_;
  Ref<Image> ring_, dot_, liveDot_;
  float level_ = 0;
};
