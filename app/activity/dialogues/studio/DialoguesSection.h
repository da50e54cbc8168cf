#pragma once
#include "app/activity/dialogues/studio/DialogueStudio.h"
#include "app/making/documents/LibraryBrowser.h"
#include "app/making/documents/QueltLibrary.h"

namespace Quelt::Creator {

// The dialogues in the library window. One that is opened gets a window of its own.
class DialoguesSection final : public ILibrarySection {
 public:
  static DialoguesSection& Current();
  void Open(DialogueDef dialogue);                          // in the studio
  DialogueStudio* studio() const { return studio_.Get(); }  // none while only the list is shown
  static Task<bool> Erase(std::string id);                  // says why it can't

  std::string_view Id() const override { return DialogueDef::Kind; }
  std::string_view TitleKey() const override { return "dialogues.library.title"; }
  std::string_view Icon() const override { return "forum"; }
  int Count() const override;
  void Build(Node& page) override;
  void Opened() override;
  void Leaving() override;
  static void Boot();

 private:
  void Renew();
  Box& Card(Node& place, const std::string& id) const;
  void AskName();
  Task<> Create(std::string name, std::string display);
  Task<> Duplicate(std::string id);

  Own<DialogueStudio> studio_;
  Own<LibraryBrowser> browser_;
  Own<CreatorModal> dialog_;
  std::string display_;
  std::string user_ = LibrarySort::Who();
};

}  // namespace Quelt::Creator
