/*
 * Keeps a list of functions for the run and asks them in turn until one says yes; an empty list
 * blocks nothing.
 */
#include "app/space/clicks/QueltWorldClicks.h"

#include <algorithm>
#include <vector>

#include "base/PerRun.h"

namespace {
PerRun<std::vector<bool (*)()>> covers;
}

bool QueltWorldClicks::Blocked() {
  return std::ranges::any_of(*covers, [](auto covered) { return covered(); });
}

void QueltWorldClicks::BlockedBy(bool (*covered)()) { covers->push_back(covered); }
