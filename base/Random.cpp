/*
 * Makes a repeatable sequence from a 64-bit state, and takes bytes and ids straight from the
 * system's randomness, which also seeds the generator that each thread shares.
 */
#include "base/Random.h"

#include <unistd.h>

#include "base/Log.h"
#include "base/Text.h"

Random::Random(uint64_t seed) : state_(seed) {}

Random& Random::Shared() {
  thread_local Random shared = [] {
    uint64_t seed;
    std::memcpy(&seed, Secure::Bytes(sizeof seed).data(), sizeof seed);
    return Random(seed);
  }();
  return shared;
}

// SplitMix64: every seed, 0 and its neighbours included, begins a sequence of its own.
uint32_t Random::Next() {
  uint64_t mixed = state_ += 0x9E3779B97F4A7C15u;
  mixed = (mixed ^ mixed >> 30) * 0xBF58476D1CE4E5B9u;
  mixed = (mixed ^ mixed >> 27) * 0x94D049BB133111EBu;
  return static_cast<uint32_t>((mixed ^ mixed >> 31) >> 32);
}

namespace Secure {

std::string Bytes(size_t count) {
  std::string bytes(count, '\0');
  // getentropy gives at most 256 bytes a call: 600 are filled as 256, 256 and 88.
  for (size_t done = 0; done < count; done += 256) {
    Expect(getentropy(bytes.data() + done, std::min<size_t>(count - done, 256)) == 0,
           "The system gives no random bytes");
  }
  return bytes;
}

std::string HexId() {
  std::string bytes = Bytes(16);
  // These marks make it a version 4 UUID: digit 13 is 4, digit 17 is 8, 9, a or b.
  bytes[6] = static_cast<char>((bytes[6] & 0x0F) | 0x40);
  bytes[8] = static_cast<char>((bytes[8] & 0x3F) | 0x80);
  return Text::Hex(bytes);
}

std::string Id() {
  std::string id = HexId();
  // Each place counts the hyphens already put in, so the places must rise.
  for (size_t place : {8, 13, 18, 23}) id.insert(place, 1, '-');
  return id;
}

}  // namespace Secure
