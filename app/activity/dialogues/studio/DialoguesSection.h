/*
 * Ties dialogues to the shared studio section, which is given their definition and their studio as
 * types. The overrides supply the library, the copying, the cards and the dialog for a new one.
 */
#pragma once
#include "app/activity/dialogues/studio/DialogueStudio.h"
#include "app/activity/lines/DialogueLibrary.h"
#include "app/making/documents/StudioSection.h"

namespace Quelt::Creator {

// The dialogues in the library window.
class DialoguesSection final : public StudioSection<DialoguesSection, DialogueDef, DialogueStudio> {
 public:
  DialoguesSection() : StudioSection("dialogues") {}
  std::string_view Icon() const override { return "forum"; }
  static void Boot();

 private:
  Store& store() const override { return DialogueLibrary::Library(); }
  Task<Made> Copy(DialogueDef dialogue) override { return DialogueLibrary::Duplicate(std::move(dialogue)); }
  Box& Card(Node& place, const DialogueDef& dialogue) const override;
  void Complete(LibraryBrowser::Setup& setup) override;
  void AskNew() override;

  // AskNew sets it anew for each dialog, and a pick there overwrites it.
  std::string display_;  // that a new one begins with
};

}  // namespace Quelt::Creator
