#pragma once
#include <cstdint>
#include <vector>

#include "engine/files/Pixels.h"

// In which form a device draws pictures that take a quarter of their room: in blocks of 4 by 4 pixels.
enum class Packing : uint8_t { None, Bc7, Etc2 };

// Works on any thread, with the help of others.
std::vector<uint8_t> Pack(const Pixels& pixels, Packing packing);

// The size in which a picture is packed with its smaller copies: both sides the nearest power of two, none too long.
std::pair<int, int> PackedSize(int width, int height, int longest);
int NearestPowerOfTwo(int side, int most);  // at least 4; the smaller one of two that are as near
