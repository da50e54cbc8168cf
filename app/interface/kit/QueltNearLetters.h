#pragma once
#include "engine/scene/Component.h"

namespace Quelt::UI {

// On a card that hangs nearer to who wears a headset than the panel does, as their menu: its units look larger from
// there, so its letters are as many units high as those of a desktop.
class QueltNearLetters final : public Component {};

}  // namespace Quelt::UI
