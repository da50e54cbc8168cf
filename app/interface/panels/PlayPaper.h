#pragma once
#include "app/interface/panels/CreatorModal.h"

namespace Quelt::Creator {

// What an activity says to learners, asks or gives them is paper: dark words on a light ground, as in the house. The
// program's own bars, settings and news are slate, as the tools of trainers. A `ScreenCard` is paper by itself.
struct PlayPaper {
  static void Under(CreatorModal& modal);  // and under all lists and cards that come up over it
  static void Under(Node& plate);          // with all that lies on it
};

}  // namespace Quelt::Creator
