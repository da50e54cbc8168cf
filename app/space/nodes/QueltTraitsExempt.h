#pragma once
#include "engine/scene/Node.h"

// Marks what a feature put into an element for itself: the element's properties leave it alone.
class QueltTraitsExempt final : public Component {};
