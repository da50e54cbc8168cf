#include "service/accounts/Secrets.h"

#include <openssl/crypto.h>
#include <openssl/evp.h>
#include <openssl/rand.h>

#include "base/Base64.h"
#include "base/Log.h"
#include "base/Text.h"

namespace {

std::string Scrypt(std::string_view password, std::string_view salt, uint64_t cost) {
  std::string key(32, '\0');
  int done = EVP_PBE_scrypt(password.data(), password.size(), reinterpret_cast<const uint8_t*>(salt.data()),
                            salt.size(), cost, 8, 1, 256 << 20, reinterpret_cast<uint8_t*>(key.data()), key.size());
  Expect(done == 1, "No scrypt with cost " + std::to_string(cost));
  return Text::Hex(key);
}

constexpr uint64_t Cost = 1 << 15;

}  // namespace

std::string Secrets::RandomWord(size_t bytes) {
  std::vector<uint8_t> random(bytes);
  Expect(RAND_bytes(random.data(), static_cast<int>(bytes)) == 1, "No random numbers");
  std::string word = Base64::Encode(random);
  std::replace(word.begin(), word.end(), '+', '-');
  std::replace(word.begin(), word.end(), '/', '_');
  while (word.ends_with('=')) word.pop_back();
  return word;
}

std::string Secrets::Hash(std::string_view key) {
  std::string hash(32, '\0');
  EVP_Digest(key.data(), key.size(), reinterpret_cast<uint8_t*>(hash.data()), nullptr, EVP_sha256(), nullptr);
  return Text::Hex(hash);
}

std::string Secrets::Locked(std::string_view password) {
  std::string salt = RandomWord(16);
  return "scrypt:" + std::to_string(Cost) + ":" + salt + ":" + Scrypt(password, salt, Cost);
}

bool Secrets::Opens(std::string_view password, const std::string& locked) {
  std::vector<std::string> parts = Text::Split(locked, ":");
  bool known = parts.size() == 4;
  std::string key = Scrypt(password, known ? parts[2] : "nobody", known ? std::stoull(parts[1]) : Cost);
  return known && key.size() == parts[3].size() && CRYPTO_memcmp(key.data(), parts[3].data(), key.size()) == 0;
}
