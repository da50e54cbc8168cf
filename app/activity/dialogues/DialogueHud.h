#pragma once
#include "app/activity/dialogues/DialogueView.h"
#include "app/interface/notices/ScreenCard.h"
#include "base/Only.h"

class QueltFocusHighlight;

namespace Quelt::Creator {

// The window in which the person here has a dialogue: at the foot of the screen, in a headset before the eyes. It hears
// the keys, and makes a pause when the person walks away.
class DialogueHud final : public Component {
 public:
  static constexpr int OverEditing = 2560;  // the order of its canvas while its author tries a dialogue
  static void Boot();
  static bool IsOpen();     // somebody talks with the person here; not during a pause
  static bool HasUseKey();  // the key that uses things continues the conversation

  void OnCreate() override;
  void OnFrame() override;
  void OnLateFrame() override;

 private:
  static void Begin(DialogueRun& run);
  void Attach(DialogueRun& run);
  void Detach();
  void Drop();
  void OnLanguage();
  void OnChanged() { stale_ = true; }
  void OnEnded(const std::string&) { Detach(); }

  void Redraw();
  void Build();
  void BuildOnScreen();
  void BuildInHeadset();
  float WidthHere() const;  // 0: not known yet
  void FitWidth();
  Node& Panel(const char* name, Vector2 size, Align align);
  void ShowTools();
  void ShowHistory();
  void ShowPause();
  bool NeedsSubtitle();
  void FindSpeaker();
  void FrameSpeaker() const;
  void Next();
  void HearKeys();
  void WatchDistance();
  void PlacePanels();
  Task<> AskToLeave();

  static inline Only<DialogueHud> instance_;
  Ref<DialogueRun> run_;
  Own<DialogueView> view_;
  Ref<Node> tools_, frame_, lines_, replies_;  // frame: what holds it all on a flat screen
  Ref<Node> offer_;                            // the plate of the replies there
  Ref<UI::ScreenCard> card_, history_;
  Ref<Node> historyPanel_;
  DialogueRun::Shown historyLast_;  // the last that stands there
  float width_ = 0;                 // for which it was built
  Ref<QueltFocusHighlight> light_;
  Ref<QueltCharacter> framed_;  // who speaks, or spoke last
  bool stale_ = false, historyOpen_ = false, subtitle_ = false;
  bool wasSubtitle_ = false;  // a bubble of this talk couldn't be read: the view no longer leaves room for one
  bool offers_ = false;       // in a headset: the replies are in their place
  Vector3 ahead_, seenFrom_;
  double continueAt_ = -1, unreadableSince_ = -1, nextLook_ = 0;
};

}  // namespace Quelt::Creator
