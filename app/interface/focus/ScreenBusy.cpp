/*
 * Looks about five times a second whether the screen is free, and ends once that has lasted for
 * FreeFor or, busy or not, after LongestWait.
 */
#include "app/interface/focus/ScreenBusy.h"

#include "app/interface/focus/QueltMoveLock.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Waits.h"

bool ScreenBusy::Now() { return QueltMoveLock::Held() || (*With)(); }

Task<> ScreenBusy::UntilFree(Cancel cancel) {
  const double begun = Clock::RealTime();
  double busy = begun;  // when it was so last; at first, nobody knows
  bool free = false;
  while (Clock::RealTime() - begun < LongestWait) {
    if (Now()) {
      free = false;
    } else if (!free) {
      free = true;
      // Counted from the first free look: the fourth, after about 0.6 seconds, ends it.
      busy = Clock::RealTime();
    } else if (Clock::RealTime() - busy >= FreeFor) {
      co_return;
    }
    co_await RealSeconds(0.2f, cancel);
  }
}
