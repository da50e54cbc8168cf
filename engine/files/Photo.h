#pragma once
#include <cstdint>
#include <span>
#include <string>

struct Pixels;

// Pictures that people bring. Phones save a photo the way its sensor lay and note how to turn it; here it stands
// upright.
namespace Photo {

// As Pixels::Decode.
std::string Decode(std::span<const uint8_t> file, Pixels& into);

// 1 upright, 3 upside down, 6 and 8 on a side; 2, 4, 5 and 7 the same mirrored.
int Orientation(std::span<const uint8_t> file);

}  // namespace Photo
