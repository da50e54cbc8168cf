#pragma once
#include "engine/interface/canvas/EventSystem.h"
#include "engine/interface/canvas/Group.h"
#include "engine/interface/graphics/Graphic.h"

// Something to be used: it can be hovered, pressed, selected and switched off, and shows it by the tint of its
// target or by what a derived class makes of `OnState`.
class Control : public Component,
                public EnterHandler,
                public ExitHandler,
                public DownHandler,
                public UpHandler,
                public SelectHandler,
                public DeselectHandler,
                public GroupHandler {
 public:
  enum class State : uint8_t { Normal, Hovered, Pressed, Selected, Disabled };
  struct Tints {
    Color normal{1, 1, 1, 1}, hovered{0.96f, 0.96f, 0.96f, 1}, pressed{0.78f, 0.78f, 0.78f, 1},
        selected{0.96f, 0.96f, 0.96f, 1}, disabled{0.78f, 0.78f, 0.78f, 0.5f};
    float fade = 0.1f;  // seconds
  };

  Ref<Graphic> target;
  bool tinted = true;  // whether the target is tinted at all
  Tints tints;
  Ref<Group> fades;             // pale while it can't be used
  bool takesSelection = false;  // whether a press selects it
  bool forKeys = true;          // whether the keyboard stops at it

  Event<> restated;  // it can be used or no longer, is pointed at, pressed or chosen
  bool interactable() const { return interactable_; }
  void SetInteractable(bool interactable);
  bool Usable() const { return interactable_ && groupAllows_ && ActiveAndEnabled(); }
  State state() const { return state_; }
  bool hovered() const { return *hovered_; }
  bool held() const { return *held_; }
  void Refresh(bool atOnce = false);  // its state, and the look that goes with it

  static std::span<Control* const> All();  // all that are awake, in no order

  void OnEnable() override;
  void OnDisable() override;
  void OnParentChanged(Keep) override { OnGroupChanged(); }
  void OnGroupChanged() override;
  void OnPointerEnter(PointerEvent& event) override;
  void OnPointerExit(PointerEvent& event) override;
  void OnPointerDown(PointerEvent& event) override;
  void OnPointerUp(PointerEvent& event) override;
  void OnSelect() override;
  void OnDeselect() override;

 protected:
  // The state is new, or shown for the first time; `atOnce` asks for no motion.
  virtual void OnState(State state, bool atOnce);

 private:
  Routine Fade(Color to);
  bool interactable_ = true;
  Live<bool> groupAllows_{true}, hovered_, held_, selected_;
  Live<State> state_;
  Live<size_t> slot_;
  Live<Ref<RunningRoutine>> fading_;
};

// Calls its listeners when it is clicked, or when Enter is struck while it is selected.
class Button : public Control, public ClickHandler, public SubmitHandler {
 public:
  Event<> clicked;
  virtual void Press();   // as if clicked; nothing unless it is usable
  double restsUntil = 0;  // real time: it takes no press before, and looks the same
  bool opens = false;     // another press closes it again: a double click is one press

  void OnPointerClick(PointerEvent& event) override;
  void OnSubmit() override { Press(); }
};

// On or off.
class Toggle : public Control, public ClickHandler, public SubmitHandler {
 public:
  Event<bool> changed;
  bool isOn() const { return isOn_; }
  void SetOn(bool on);
  void SetQuietly(bool on);  // without raising the event
  Graphic* mark() const { return mark_.Get(); }
  void SetMark(Graphic* mark);  // only seen while it is on

  void OnEnable() override;
  void OnPointerClick(PointerEvent& event) override;
  void OnSubmit() override;

 private:
  void ShowMark();
  Ref<Graphic> mark_;
  bool isOn_ = false;
};
