#pragma once
#include <cstdint>
#include <span>
#include <vector>

// The visible part of a recorded voice, for moving a mouth: 30 frames a second, of four bytes each. They say how loud
// it is, and how much of it sounds low, middle and high (up to 500, 2000 and 6000 Hz), each against its strongest
// moment.
std::vector<uint8_t> SpokenFrames(std::span<const float> samples, int rate);  // of one channel
