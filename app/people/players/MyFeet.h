#pragma once
#include <optional>

#include "base/Math.h"

// Where the person who plays here stands: the point on the ground, in a headset that below the head. None while nobody
// plays.
std::optional<Vector3> MyFeet();
