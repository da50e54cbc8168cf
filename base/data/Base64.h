#pragma once
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace Base64 {
std::string Encode(std::span<const uint8_t> bytes);
std::vector<uint8_t> Decode(std::string_view text);  // passes over what doesn't belong
}  // namespace Base64
