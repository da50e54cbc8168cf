#pragma once
#include "app/activity/dialogues/studio/DialoguePlace.h"
#include "app/interface/panels/CreatorUI.h"

namespace Quelt::Creator {

class DialogueStudio;

// All of one line: its words and its voice in each language, how it is said, and how the dialogue goes on after it.
class DialogueLineDialog final : public Object {
 public:
  DialogueLineDialog(DialogueStudio& studio, std::string step, int variant);

 private:
  void Build();
  void Fill();
  void Bottom(Node& page, const DialogueLine& line);
  void Change(const std::function<void(DialogueLine&)>& change);
  void MakeRandom();
  std::string GazeOf(const std::string& looksAt) const;

  Ref<DialogueStudio> studio_;
  DialoguePlace place_;
  std::string language_, speaker_;
  Own<CreatorModal> modal_;
};

}  // namespace Quelt::Creator
