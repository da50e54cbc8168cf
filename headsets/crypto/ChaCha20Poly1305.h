#pragma once
#include <optional>
#include <span>
#include <string>
#include <string_view>

namespace Quelt::HeadsetHub::Crypto {

// Encrypts and authenticates with ChaCha20-Poly1305 (RFC 8439). Sealed data is the ciphertext and a tag of 16 bytes.
class ChaCha20Poly1305 {
 public:
  static constexpr size_t KeySize = 32, NonceSize = 12, TagSize = 16;

  // `aad` is authenticated as well, but not part of the result.
  static std::string Seal(std::string_view key, std::string_view nonce, std::string_view aad,
                          std::string_view plaintext);
  static void Seal(std::string_view key, std::string_view nonce, std::string_view aad, std::string_view plaintext,
                   std::span<char> output);
  // None, and false with nothing written, if any bit has changed.
  static std::optional<std::string> Open(std::string_view key, std::string_view nonce, std::string_view aad,
                                         std::string_view sealed);
  static bool Open(std::string_view key, std::string_view nonce, std::string_view aad, std::string_view sealed,
                   std::span<char> plaintext);
};

}  // namespace Quelt::HeadsetHub::Crypto
