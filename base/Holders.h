#pragma once
#include <algorithm>
#include <vector>

#include "base/Object.h"

// Counts the objects that hold something open, still or hidden. It is held as long as one of them lives and has not let
// go.
class Holders {
 public:
  void Add(const Object* holder) {
    if (holder && !Has(holder)) all_.emplace_back(holder);
  }
  bool Has(const Object* holder) const { return std::ranges::find(all_, holder) != all_.end(); }
  void Remove(const Object* holder) {
    std::erase_if(all_, [&](const auto& one) { return one == holder; });
  }
  void Clear() { all_.clear(); }
  bool Any() {
    std::erase_if(all_, [](const auto& one) { return !one; });
    return !all_.empty();
  }

 private:
  std::vector<Ref<const Object>> all_;
};
