#pragma once
#include "app/activity/controls/RoundDial.h"
#include "app/interface/panels/CreatorUI.h"

namespace Quelt::Creator {

class QueltControl;

// The small window in which one types a code, turns a dial or picks a state. It serves one control at a time.
class ControlPanels final : public Component {
 public:
  static bool Showing();
  static void Keypad(QueltControl& control);
  static void Dial(QueltControl& control);
  static void Pick(QueltControl& control);

  void OnCreate() override;
  void OnFrame() override;

 private:
  static constexpr double SendEvery = 0.1, StaysOpen = 0.8, AnswerPatience = 2;  // seconds
  static ControlPanels& Ensure();
  CreatorModal& Open(QueltControl& control, float width);
  void Close();
  void Send();

  // ---- a code
  void BuildPad(Node& body);
  void BuildLetters(CreatorModal& modal);
  void Press(const std::string& key);
  void ShowCode();
  void Say(const std::string& words, ColorRole colour);
  void Answer(QueltControl& control, bool right, float wait);

  // ---- a dial
  void BuildDial(CreatorModal& modal);
  void Turn(float value, bool redraw);
  void ShowDial();
  void Follow(QueltControl& control);  // somebody else turns it, or chooses a state
  void MarkState();

  Own<CreatorModal> modal_;
  Ref<QueltControl> control_;
  Ref<::Label> display_, message_, words_;
  Ref<RoundDial> dial_;
  Ref<Slider> slider_;
  Ref<TextField> letters_;
  std::string typed_;
  float value_ = 0;
  bool unsent_ = false, typesAgain_ = false;
  double nextSend_ = 0, closesAt_ = 0, asksUntil_ = 0;
};

}  // namespace Quelt::Creator
