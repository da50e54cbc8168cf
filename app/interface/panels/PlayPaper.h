#pragma once
#include "app/interface/panels/CreatorModal.h"

namespace Quelt::Creator {

// What learners get while they play belongs to the house, not to the tools of trainers: dark words on a light ground.
struct PlayPaper {
  static void Under(CreatorModal& modal);  // and under all lists and cards that come up over it
  static void Under(Node& plate);          // with all that lies on it
};

}  // namespace Quelt::Creator
