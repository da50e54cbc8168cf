#pragma once
#include <cstdint>
#include <string>
#include <utility>

// Numbers by chance. One that is made with a seed gives the same sequence on every device.
class Random {
 public:
  explicit Random(uint64_t seed);
  static Random& Shared();  // seeded by the system; one for each thread
  uint32_t Next();
  float Unit() { return static_cast<float>(Next() >> 8) * 0x1p-24f; }  // from 0 up to, but never, 1
  float Between(float from, float to) { return from + (to - from) * Unit(); }
  int Below(int count) {  // 0 to count - 1
    return count > 0 ? static_cast<int>(static_cast<uint64_t>(Next()) * static_cast<uint32_t>(count) >> 32) : 0;
  }
  int Whole(int from, int below) { return static_cast<int>(from + int64_t{Below(below - from)}); }
  template <class List>
  void Shuffle(List& list) {
    for (size_t left = list.size(); left > 1; --left) {
      using std::swap;
      size_t chosen = static_cast<size_t>(Below(static_cast<int>(left)));
      if (chosen != left - 1) swap(list[left - 1], list[chosen]);
    }
  }

 private:
  uint64_t state_;
};

// Random bytes that nobody can guess, for keys and passwords.
namespace Secure {
std::string Bytes(size_t count);
std::string Id();     // 36 characters: 8-4-4-4-12 hexadecimal digits
std::string HexId();  // the 32 digits alone
}  // namespace Secure
