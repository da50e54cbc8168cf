#pragma once
#include "base/Math.h"

class Animator;

// How people hold a small thing who have no headset: an arm reaches out, and the thing lies on the palm.
namespace OnPalm {

// Metres from a person's feet at which it lies.
inline constexpr float Height = 0.9f, Ahead = 0.3f, Aside = 0.38f;

// Once the pose is that of this frame. Whoever waves goes on waving.
void Carry(const Animator& body, bool left, Vector3 foot, Vector3 ahead);

}  // namespace OnPalm
