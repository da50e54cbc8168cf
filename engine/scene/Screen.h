#pragma once
#include "base/Math.h"

// The picture that the player looks at, in pixels. The window writes it; tests and pictures choose it.
namespace Screen {

Vector2 Size();
float Dpi();  // 96 where the system doesn't say
// How far a finger or a mouse moves by itself while somebody presses: 3 mm, and at least so many pixels.
float Slip(float least = 10);
void Set(Vector2 size, float dpi = 96);

}  // namespace Screen
