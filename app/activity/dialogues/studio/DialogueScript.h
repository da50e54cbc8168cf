#pragma once
#include "app/activity/dialogues/studio/DialogueScriptRow.h"
#include "app/activity/dialogues/studio/DialogueSteps.h"
#include "engine/interface/controls/ScrollView.h"

namespace Quelt::Creator {

class DialogueStudio;

// A dialogue as a script that one writes without the mouse. Rows are built as they come into view; a change touches
// only those that it changes.
class DialogueScript final : public Object {
 public:
  static constexpr float Width = 1010, Gap = 5;  // as wide at most
  explicit DialogueScript(DialogueStudio& studio);
  void Show(bool on);
  DialogueStudio& studio() const { return *studio_; }

  // ---- what the keys do
  void Enter(const std::string& key);  // the next line
  void Tab(const std::string& key);    // a choice, or another answer
  void RemoveEmpty(const std::string& key);
  void Go(const std::string& key, int direction);  // to the text above or below
  void OfferSpeakers(const std::string& key);
  void OfferSteps(const std::string& key);  // in place of an empty line, else behind it
  void Record();                            // the line in which one writes
  std::string FocusedStep() const;          // none while one writes nowhere
  void Add();

  // ---- what the rows offer
  void OpenMenu(const ScriptRow& row, Box& at);
  void OfferSteps(Box& at, const DialogueSteps::Exit& after, const std::string& replaced = {});
  void Insert(const std::string& type, const DialogueSteps::Exit& after, const std::string& replaced = {});
  void Focus(const std::string& key);      // the text of a row, or the first one of a step
  void Later(std::function<void()> what);  // once the keys of this frame are read
  void Work();                             // each frame

 private:
  struct Place {
    ScriptRow row;
    std::string key;
    float top = 0, height = 0;
    Ref<DialogueScriptRow> shown;
  };
  void Follow();
  void Arrange(size_t from = 0);
  void Build(Place& place);
  void BuildFirst();
  void Measure(Place& place);
  void FitWidth();
  Place* Find(const std::string& key);
  std::string FocusedKey() const;
  std::vector<std::string> SpeakersAbove(const std::string& key) const;
  void RemoveStep(const std::string& step);
  Task<> AskToRemove(std::string step);
  void AddReply(const std::string& choice);
  void AddVariant(const DialoguePlace& after);

  Ref<DialogueStudio> studio_;
  Ref<ScrollView> view_;
  Ref<Box> ground_, content_, first_;
  float width_ = Width;
  std::vector<Place> places_;
  std::unordered_map<std::string, size_t> index_;
  std::function<void()> later_;
  std::string refocus_;  // where one goes on writing when the row is gone in which one did
};

}  // namespace Quelt::Creator
