#pragma once
#include "base/Math.h"

// The picture that the player looks at, in pixels. The window writes it; tests and pictures choose it.
namespace Screen {

Vector2 Size();
float Dpi();  // 96 where the system doesn't say
void Set(Vector2 size, float dpi = 96);

}  // namespace Screen
