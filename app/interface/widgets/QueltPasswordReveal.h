#pragma once
#include <functional>

#include "engine/interface/controls/Slider.h"
#include "engine/interface/controls/TextField.h"
#include "engine/interface/graphics/Image.h"

namespace Quelt::UI {

// An eye in a password field: shows what was typed, or hides it again.
class QueltPasswordReveal final : public Component {
 public:
  static constexpr std::string_view ShowKey = "field.password.show", HideKey = "field.password.hide";
  static constexpr std::string_view ShowIcon = "visibility", HideIcon = "visibility_off";

  bool forKeys = true;  // whether the keyboard stops at it
  static bool IsPassword(const TextField* field);
  bool Shown() const { return shown_; }
  void Set(bool show);
  void Toggle() { Set(!shown_); }
  void Hover(bool on);
  bool TypedUntilNow() const;  // the press that is going on took the caret away
  void TypeOn();

  void OnCreate() override;
  void OnEnable() override;
  void OnDisable() override;

 private:
  void Build();
  void Paint();
  void HearEnd(const std::string&);
  Ref<TextField> field_;
  Ref<Node> eye_;
  Ref<Image> icon_;
  int64_t endedOn_ = -1;  // the frame in which typing ended
  bool shown_ = false, hovered_ = false;
};

// The eye itself. Whoever was typing goes on after a look. Drags that begin on it go nowhere.
class QueltPasswordRevealPress final : public Button, public DragReadyHandler, public DragHandler {
 public:
  Ref<QueltPasswordReveal> owner;
  void Press() override;
  void OnPointerDown(PointerEvent& event) override;
  void OnPointerClick(PointerEvent& event) override;
  void OnDragReady(PointerEvent& event) override { event.useThreshold = true; }
  void OnDrag(PointerEvent&) override {}

 protected:
  void OnState(State state, bool atOnce) override { owner->Hover(state != State::Normal && state != State::Disabled); }

 private:
  bool interrupts_ = false;
};

// Keeps a label free of what web pages write.
class QueltPlainText final : public Component {
 public:
  static std::string Clean(std::string_view text);
  void OnLateFrame() override;
};

// Lets the value of a slider be typed: its label becomes a field when it is clicked.
class QueltSliderTyping {
 public:
  using ToBar = std::function<float(float)>;  // from the number shown to the slider's value
  static void Attach(Slider* bar, Label* figure, ToBar toBar = {});
  static void Open(Slider& bar, Label& figure, const ToBar& toBar);
  static void Commit(Slider* bar, std::string_view typed, bool percent, const ToBar& toBar);
};

}  // namespace Quelt::UI
