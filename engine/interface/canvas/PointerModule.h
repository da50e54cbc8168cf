#pragma once
#include <map>

#include "engine/interface/canvas/EventSystem.h"

// The mouse, the fingers and the keyboard.
class PointerModule : public InputModule {
 public:
  void Process(EventSystem& system) override;
  void OnDisable() override;

  // The event of a pointer: a finger's number, or -1 for the left mouse button; none while there is no such one.
  PointerEvent* Pointer(int id) const;

 protected:
  // For modules with pointers of their own: `hit` is what is under it now.
  void Move(EventSystem& system, PointerEvent& event, Vector2 position, Hit hit);
  void Press(EventSystem& system, PointerEvent& event);
  void Release(PointerEvent& event);
  void Cancel(PointerEvent& event);  // nothing comes of the press
  void Scroll(PointerEvent& event, Vector2 notches);
  void Keys(EventSystem& system);
  PointerEvent& Need(int id, PointerEvent::Kind kind, PointerEvent::Button button = PointerEvent::Left);
  void Forget(int id) { pointers_->erase(id); }
  void Lose(int id);  // it is gone: nothing comes of its press

 private:
  // What a pointer clicked last. Whoever double clicks it doesn't mean what appears in its place.
  struct Clicked {
    Vector2 at, size;
    std::string name;
    double time = -1;
  };
  bool Appeared(const EventSystem& system, const PointerEvent& event, const Node* target) const;
  void Enter(PointerEvent& event);
  void Drag(EventSystem& system, PointerEvent& event);
  void UseMouse(EventSystem& system);
  void UseFingers(EventSystem& system);
  Live<std::map<int, Own<PointerEvent>>> pointers_;
  Live<std::map<int, Clicked>> clicked_;
};
