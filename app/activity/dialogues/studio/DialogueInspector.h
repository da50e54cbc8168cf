#pragma once
#include "app/activity/dialogues/studio/DialogueFields.h"

namespace Quelt::Creator {

class DialogueStudio;

// What stands at the right of the studio. Beside the map: the selected step, or what is still to do. Beside the script:
// that, who speaks, and the keys with which one writes.
class DialogueInspector final : public Object {
 public:
  static constexpr size_t LongestOutcome = 40;
  explicit DialogueInspector(DialogueStudio& studio);
  void Build();
  void Fill();
  void ShowChecks();
  void Write();  // the words of a line, or of the first reply, if there are none yet

 private:
  void Follow();  // built anew only where other fields are needed
  std::string Shape() const;
  void Overview(Node& page);
  void Speakers(Node& page);
  void Keys(Node& page);
  std::string HintOf(const DialogueSpeaker& speaker) const;

  void Line(Node& page, const DialogueNode& node);
  void Choice(Node& page, const DialogueNode& node);
  void Reply(Node& page, const DialogueNode& node, const DialogueReply& reply);
  void Answer(Node& card, const DialoguePlace& reply);
  void Random(Node& page, const DialogueNode& node);
  void End(Node& page, const DialogueNode& node);

  // ---- in DialogueInspectorLogic.cpp
  using Change = std::function<void(DialogueCondition&)>;
  using ChangeAction = std::function<void(DialogueAction&)>;
  void Condition(Node& page, const DialogueNode& node);
  void OutcomeFields(Node& page, const DialogueCondition& condition);
  void ReplyFields(Node& page, const DialogueCondition& condition);
  void Actions(Node& page, const DialogueNode& node);
  void ActionCard(Node& page, const DialogueAction& action, size_t at);
  void ChangeCondition(const Change& change);
  void Become(DialogueCondition& condition, std::string_view kind) const;
  std::string FirstCharacter() const;
  void ChangeActionAt(size_t at, const ChangeAction& change);
  void VariableFields(Node& page, const std::string& name, const std::string& value,
                      const Action<const std::string&>& setName, const Action<const std::string&>& setValue);

  void ChangeNode(const std::function<void(DialogueNode&)>& change);
  Ref<DialogueStudio> studio_;
  Ref<Box> checks_;
  Ref<TextField> words_;
  std::string shape_, shown_, openReply_, newReply_;
};

}  // namespace Quelt::Creator
