/*
 * Locked turns a password into four parts with colons between them: the word scrypt, the cost, the
 * salt in hex and the derived key in hex. Opens splits such a text and derives a key with the cost
 * and salt it finds there, so texts stay usable when Cost changes.
 */
#include "service/accounts/Secrets.h"

#include <openssl/evp.h>

#include "base/Log.h"
#include "base/Random.h"
#include "base/Text.h"
#include "base/data/Hash.h"

namespace {

std::string Scrypt(std::string_view password, std::string_view salt, uint64_t cost) {
  std::string key(32, '\0');
  // With a block size of 8, a cost of 32768 takes 128 * 8 * 32768 bytes, 32 MiB, well under the
  // limit of 256 MiB.
  int done = EVP_PBE_scrypt(password.data(), password.size(), reinterpret_cast<const uint8_t*>(salt.data()),
                            salt.size(), cost, 8, 1, 256 << 20, reinterpret_cast<uint8_t*>(key.data()), key.size());
  Expect(done == 1, "No scrypt with cost " + std::to_string(cost));
  return Text::Hex(key);
}

// Tests make many accounts and don't keep them: they set QUELT_PASSWORDS to "quick".
uint64_t Cost() {
  const char* choice = std::getenv("QUELT_PASSWORDS");
  return choice && std::string_view(choice) == "quick" ? 1 << 4 : 1 << 15;
}

}  // namespace

std::string Secrets::Locked(std::string_view password) {
  std::string salt = Text::Hex(Secure::Bytes(16));
  return "scrypt:" + std::to_string(Cost()) + ":" + salt + ":" + Scrypt(password, salt, Cost());
}

bool Secrets::Opens(std::string_view password, const std::string& locked) {
  std::vector<std::string> parts = Text::Split(locked, ":");
  bool known = parts.size() == 4;
  std::string key = Scrypt(password, known ? parts[2] : "nobody", known ? std::stoull(parts[1]) : Cost());
  return known && Hash::EqualInConstantTime(key, parts[3]);
}
