#pragma once
#include "app/interface/widgets/QueltButton.h"

namespace Quelt::UI {

// A chosen button, tab or filter is turned round: dark words on a light plate, and on paper light ones on a dark plate.
QueltButtonPalette ChosenLook(const QueltTheme& theme);

}  // namespace Quelt::UI
