#pragma once
#include <string>
#include <vector>

namespace Quelt::Creator {

class QueltItem;

// When tasks are done by what there is in every space: places, characters, items, hunts, dialogues and other tasks.
// Features that come later register their own.
struct BuiltInConditions {
  // Problems: the character has nothing to say, and nothing starts the dialogue that the task asks for.
  static constexpr const char *NoTalk = "check.task.noTalk", *NoDialogue = "check.task.noDialogue";
  static void Register();
  static bool CanBegin(const std::string& dialogue);  // somebody here does, or a script
  // The items of this kind, or with this tag, if whoever takes one leaves none for others.
  static std::vector<QueltItem*> OnlyForOne(std::string_view item);
  static void Listen();  // remembers what tasks may ask for later
};

}  // namespace Quelt::Creator
