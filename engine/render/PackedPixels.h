#pragma once
#include <cstdint>
#include <vector>

#include "engine/render/Pixels.h"

// A picture in a quarter of its room, as devices can draw it: for each block of 4 by 4 pixels two colours and the
// steps between them. Works on any thread, with the help of others.
std::vector<uint8_t> Pack(const Pixels& pixels);

// The size in which a picture is packed with its smaller copies: both sides the nearest power of two, none too long.
std::pair<int, int> PackedSize(int width, int height, int longest);
int NearestPowerOfTwo(int side, int most);  // at least 4; the smaller one of two that are as near
