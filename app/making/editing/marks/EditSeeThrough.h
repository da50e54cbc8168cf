#pragma once
#include "engine/scene/Component.h"

// On the part of a thing that only shows how far it reaches, such as the volume of an area. A tap means what stands
// inside or behind, and the thing itself where there is nothing else.
class EditSeeThrough final : public Component {};
