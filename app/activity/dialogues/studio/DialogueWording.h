#pragma once
#include "app/activity/lines/DialogueDef.h"

namespace Quelt::Creator {

// What authors choose from when they write a dialogue, and how the studio puts its pieces into words.
class DialogueWording {
 public:
  using Words = std::vector<std::string_view>;
  static const Words Moods, Tones, ConditionKinds, Operators, ActionKinds;
  static bool ConditionReady(std::string_view kind);  // can be chosen yet
  static bool ActionReady(std::string_view kind);
  static std::string OperatorKey(std::string_view op);  // "dialogues.op.lt"

  // In the language in which one writes, else another one in brackets.
  static std::string In(const std::string& language, const LocText& text);
  static std::string NameOfChoice(const std::string& language, const DialogueNode& choice);
  static std::string Describe(const DialogueDef& dialogue, const std::optional<DialogueCondition>& condition);
  static std::string Describe(const DialogueDef& dialogue, const DialogueAction& action);
  static std::string Describe(const DialogueDef& dialogue, const std::vector<DialogueAction>& actions);
  static std::string Summary(const std::string& language, const DialogueDef& dialogue, const DialogueNode& node);
  static std::string Slug(std::string_view words);  // a name that scripts can use
};

}  // namespace Quelt::Creator
