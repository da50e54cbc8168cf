#pragma once
#include <cstdint>

// How a block of 4 by 4 pixels is packed into 16 bytes. The pixels come row by row, four bytes each.
void PackBc7(const uint8_t* pixels, uint8_t* to);
void PackEtc2(const uint8_t* pixels, uint8_t* to);
