#pragma once
#include <map>

#include "engine/interface/canvas/EventSystem.h"
#include "engine/interface/canvas/PointerRest.h"

// The mouse, the fingers and the keyboard.
class PointerModule : public InputModule {
 public:
  static constexpr float HandSlip = 1.2f;  // degrees by which a hand in the air moves by itself while it presses
  static constexpr double Unseen = 0.5;    // seconds; nobody has understood yet what has appeared since

  void Process(EventSystem& system) override;
  void OnDisable() override;

  // The event of a pointer: a finger's number, or -1 for the left mouse button; none while there is no such one.
  PointerEvent* Pointer(int id) const;
  // Whether a pointer that is pressed has begun there: what lies there must stay until it is let go.
  static bool Holds(const Node& under);
  // Nothing comes of the presses that have begun there.
  static void LetGo(const Node& under);

 protected:
  // For modules with pointers of their own: `hit` is what is under it now.
  void Move(PointerEvent& event, Vector2 position, Hit hit);
  void Press(EventSystem& system, PointerEvent& event);
  void Release(PointerEvent& event);
  void Cancel(PointerEvent& event);  // nothing comes of the press
  void Scroll(PointerEvent& event, Vector2 notches);
  void Keys(EventSystem& system);
  PointerEvent& Need(int id, PointerEvent::Kind kind, PointerEvent::Button button = PointerEvent::Left);
  void Forget(int id) { pointers_->erase(id); }
  void Lose(int id);  // it is gone: nothing comes of its press

 private:
  struct Clicked {
    int pointer = 0;  // all fingers are one
    PressedThing thing;
    Vector2 at;
    double time = -1;
    int clicks = 0;
  };
  std::vector<int> HeldBelow(const Node& under) const;
  const Clicked* LastClick(const PointerEvent& event) const;  // if this press is close to it
  bool IsUnseen(const PointerEvent& event) const;             // it has just come up where this pointer rested
  bool Stops(PointerEvent& event);
  bool CancelDrags();
  float Slid(const PointerEvent& event) const;
  bool IsClick(const PointerEvent& event) const;
  void FindAgain(PointerEvent& event);
  void Enter(PointerEvent& event);
  void Drag(PointerEvent& event);
  void UseMouse(EventSystem& system);
  void UseFingers(EventSystem& system);
  Live<std::map<int, Own<PointerEvent>>> pointers_;
  Live<std::vector<Clicked>> clicked_;  // lately; the last one first
  Live<PointerRest> rest_;              // of the mouse
  Live<std::optional<PointerRest>> tapped_;
  struct Held {
    Ref<Node> node;                      // where the press began
    std::optional<PressedThing> clicks;  // what gets the click, if anything
    Ref<Node> canvas;
    Vector3 place;  // on that canvas, which a hand may move meanwhile
  };
  Live<std::map<int, Held>> held_;  // by the pointers that are pressed
};
