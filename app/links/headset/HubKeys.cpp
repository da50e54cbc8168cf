/*
 * Keeps a device's pairing identity in two places: a JSON file for each role holds its id, the
 * paired ids and their numbers, while the keys themselves go to Credentials. Nothing is cached, so
 * each call reads the file again, and changes write it back whole.
 */
#include "app/links/headset/HubKeys.h"

#include <algorithm>

#include "base/Random.h"
#include "base/data/Credentials.h"
#include "base/data/Files.h"
#include "base/data/Record.h"
#include "headsets/crypto/Hkdf.h"
#include "headsets/crypto/HubSecurity.h"

using namespace Quelt::HeadsetHub::Crypto;

struct HubKeys::Known {
  std::string id;
  std::vector<std::string> paired;
  std::map<std::string, int> numbers;
  FIELDS(id, paired, numbers)
};

HubKeys::Known HubKeys::Read() const {
  const std::string text = Files::Read(Files::Data() + "/hub-" + role_ + ".json").value_or("{}");
  return Record::Read<Known>(text).OrDefault();
}

bool HubKeys::Write(const Known& known) const {
  return Files::Write(Files::Data() + "/hub-" + role_ + ".json", Record::Write(known));
}

// Made on first use, as the role, a dash and 12 characters, then kept. A stored id that isn't
// valid is replaced.
std::string HubKeys::Id() const {
  Known known = Read();
  if (HubSecurity::IsValidId(known.id)) return known.id;
  known.id = role_ + "-" + Secure::HexId().substr(0, 12);
  Write(known);
  return known.id;
}

std::map<std::string, std::string> HubKeys::All() const {
  std::map<std::string, std::string> keys;
  for (const std::string& other : Read().paired) {
    const std::string key = Credentials::Get(Secret(other));
    // Hex takes two characters a byte; a missing or cut key leaves its device out.
    if (key.size() == 2 * HubSecurity::KeySize) keys[other] = Hkdf::Hex(key);
  }
  return keys;
}

void HubKeys::Keep(const std::string& other, const std::string& key) const {
  Credentials::Set(Secret(other), Hkdf::ToHex(key));
  Known known = Read();
  // Pairing again replaces the key, but doesn't list the device twice.
  if (std::ranges::count(known.paired, other)) return;
  known.paired.push_back(other);
  Write(known);
}

std::map<std::string, int> HubKeys::Numbers() const { return Read().numbers; }

void HubKeys::KeepNumber(const std::string& other, int number) const {
  Known known = Read();
  known.numbers[other] = number;
  Write(known);
}
