#pragma once
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "base/Action.h"
#include "base/PerRun.h"

// Why the open page can't be changed now, and what a person can do about it.
struct PageHold {
  std::string text, icon = "lock", actionKey;
  Action<> press;
  bool veils = true;  // the page is dimmed
};

// Features say so while it holds:
//   PageHolds::Add([]() -> std::optional<PageHold> { if (...) return PageHold{.text = ...}; return std::nullopt; });
class PageHolds {
 public:
  using Asked = std::function<std::optional<PageHold>()>;
  static void Add(Asked asked) { all->push_back(std::move(asked)); }
  static std::optional<PageHold> Now() {
    for (const Asked& asked : *all) {
      if (auto hold = asked()) return hold;
    }
    return std::nullopt;
  }

 private:
  static inline PerRun<std::vector<Asked>> all;
};
