#pragma once
#include "app/activity/lines/DialogueDef.h"
#include "app/interface/panels/CreatorUI.h"

namespace Quelt::Creator {

class DialogueStudio;

// How a dialogue is shown and played, who speaks in it, and in which languages.
class DialogueSettingsDialog final : public Object {
 public:
  static constexpr size_t LongestName = 30;
  explicit DialogueSettingsDialog(DialogueStudio& studio);

 private:
  void Build();
  void Fill();
  void Display(Node& card);
  void Speakers(Node& card);
  void Speaker(Node& card, const DialogueSpeaker& speaker);
  void AddSpeaker(const std::string& kind);
  bool CanRemove(const DialogueSpeaker& speaker) const;
  void Playing(Node& card);
  void Languages(Node& card);
  void Toggle(const std::string& language);
  void Change(const std::function<void(DialogueSettings&)>& change);

  Ref<DialogueStudio> studio_;
  Own<CreatorModal> modal_;
};

}  // namespace Quelt::Creator
