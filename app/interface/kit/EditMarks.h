#pragma once
#include "engine/scene/Component.h"

// Marks what only helps to edit or to wait: it counts neither for the size of things nor for what people bump into, and
// has no line around it.
class EditExcludeFromBounds final : public Component {};

// What stands under this counts, but has no line around it either.
class EditNoOutline final : public Component {};
