/*
 * Runs OpenSSL's EVP interface for ChaCha20-Poly1305, a whole message at a time. Sealing and
 * opening check the sizes of key and nonce, let Begin set up a context with the associated data,
 * process the text and finish with the tag, which is appended on sealing and split off on opening.
 * No state is kept between calls, so the caller has to supply a new nonce for each message under
 * the same key.
 */
#include "headsets/crypto/ChaCha20Poly1305.h"

#include <openssl/crypto.h>
#include <openssl/evp.h>

#include <algorithm>
#include <memory>

#include "base/Log.h"
#include "headsets/ArgumentError.h"

namespace Quelt::HeadsetHub::Crypto {

namespace {

using Context = std::unique_ptr<EVP_CIPHER_CTX, decltype(&EVP_CIPHER_CTX_free)>;

void Check(std::string_view key, std::string_view nonce) {
  if (key.size() != ChaCha20Poly1305::KeySize) throw ArgumentError("Key must be 32 bytes", "key");
  if (nonce.size() != ChaCha20Poly1305::NonceSize) throw ArgumentError("Nonce must be 12 bytes", "nonce");
}

const unsigned char* Bytes(std::string_view text) { return reinterpret_cast<const unsigned char*>(text.data()); }
unsigned char* Bytes(char* text) { return reinterpret_cast<unsigned char*>(text); }

// Ready for the text itself.
Context Begin(std::string_view key, std::string_view nonce, std::string_view aad, bool seals) {
  Context context(EVP_CIPHER_CTX_new(), EVP_CIPHER_CTX_free);
  int length = 0;
  // Key and nonce go in together with the direction: `seals` becomes 1 to encrypt and 0 to
  // decrypt.
  bool good = EVP_CipherInit_ex(context.get(), EVP_chacha20_poly1305(), nullptr, Bytes(key), Bytes(nonce), seals) == 1;
  if (!aad.empty()) {
    // A null output marks these bytes as associated data, which the tag covers but which aren't
    // encrypted. They have to go in before the text.
    good = good && EVP_CipherUpdate(context.get(), nullptr, &length, Bytes(aad), static_cast<int>(aad.size())) == 1;
  }
  Expect(good, "OpenSSL has no ChaCha20-Poly1305");
  return context;
}

}  // namespace

void ChaCha20Poly1305::Seal(std::string_view key, std::string_view nonce, std::string_view aad,
                            std::string_view plaintext, std::span<char> output) {
  Check(key, nonce);
  // The tag needs room too: 10 bytes of text take an output of at least 26.
  if (output.size() < plaintext.size() + TagSize) throw ArgumentError("Output too small", "output");
  const Context context = Begin(key, nonce, aad, true);
  int length = 0;
  unsigned char* to = Bytes(output.data());
  bool good = EVP_EncryptUpdate(context.get(), to, &length, Bytes(plaintext), static_cast<int>(plaintext.size())) == 1;
  good = good && EVP_EncryptFinal_ex(context.get(), to + length, &length) == 1;
  // The tag exists only once the final step has run. The ciphertext is as long as the plaintext,
  // so the tag goes right behind it.
  good = good && EVP_CIPHER_CTX_ctrl(context.get(), EVP_CTRL_AEAD_GET_TAG, TagSize, to + plaintext.size()) == 1;
  Expect(good, "OpenSSL could not encrypt");
}

std::string ChaCha20Poly1305::Seal(std::string_view key, std::string_view nonce, std::string_view aad,
                                   std::string_view plaintext) {
  std::string sealed(plaintext.size() + TagSize, '\0');
  Seal(key, nonce, aad, plaintext, std::span(sealed));
  return sealed;
}

std::optional<std::string> ChaCha20Poly1305::Open(std::string_view key, std::string_view nonce, std::string_view aad,
                                                  std::string_view sealed) {
  Check(key, nonce);
  if (sealed.size() < TagSize) return std::nullopt;
  // For 26 sealed bytes, the first 10 are text and the last 16 the tag. Exactly 16 bytes are a
  // sealed empty text.
  const std::string_view text = sealed.substr(0, sealed.size() - TagSize);
  std::string tag(sealed.substr(text.size())), plain(text.size(), '\0');
  const Context context = Begin(key, nonce, aad, false);
  int length = 0;
  unsigned char rest[TagSize];
  bool good = EVP_CIPHER_CTX_ctrl(context.get(), EVP_CTRL_AEAD_SET_TAG, TagSize, tag.data()) == 1;
  good = good && EVP_DecryptUpdate(context.get(), Bytes(plain.data()), &length, Bytes(text),
                                   static_cast<int>(text.size())) == 1;
  // The final step compares the tag, so `plain` is unverified until this returns 1. A stream
  // cipher has no bytes left to write into `rest`.
  if (good && EVP_DecryptFinal_ex(context.get(), rest, &length) == 1) return plain;
  OPENSSL_cleanse(plain.data(), plain.size());  // nobody may see what wasn't authenticated
  return std::nullopt;
}

bool ChaCha20Poly1305::Open(std::string_view key, std::string_view nonce, std::string_view aad, std::string_view sealed,
                            std::span<char> plaintext) {
  Check(key, nonce);
  if (sealed.size() < TagSize) return false;
  if (plaintext.size() < sealed.size() - TagSize) throw ArgumentError("Output too small", "plaintext");
  // Opens into a string of its own first, so that the caller's span stays untouched when the tag
  // doesn't match.
  const std::optional<std::string> opened = Open(key, nonce, aad, sealed);
  if (opened) std::ranges::copy(*opened, plaintext.begin());
  return opened.has_value();
}

}  // namespace Quelt::HeadsetHub::Crypto
