#pragma once
#include "app/interface/widgets/QueltFlipbookImage.h"
#include "app/space/effects/ReadyEffects.h"
#include "base/Task.h"

// Films the ready-made effects for their tiles, each once: a second and a half. For who looks closely there is a large
// still.
class EffectFilms {
 public:
  static constexpr float Rate = 12;  // pictures a second
  static Task<QueltFlipbookImage::Frames> Of(const ReadyEffects::Effect* effect);
  static Own<Sprite> Still(const ReadyEffects::Effect& effect);
};
