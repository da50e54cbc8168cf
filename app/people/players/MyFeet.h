#pragma once
#include <optional>

#include "base/Math.h"

// The point on the ground below the person who plays here, in a headset below the head. None while nobody plays.
std::optional<Vector3> MyFeet();
