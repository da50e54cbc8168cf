/*
 * Computes digests and keyed digests through OpenSSL, and two quick hashes by plain arithmetic.
 * Each digest is written into a buffer of the largest size and then cut to the length that OpenSSL
 * reports. No state is kept here: Mix carries its result from call to call through its first
 * argument.
 */
#include "base/data/Hash.h"

#include <openssl/crypto.h>
#include <openssl/evp.h>
#include <openssl/hmac.h>

#include <cstring>

#include "base/Log.h"
#include "base/Text.h"

namespace {

std::string Digest(const EVP_MD* kind, std::string_view bytes) {
  std::string digest(EVP_MAX_MD_SIZE, '\0');
  unsigned size = 0;
  auto* out = reinterpret_cast<unsigned char*>(digest.data());
  Expect(EVP_Digest(bytes.data(), bytes.size(), out, &size, kind, nullptr), "A digest is missing in this OpenSSL");
  digest.resize(size);
  return digest;
}

}  // namespace

namespace Hash {

std::string Md5(std::string_view bytes) { return Digest(EVP_md5(), bytes); }
std::string Sha1(std::string_view bytes) { return Digest(EVP_sha1(), bytes); }
std::string Sha256(std::string_view bytes) { return Digest(EVP_sha256(), bytes); }
std::string HmacSha256(std::string_view key, std::string_view bytes) {
  std::string digest(EVP_MAX_MD_SIZE, '\0');
  unsigned size = 0;
  // An empty view may hold a null pointer; this way the key is passed as a real one of length 0.
  const char* safe = key.data() ? key.data() : "";
  HMAC(EVP_sha256(), safe, static_cast<int>(key.size()), reinterpret_cast<const unsigned char*>(bytes.data()),
       bytes.size(), reinterpret_cast<unsigned char*>(digest.data()), &size);
  digest.resize(size);
  return digest;
}

// Takes eight bytes at a time through memcpy, since the values needn't be aligned, and the rest in
// a last word. Raw bytes go in, so the result also depends on byte order and on any padding.
uint64_t Mix(uint64_t before, const void* values, size_t bytes) {
  const char* from = static_cast<const char*>(values);
  auto mix = [&before](uint64_t word) {
    before = (before ^ word) * 0x9e3779b97f4a7c15u;
    // Multiplying carries a change only to higher bits; the shift brings it down again.
    before ^= before >> 32;
  };
  uint64_t word = bytes;
  for (; bytes >= sizeof word; bytes -= sizeof word, from += sizeof word) {
    std::memcpy(&word, from, sizeof word);
    mix(word);
  }
  word = bytes;
  if (bytes) std::memcpy(&word, from, bytes);
  mix(word);
  return before;
}

bool EqualInConstantTime(std::string_view a, std::string_view b) {
  return a.size() == b.size() && CRYPTO_memcmp(a.data(), b.data(), a.size()) == 0;
}

uint32_t OfText(std::string_view text) {
  uint32_t hash = 2166136261u;
  auto add = [&](char32_t unit) { hash = (hash ^ unit) * 16777619u; };
  for (char32_t character : Text::Characters(text)) {
    if (character < 0x10000) {
      add(character);
    } else {
      // A surrogate pair without subtracting 0x10000 first: U+1F600 gives 0xD7C0 + 0x7D = 0xD83D
      // and 0xDC00 | 0x200 = 0xDE00.
      add(0xD7C0 + (character >> 10));
      add(0xDC00 | (character & 0x3FF));
    }
  }
  return hash;
}

}  // namespace Hash
