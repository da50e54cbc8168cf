#pragma once
#include <cstdint>
#include <map>
#include <string>

#include "base/PerRun.h"

namespace Quelt::UI {

// Says that things of the space are on their way: one notice for all of them, with how much has arrived.
class QueltFetchNotice {
 public:
  static void Begin(uint32_t id, const std::string& name);
  static void Report(uint32_t id, int64_t landed, int64_t worth);  // bytes; none expected: nobody knows how many
  static void End(uint32_t id);
  static void Clear();

 private:
  struct Fetch {
    std::string name;
    int64_t landed = 0, worth = 0;
  };
  static inline PerRun<std::map<uint32_t, Fetch>> live;
  static void Redraw();
};

}  // namespace Quelt::UI
