#pragma once
#include <cstdint>
#include <string>
#include <string_view>

// Numbers as streams and films carry them, the highest byte first.
namespace Quelt::HeadsetHub::BigEndian {

inline std::string Write(uint64_t value, int bytes) {
  std::string text;
  for (int shift = bytes * 8 - 8; shift >= 0; shift -= 8) text += static_cast<char>(value >> shift & 255);
  return text;
}
inline uint64_t Read(std::string_view bytes) {
  uint64_t value = 0;
  for (char one : bytes) value = value << 8 | static_cast<uint8_t>(one);
  return value;
}

}  // namespace Quelt::HeadsetHub::BigEndian
