#pragma once
#include <string>
#include <vector>

namespace Quelt::Creator {

class QueltItem;
struct ItemUnit;
struct TaskCondition;

// When tasks are done by what there is in every space: places, characters, items, hunts, dialogues and other tasks.
// Features that come later register their own.
struct BuiltInConditions {
  // Problems: the character has nothing to say, and nothing starts the dialogue that the task asks for.
  static constexpr const char *NoTalk = "check.task.noTalk", *NoDialogue = "check.task.noDialogue";
  static constexpr const char* TooFew = "check.task.noItem";  // there aren't enough of the items that it takes
  static void Register();
  static bool CanBegin(const std::string& dialogue);  // somebody here does, or a script
  static bool ScriptBegins(const std::string& dialogue);
  // The item that the task names, or that the lock it is about asks for.
  static std::string ItemFor(const TaskCondition& condition);
  // One needs such a thing for it, whether the task names it or the place or the lock that it is about.
  static bool AsksFor(const TaskCondition& condition, const ItemUnit& unit);
  static std::vector<QueltItem*> OnlyForOne(const TaskCondition& condition);  // of these, if one person can take all
  static void Listen();                                                       // remembers what tasks may ask for later
};

}  // namespace Quelt::Creator
