#pragma once
#include "engine/scene/Component.h"

// Marks what only helps to edit or to wait: it counts neither for the size of things nor for what people bump into, and
// has no line around it.
class EditExcludeFromBounds final : public Component {};

// Things below this one count for the size, but have no line around them either.
class EditNoOutline final : public Component {};
