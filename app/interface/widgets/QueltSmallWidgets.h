#pragma once
#include <optional>

#include "base/AnyOf.h"
#include "base/PerRun.h"
#include "engine/interface/canvas/Events.h"
#include "engine/interface/canvas/Group.h"
#include "engine/interface/controls/DropDown.h"

namespace Quelt::UI {

// Lets its panel rise into place when it is shown.
class QueltAppear final : public Component {
 public:
  float distance = 26, delay = 0;
  bool replayOnEnable = true;
  void Play();
  void OnEnable() override;

 private:
  Live<bool> played_;
};

// A click on the backdrop, beside the dialog before it, dismisses the dialog.
class QueltBackdropDismiss final : public Component, public ClickHandler {
 public:
  Event<> dismissed;
  Ref<Box> dialog;
  void OnPointerClick(PointerEvent& event) override;
};

// Spreads heavy building over the frames while a room loads: one turn a frame.
class QueltBuildTurns {
 public:
  static inline PerRun<AnyOf<>> roomLoading;
  static bool Take();
};

// Covers a panel that waits for an answer, and gives it back when none comes.
class QueltBusyOverlay final : public Component {
 public:
  std::string messageKey = "common.working";
  float giveUpAfter = 25, patience = 0.25f;
  std::vector<Ref<Node>> asking;  // while one of them is shown, the user is being asked something
  void OnLateFrame() override;
  void OnDisable() override;

 private:
  void Show(bool shown);
  void Build();
  Ref<Node> veil_;
  double waitingSince_ = -1;
  bool showing_ = false;
};

class QueltClipboard {
 public:
  static bool Copy(std::string_view text);
  static std::optional<bool> Reported();  // whether a copy of the last few frames succeeded
  static constexpr bool CanVerify() { return true; }
};

// Says after a click on a copy button whether the text really is on the clipboard.
class QueltCopyFeedback final : public Component {
 public:
  std::string successKey = "common.linkCopied", failureKey = "common.linkCopyFailed";
  void OnEnable() override;
  void OnDisable() override;

 private:
  void Hear();
  Routine Say();
  Ref<Button> button_;
};

// Gives a label something to say where it would be empty.
class QueltFallbackText final : public Component {
 public:
  std::string key;
  Ref<Label> label;  // its own, if none is set
  void OnEnable() override;
  void OnLateFrame() override;
  void OnDisable() override;

 private:
  void Forget();  // what it said in another language
};

// Shows how many items a list has.
class QueltCountLabel final : public Component {
 public:
  Ref<Node> content;
  std::string oneKey = "common.count.one", manyKey = "common.count.many";
  void OnEnable() override;
  void OnLateFrame() override;
  void OnDisable() override;

 private:
  void CountAgain() { shown_ = lastChildren_ = -1; }
  int shown_ = -1, lastChildren_ = -1;
  double nextCount_ = 0;
};

// Shows a message in the place of a list that stays empty.
class QueltEmptyState final : public Component {
 public:
  Ref<Node> content, message;
  float grace = 1.2f;  // seconds for the first items to come
  void OnEnable() override;
  void OnLateFrame() override;

 private:
  float waited_ = 0;
  bool everFilled_ = false;
};

// Is shown exactly while a list has nothing in it, and goes on watching while it is hidden.
class QueltEmptyWhenIdle final : public Component {
 public:
  Ref<Node> list;
  void OnCreate() override;
  void OnDestroy() override;

 private:
  void Look();
  std::optional<bool> was_;
};

// The band of a progress bar whose amount nobody knows: crosses its track again and again.
class QueltIndeterminateBar final : public Component {
 public:
  Ref<Box> band;
  float width = 0.34f, period = 1.4f;  // a share of the track, and seconds
  void OnEnable() override;
  void OnLateFrame() override;
};

// Sizes the list of a drop-down for its options, and opens it above every canvas that holds it.
class QueltDropdownFit final : public Component {
 public:
  float row = 40, padding = 10, atMost = 340;
  void OnEnable() override;
  void OnLateFrame() override;

 private:
  void Lift(Node& list);
  Ref<DropDown> dropdown_;
  Ref<Node> open_;  // the list
  int counted_ = -1;
};

}  // namespace Quelt::UI
