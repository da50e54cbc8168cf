#pragma once
#include <cstdint>
#include <cstdlib>
#include <span>
#include <string>
#include <string_view>
#include <vector>

// A reader of files and messages from outside, with a few inputs to start from:
// `READER(Json, "{}", "[1,2]") { ReadJson(input); }`. It may refuse what it gets, but must always return.
struct Reader {
  const char* name;
  void (*read)(std::string_view input);
  std::vector<std::string> (*starts)();
  Reader* next;

  Reader(const char* name, void (*read)(std::string_view), std::vector<std::string> (*starts)());
};

#define READER(name, ...)                                                    \
  static void Feed##name(std::string_view input);                            \
  static std::vector<std::string> StartsOf##name() { return {__VA_ARGS__}; } \
  static const Reader reader##name(#name, Feed##name, StartsOf##name);       \
  static void Feed##name(std::string_view input)

// What must hold whatever came in.
inline void Check(bool right) {
  if (!right) std::abort();
}
inline std::span<const uint8_t> AsBytes(std::string_view text) {
  return {reinterpret_cast<const uint8_t*>(text.data()), text.size()};
}
template <class Bytes>
std::string Plain(const Bytes& bytes) {
  return {bytes.begin(), bytes.end()};
}
