#pragma once
#include <optional>
#include <string>
#include <string_view>

namespace Quelt::HeadsetHub::Crypto {

// Derives keys from secrets with HMAC-SHA-256 (RFC 5869), and the small things that protocols need beside it.
class Hkdf {
 public:
  static constexpr int Longest = 255 * 32;  // bytes of one key

  static std::string Extract(std::string_view salt, std::string_view ikm);
  static std::string Expand(std::string_view prk, std::string_view info, int length);
  static std::string Derive(std::string_view ikm, std::string_view salt, std::string_view info, int length);
  static std::string HmacSha256(std::string_view key, std::string_view data);
  static std::string Sha256(std::string_view data);

  // Takes as long wherever they differ. A missing one equals nothing.
  static bool FixedTimeEquals(const std::optional<std::string>& a, const std::optional<std::string>& b);
  static std::string Random(size_t length);
  static std::string Hex(std::string_view text);  // the bytes that it spells; spaces, line ends and "0x" are allowed
  static std::string ToHex(std::string_view bytes);
};

}  // namespace Quelt::HeadsetHub::Crypto
