#pragma once
#include <functional>

// Waits until it holds, or for too long, while something else goes on as well, once a frame: somebody else in the room.
template <class Here, class F>
bool Meanwhile(Here& here, F goesOn, const std::function<bool()>& holds, double seconds) {
  return here.Until(
      [&] {
        goesOn();
        return holds();
      },
      seconds);
}
template <class Here, class F>
void Meanwhile(Here& here, F goesOn, double seconds) {
  Meanwhile(here, goesOn, [] { return false; }, seconds);
}
