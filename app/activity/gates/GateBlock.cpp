/*
 * Keeps a gate's size between 0.3 and 40 by 20 metres, in whole centimetres: 1.234 becomes 1.23.
 */
#include "app/activity/gates/GateBlock.h"

#include "base/Numbers.h"

namespace Quelt::Creator {

void GateBlock::SetSize(float width, float height) {
  const auto fit = [](float metres, float most) { return Numbers::Round(std::clamp(metres, 0.3f, most) * 100) / 100; };
  size = {fit(width, 40), fit(height, 20)};
}

}  // namespace Quelt::Creator
