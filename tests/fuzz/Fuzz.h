#pragma once
#include <string_view>
#include <vector>

// A reader of files and messages from outside, with a few inputs to start from:
// `READER(Json, "{}", "[1,2]") { ReadJson(input); }`. It may refuse what it gets, but must always return.
class Reader {
 public:
  using Read = void (*)(std::string_view input);
  Reader(const char* name, Read read, std::vector<std::string_view> starts);

  const char* name;
  Read read;
  std::vector<std::string_view> starts;
  Reader* next;
};

#define READER(name, ...)                                            \
  static void Feed##name(std::string_view input);                    \
  static const Reader reader##name(#name, Feed##name, {__VA_ARGS__}); \
  static void Feed##name(std::string_view input)
