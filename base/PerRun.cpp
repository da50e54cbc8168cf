/*
 * Chains states from their first use, so that EndRun can find them.
 */
#include "base/PerRun.h"

#include <cstdlib>

namespace {
constinit PerRunState* youngest = nullptr;
}

void PerRunState::Touched() {
  [[maybe_unused]] static const int atEnd = std::atexit(&EndRun);
  before_ = std::exchange(youngest, this);
}

void PerRunState::EndRun() {
  while (youngest) {
    // Unlinked before the drop, which may touch further states; the loop drops those, too.
    PerRunState* state = std::exchange(youngest, youngest->before_);
    state->drop_(*state);
  }
}
