#pragma once

namespace Quelt::Creator {

// When tasks are done by what there is in every space: places, characters, items, hunts, dialogues and other tasks.
// Features that come later register their own.
struct BuiltInConditions {
  static void Register();
  static void Listen();  // remembers what tasks may ask for later
};

}  // namespace Quelt::Creator
