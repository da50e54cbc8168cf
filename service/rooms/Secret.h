/*
 * Makes random secrets of 32 bytes, hashes them with SHA-256, and checks one that is shown again
 * by hashing it anew and comparing the raw hashes.
 */
#pragma once
#include <openssl/crypto.h>
#include <openssl/rand.h>
#include <openssl/sha.h>

#include <string>
#include <string_view>

// What lets a player back to his place. Only its hash is kept.
namespace Secret {

inline std::string Make() {
  std::string secret(32, '\0');
  RAND_bytes(reinterpret_cast<unsigned char*>(secret.data()), static_cast<int>(secret.size()));
  return secret;
}

inline std::string Hash(std::string_view secret) {
  std::string hash(SHA256_DIGEST_LENGTH, '\0');
  SHA256(reinterpret_cast<const unsigned char*>(secret.data()), secret.size(),
         reinterpret_cast<unsigned char*>(hash.data()));
  return hash;
}

inline bool Fits(std::string_view secret, std::string_view hash) {
  std::string own = Hash(secret);
  // The sizes are compared first, since CRYPTO_memcmp reads as many bytes from both. Its time
  // doesn't depend on where they differ.
  return own.size() == hash.size() && CRYPTO_memcmp(own.data(), hash.data(), own.size()) == 0;
}

}  // namespace Secret
