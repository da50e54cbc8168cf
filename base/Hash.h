#pragma once
#include <cstdint>
#include <string>
#include <string_view>

// Digests are plain bytes; Text::Hex writes them out.
namespace Hash {

std::string Md5(std::string_view bytes);
std::string Sha1(std::string_view bytes);
std::string Sha256(std::string_view bytes);
std::string HmacSha1(std::string_view key, std::string_view bytes);
std::string HmacSha256(std::string_view key, std::string_view bytes);
// Takes as long whether they differ early or late: for digests and passwords that come from outside.
bool EqualInConstantTime(std::string_view a, std::string_view b);

// A small number for a text, the same on every device and in every run: FNV-1a over its UTF-16 units.
uint32_t OfText(std::string_view text);

}  // namespace Hash
