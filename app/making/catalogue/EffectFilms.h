#pragma once
#include "app/interface/widgets/QueltFlipbookImage.h"
#include "app/space/effects/ReadyEffects.h"
#include "base/Task.h"

// Films the ready-made effects for their tiles, each once: a second and a half.
class EffectFilms {
 public:
  static constexpr float Rate = 12;  // pictures a second
  static Task<QueltFlipbookImage::Frames> Of(const ReadyEffects::Effect* effect);
};
