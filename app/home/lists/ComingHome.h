#pragma once
#include "base/Event.h"
#include "base/PerRun.h"

// Where at home people chose the scene that they are in. Whoever comes back from it finds the same list, and in it the
// scene chosen: who left by mistake is back with one press.
//
//   *ComingHome::to = Action<>([space] { TPSLoader::Instance->OpenTp(space); });
struct ComingHome {
  static inline PerRun<Action<>> to;  // done once, when the home screen has been built anew
  static inline PerRun<int> left{0};  // the scene that they come from, until the list shows it; 0: none
};
