#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include <type_traits>

// Digests are plain bytes; Text::Hex writes them out.
namespace Hash {

std::string Md5(std::string_view bytes);
std::string Sha1(std::string_view bytes);
std::string Sha256(std::string_view bytes);
std::string HmacSha256(std::string_view key, std::string_view bytes);
// Takes as long whether they differ early or late: for digests and passwords that come from outside.
bool EqualInConstantTime(std::string_view a, std::string_view b);

// Quick, to tell whether values in memory are still the same: mixes them into what came before.
uint64_t Mix(uint64_t before, const void* values, size_t bytes);
template <class T>
  requires std::is_trivially_copyable_v<T>
uint64_t Mix(uint64_t before, const T& value) {
  return Mix(before, &value, sizeof value);
}

// A small number for a text, the same on every device and in every run: FNV-1a over its UTF-16 units.
uint32_t OfText(std::string_view text);

}  // namespace Hash
