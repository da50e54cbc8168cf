#include "service/storage/NewNumber.h"

#include <string>

#include "base/Random.h"
#include "service/storage/Database.h"

int64_t NewNumber(Database& database, const char* table) {
  // Programs keep them in 32 bits. Those that were given out by counting are all smaller.
  constexpr uint32_t First = 1u << 30;
  const std::string known = "SELECT 1 FROM " + std::string(table) + " WHERE id = ?";
  for (;;) {
    uint32_t number = 0;
    for (char byte : Secure::Bytes(4)) number = number << 8 | static_cast<uint8_t>(byte);
    const int64_t id = First | (number & (First - 1));
    if (!database.Ask(known, id).Next()) return id;
  }
}
