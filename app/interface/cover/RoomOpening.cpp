/*
 * Keeps one list of pointers to the waits that hold the present room closed. A wait enters itself
 * in its Begin and leaves in End, which its destructor calls too, so no pointer outlives its wait.
 * Ready and Missing read that list.
 */
#include "app/interface/cover/RoomOpening.h"

#include <algorithm>
#include <vector>

#include "base/PerRun.h"
#include "engine/scene/Clock.h"

namespace {

struct Opening {
  // Starts at 1 because 0 in a Wait means that it waits for nothing.
  int number = 1;
  std::vector<const RoomOpening::Wait*> waits;
  double restHere = -1;  // since when all is there but what has a patience
};
PerRun<Opening> now;

}  // namespace

void RoomOpening::Begin() { *now = {.number = now->number + 1}; }

void RoomOpening::Wait::Begin(std::string_view what, double patience) {
  End();
  what_ = what;
  patience_ = patience;
  opening_ = now->number;
  now->waits.push_back(this);
}

void RoomOpening::Wait::End() {
  // Once another room has begun, the list is empty of older waits and erase finds nothing.
  if (std::exchange(opening_, 0)) std::erase(now->waits, this);
}

bool RoomOpening::Ready() {
  if (std::ranges::any_of(now->waits, [](const Wait* wait) { return wait->patience_ <= 0; })) return false;
  // Patience counts from the first call that finds no wait without one: noted at 100, a patience
  // of 5 ends after 105.
  if (now->restHere < 0) now->restHere = Clock::RealTime();
  const double waited = Clock::RealTime() - now->restHere;
  return std::ranges::all_of(now->waits, [&](const Wait* wait) { return waited > wait->patience_; });
}

std::string RoomOpening::Missing() {
  std::vector<std::pair<std::string_view, int>> counts;
  for (const Wait* wait : now->waits) {
    auto known = std::ranges::find(counts, wait->what_, &std::pair<std::string_view, int>::first);
    // Three waits for "picture(s)" become "3 picture(s)"; other names are listed once per wait.
    if (known == counts.end() || !wait->what_.ends_with("(s)"))
      counts.emplace_back(wait->what_, 1);
    else
      ++known->second;
  }
  std::string missing;
  for (const auto& [what, count] : counts) {
    if (!missing.empty()) missing += ", ";
    if (what.ends_with("(s)")) missing += std::to_string(count) + " ";
    missing += what;
  }
  return missing;
}
