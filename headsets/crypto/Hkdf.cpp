/*
 * Derives keys in the two steps of HKDF: Extract condenses the input and a salt into one HMAC
 * value, and Expand lets OpenSSL stretch that to the wanted length, bound to `info`. Derive chains
 * the two. The rest forwards to the base library or compares and parses bytes.
 */
#include "headsets/crypto/Hkdf.h"

#include <openssl/core_names.h>
#include <openssl/kdf.h>
#include <openssl/params.h>

#include <charconv>
#include <memory>

#include "base/Log.h"
#include "base/Random.h"
#include "base/Text.h"
#include "base/data/Hash.h"
#include "headsets/ArgumentError.h"

namespace Quelt::HeadsetHub::Crypto {

std::string Hkdf::Extract(std::string_view salt, std::string_view ikm) {
  // RFC 5869 replaces a missing salt with zeros, as many as the hash has bytes.
  return HmacSha256(salt.empty() ? std::string(32, '\0') : std::string(salt), ikm);
}

std::string Hkdf::Expand(std::string_view prk, std::string_view info, int length) {
  // The output is made in blocks of 32 bytes counted by a single byte from 1 to 255, hence 255 *
  // 32 = 8160.
  if (length < 0 || length > Longest) throw ArgumentError("A key has 0 to 8160 bytes", "length");
  std::string key(static_cast<size_t>(length), '\0');
  if (key.empty()) return key;
  // Fetched on the first call and then kept as long as the process runs.
  static EVP_KDF* const kind = EVP_KDF_fetch(nullptr, "HKDF", nullptr);
  const std::unique_ptr<EVP_KDF_CTX, decltype(&EVP_KDF_CTX_free)> context(EVP_KDF_CTX_new(kind), EVP_KDF_CTX_free);
  int mode = EVP_KDF_HKDF_MODE_EXPAND_ONLY;
  // The parameters below hold plain pointers into these strings and `mode`, so all of them must
  // outlive the call to EVP_KDF_derive.
  std::string digest = "SHA256", secret(prk), about(info);
  OSSL_PARAM values[] = {OSSL_PARAM_construct_int(OSSL_KDF_PARAM_MODE, &mode),
                         OSSL_PARAM_construct_utf8_string(OSSL_KDF_PARAM_DIGEST, digest.data(), 0),
                         OSSL_PARAM_construct_octet_string(OSSL_KDF_PARAM_KEY, secret.data(), secret.size()),
                         OSSL_PARAM_construct_octet_string(OSSL_KDF_PARAM_INFO, about.data(), about.size()),
                         OSSL_PARAM_construct_end()};
  const int good = EVP_KDF_derive(context.get(), reinterpret_cast<unsigned char*>(key.data()), key.size(), values);
  Expect(good == 1, "OpenSSL could not derive a key");
  return key;
}

std::string Hkdf::Derive(std::string_view ikm, std::string_view salt, std::string_view info, int length) {
  return Expand(Extract(salt, ikm), info, length);
}

std::string Hkdf::HmacSha256(std::string_view key, std::string_view data) { return Hash::HmacSha256(key, data); }
std::string Hkdf::Sha256(std::string_view data) { return Hash::Sha256(data); }
std::string Hkdf::Random(size_t length) { return Secure::Bytes(length); }
std::string Hkdf::ToHex(std::string_view bytes) { return Text::Hex(bytes); }

bool Hkdf::FixedTimeEquals(const std::optional<std::string>& a, const std::optional<std::string>& b) {
  // Two missing values don't equal each other either, so an absent proof can't match an absent
  // expectation.
  return a && b && Hash::EqualInConstantTime(*a, *b);
}

std::string Hkdf::Hex(std::string_view text) {
  std::string digits;
  for (char one : text) {
    if (one != ' ' && one != '\n' && one != '\r') digits += one;
  }
  // Blanks are already gone here, so "0x 0A ff" is now "0x0Aff" and ends up as the bytes 10 and
  // 255.
  if (digits.starts_with("0x") || digits.starts_with("0X")) digits.erase(0, 2);
  if (digits.size() % 2) throw std::invalid_argument("Odd hex length");
  std::string bytes;
  for (size_t i = 0; i < digits.size(); i += 2) {
    uint8_t value = 0;
    const char *from = digits.data() + i, *to = from + 2;
    // Parsing stops at the first character that is no hex digit, so for "1g" it ends one short of
    // `to` and throws.
    if (std::from_chars(from, to, value, 16).ptr != to) throw std::invalid_argument("No hex digits");
    bytes += static_cast<char>(value);
  }
  return bytes;
}

}  // namespace Quelt::HeadsetHub::Crypto
