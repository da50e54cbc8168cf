#pragma once
#include "app/interface/kit/QueltThemed.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "engine/interface/canvas/Canvas.h"

namespace Quelt::UI {

// On phones, makes words that share a line with others as small as can still be read. Elsewhere there is room.
inline void SmallestLetters(Label& words) {
  const Canvas* canvas = Canvas::Of(words.node());
  if (!QueltPhoneSize::IsPhone() || !canvas) return;
  if (auto* themed = words.node().Get<QueltThemedText>()) themed->keepAuthoredSize = true;
  words.SetSize(QueltPhoneSize::Letters(0, QueltPhoneSize::Of(canvas->Root())));
}

}  // namespace Quelt::UI
