#pragma once
#include <string>

namespace Quelt::Creator {

// When tasks are done by what there is in every space: places, characters, items, hunts, dialogues and other tasks.
// Features that come later register their own.
struct BuiltInConditions {
  static constexpr const char* NoTalk = "check.task.noTalk";  // a problem: the character has nothing to say
  static void Register();
  static bool CanBegin(const std::string& dialogue);  // somebody here does, or a script
  static void Listen();                               // remembers what tasks may ask for later
};

}  // namespace Quelt::Creator
