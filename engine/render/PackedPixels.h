#pragma once
#include <cstdint>
#include <vector>

#include "engine/render/Pixels.h"

// A picture in a quarter of its room, as devices can draw it: for each block of 4 by 4 pixels two colours and the
// steps between them. Works on any thread, with the help of others.
std::vector<uint8_t> Pack(const Pixels& pixels);
