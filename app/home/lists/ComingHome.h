#pragma once
#include "base/Event.h"
#include "base/PerRun.h"

// Where at home people chose the scene that they are in. Whoever comes back from it finds the same list.
//
//   *ComingHome::to = Action<>([space] { TPSLoader::Instance->OpenTp(space); });
struct ComingHome {
  static inline PerRun<Action<>> to;  // done once, when the home screen has been built anew
};
