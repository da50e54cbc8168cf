#pragma once
#include "content/motions/Posing.h"

// In the air, from pushing off (0) over rising (1) to falling (2); `time` lets arms and feet play a little.
Posing InAir(float stage, float time);
Posing Jumping(float time);  // the first third of a second, from standing
Posing Rising(float time);
Posing Falling(float time);
// After touching down, for 0.8 s.
Posing Landing(float time);
inline constexpr float JumpSeconds = 0.34f, LandSeconds = 0.8f;
