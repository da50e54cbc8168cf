#pragma once
#include "base/Task.h"
#include "base/data/Json.h"
#include "rooms/web/Web.h"

// A file whose address comes from somebody whom we don't trust with the network here: only from public places, over
// https, also after a redirect. `own` is the address of our own service, whose files are good as well.
//
//   Reading<std::string> file = co_await PublicFile::Get(web, {.url = link, .most = 30 << 20});
struct PublicFile {
  std::string url, own;
  size_t most = 0;    // bytes; counted as they come
  int seconds = 120;  // for all of it
  static constexpr const char* TooLarge = "it is too large";

  static Task<Reading<std::string>> Get(Web& web, PublicFile file);
  static bool IsPublic(const std::string& ip);  // neither this machine, nor its network, nor a special range
};
