#pragma once
#include <unordered_map>

#include "rooms/wire/Protocol.h"

// Tells who owns an object, by the same rule on both sides: the player to whom it was given, else its creator, else the
// heir of one whose place lapsed. 0: nobody, so that the master decides.
struct Owners {
  std::unordered_map<int32_t, int32_t> given, heirs;

  int32_t Of(int32_t view) const {
    auto own = given.find(view);
    int32_t owner = own == given.end() ? Protocol::Creator(view) : own->second;
    // An heir still had his place when he inherited, so this ends; the bound is for damaged data.
    for (size_t steps = 0; steps <= heirs.size(); ++steps) {
      auto heir = heirs.find(owner);
      if (heir == heirs.end()) return owner;
      owner = heir->second;
    }
    return 0;
  }
};
