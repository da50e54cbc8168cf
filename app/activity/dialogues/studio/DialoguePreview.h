#pragma once
#include "app/activity/dialogues/QueltDialogues.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/making/editing/together/EditorAway.h"
#include "engine/interface/canvas/Quiet.h"

namespace Quelt::Creator {

class DialogueStudio;

// Lets an author have the dialogue at once, alone, with characters that stand in the room. Then the studio comes back.
class DialoguePreview final : public Object {
 public:
  static Own<Object> Ask(DialogueStudio& studio, const std::string& from);  // begins with that step
  static void Start(const DialogueDef& dialogue);                           // for others: asks how

  DialoguePreview(DialogueStudio& studio, std::shared_ptr<const DialogueDef> dialogue);

 private:
  bool FindCast();
  void ChooseCast();
  void Play();
  Task<> Return();
  Ref<DialogueStudio> studio_;
  std::shared_ptr<const DialogueDef> dialogue_;
  DialogueCast cast_;
  Own<CreatorModal> modal_;
  Own<DialogueRun> run_;
  bool inRoom_ = false;  // as it began
  // As long as it plays, nothing of the editor is on the screen.
  std::optional<Quiet> noPanels_;
  std::optional<EditorAway> noMarks_;
};

}  // namespace Quelt::Creator
