#pragma once
#include <optional>

#include "engine/scene/Node.h"

// Near somebody, where one can stand: on the ground on which they stand, and with nothing in between.
// None where there is no such place.
std::optional<Vector3> PlaceBeside(const Node& person);
