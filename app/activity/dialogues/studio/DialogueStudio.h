#pragma once
#include "app/activity/dialogues/studio/DialoguePlace.h"
#include "app/activity/lines/DialogueLibrary.h"
#include "app/making/documents/OpenDocument.h"
#include "app/making/editing/together/PartWatch.h"

namespace Quelt::Creator {

class DialogueInspector;
class DialogueMap;
class DialogueScript;
class VoiceHost;

// The window in which a dialogue is written: as a map of its steps, or as a script. What one changes is kept by itself,
// and every change can be taken back. The map, the script and the details follow its events.
//
//   studio.Do([&](DialogueDef& dialogue) { DialogueSteps(dialogue).Remove("n3"); });
//   studio.Type("n3", [&](DialogueDef& dialogue) { dialogue.Node("n3")->text.Set("en", typed); });
class DialogueStudio final : public Object {
 public:
  static constexpr const char *Map = "map", *Script = "script";

  static Own<DialogueStudio> Open(DialogueDef dialogue);
  ~DialogueStudio() override;
  Event<> Closed;

  OpenDocument<DialogueDef>& document() const { return *document_; }
  const DialogueDef& dialogue() const { return document_->now(); }
  const std::string& language() const { return language_; }
  const std::string& selected() const { return document_->selected; }  // the step that the details show
  const std::string& view() const { return window_->tab(); }
  Studio& window() const { return *window_; }
  VoiceHost& voices() const { return *voices_; }
  DialogueScript& script() const { return *script_; }

  // ---- changing it
  using Change = std::function<void(DialogueDef&)>;
  void Do(const Change& change);
  void Type(const std::string& place, const Change& change);  // words; what is typed in one place is one change
  void Undo() { document_->Undo(); }
  void Redo() { document_->Redo(); }
  bool CanUndo() const { return document_->CanUndo(); }
  bool CanRedo() const { return document_->CanRedo(); }
  Event<> Rewritten;                // anything may have changed
  Event<const std::string&> Typed;  // words of this step
  Event<> Looked;                   // another step is selected, or another language

  // ---- looking at it
  void Select(const std::string& step);
  void Write(const std::string& added);  // chooses a new step, whose words come next
  void SetLanguage(const std::string& code);
  void ShowInMap(const std::string& step);
  void OpenSettings();
  void OpenLine(const std::string& step, int variant = -1);
  void Preview();
  PartWatch::Part Watched(const DialoguePlace& place);  // for windows that show what stands there

  // Done once what was written is kept, or can't be. False: it isn't.
  Task<bool> Save() { return document_->Save(); }
  void Hide(bool hidden);  // while its author tries it out
  void Close();

 private:
  void BuildWindow(DialogueDef opened);
  void ShowTab(bool map);
  void OnReplaced();
  void ShowName();
  Task<> CheckSoon();
  void Check();
  void ShowLanguages();
  std::vector<QueltContextMenu::Item> More();
  Task<> Start();
  void ChooseStart();

  std::string language_;
  Own<Studio> window_;
  Own<OpenDocument<DialogueDef>> document_;
  Own<DialogueMap> map_;
  Own<DialogueScript> script_;
  Own<DialogueInspector> details_;
  Own<VoiceHost> voices_;
  Own<Object> dialog_;  // the one that lies over it
  int checks_ = 0;
};

}  // namespace Quelt::Creator
