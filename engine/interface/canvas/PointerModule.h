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
  // Whether a pointer that is pressed has begun there: what lies there must stay until it is let go.
  static bool Holds(const Node& under);
  // Nothing comes of the presses that have begun there.
  static void LetGo(const Node& under);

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
  // What a thing looks like to whoever points at it. Pages are often built anew: the button that then lies in its place
  // is still the same one to them.
  struct Look {
    std::string name;
    Vector2 size, place;  // on its canvas
    static Look Of(const Node& node);
    bool IsLike(const Look& other) const { return name == other.name && size == other.size; }
    bool LiesAt(const Look& other) const;
  };
  // What a pointer clicked last. Whoever double clicks it doesn't mean what appears in its place.
  struct Clicked {
    Look thing;
    Vector2 at;
    double time = -1;
  };
  std::vector<int> HeldBelow(const Node& under) const;
  bool Appeared(const EventSystem& system, const PointerEvent& event, const Node* target) const;
  void FindAgain(PointerEvent& event);
  void Enter(PointerEvent& event);
  void Drag(EventSystem& system, PointerEvent& event);
  void UseMouse(EventSystem& system);
  void UseFingers(EventSystem& system);
  Live<std::map<int, Own<PointerEvent>>> pointers_;
  Live<std::map<int, Clicked>> clicked_;
  struct Held {
    Ref<Node> node;              // where the press began
    std::optional<Look> clicks;  // what gets the click, if anything
  };
  Live<std::map<int, Held>> held_;  // by the pointers that are pressed
};
