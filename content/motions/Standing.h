#pragma once
#include "content/motions/Posing.h"

// Breathing, shifting weight, looking about: what a body does while it does nothing else.
// The weight goes from -1, all on the left foot, to 1; gestures stand at -0.6.
Posing Standing(float time, float weight);
inline constexpr float RestingWeight = -0.6f, IdleSeconds = 12;
Posing Idle(float time);
float Breath(float time);
