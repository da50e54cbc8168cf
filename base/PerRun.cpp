#include "base/PerRun.h"

namespace {
constinit PerRunState* youngest = nullptr;
}

void PerRunState::Touched() { before_ = std::exchange(youngest, this); }

void PerRunState::EndRun() {
  while (youngest) {
    PerRunState* state = std::exchange(youngest, youngest->before_);
    state->Drop();
  }
}
