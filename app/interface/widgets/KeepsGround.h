#pragma once
#include "engine/scene/Component.h"

namespace Quelt::UI {

// On a quiet button that always shows the ground which others of its kind get under the pointer.
class KeepsGround final : public Component {};

}  // namespace Quelt::UI
