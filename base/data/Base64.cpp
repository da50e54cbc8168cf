/*
 * Turns bytes into padded Base64 text and back, four letters for three bytes, with a decoder that
 * also takes the URL alphabet and text without padding.
 */
#include "base/data/Base64.h"

namespace {
constexpr char Letters[] = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";

int ValueOf(char letter) {
  if (letter >= 'A' && letter <= 'Z') return letter - 'A';
  if (letter >= 'a' && letter <= 'z') return letter - 'a' + 26;
  if (letter >= '0' && letter <= '9') return letter - '0' + 52;
  if (letter == '+' || letter == '-') return 62;
  if (letter == '/' || letter == '_') return 63;
  return -1;
}
}  // namespace

std::string Base64::Encode(std::span<const uint8_t> bytes) {
  std::string text;
  text.reserve((bytes.size() + 2) / 3 * 4);
  for (size_t i = 0; i < bytes.size(); i += 3) {
    size_t left = bytes.size() - i;
    // Missing bytes count as 0: the single byte 77 gives 77 << 16, whose first two groups of six
    // bits are 19 and 16, so "TQ==".
    uint32_t three =
        static_cast<uint32_t>(bytes[i] << 16 | (left > 1 ? bytes[i + 1] << 8 : 0) | (left > 2 ? bytes[i + 2] : 0));
    text += Letters[three >> 18];
    text += Letters[three >> 12 & 63];
    text += left > 1 ? Letters[three >> 6 & 63] : '=';
    text += left > 2 ? Letters[three & 63] : '=';
  }
  return text;
}

std::vector<uint8_t> Base64::Decode(std::string_view text) {
  std::vector<uint8_t> bytes;
  bytes.reserve(text.size() / 4 * 3);
  uint32_t bits = 0;
  int count = 0;
  for (char letter : text) {
    int value = ValueOf(letter);
    if (value < 0) continue;
    bits = bits << 6 | static_cast<uint32_t>(value);
    // "TQ" gives 19 * 64 + 16 = 1232 in 12 bits; 1232 >> 4 is 77, and the 4 bits left over are
    // never written.
    if ((count += 6) >= 8) bytes.push_back(static_cast<uint8_t>(bits >> (count -= 8)));
  }
  return bytes;
}
