#pragma once
#include "app/people/pointing/QueltInteractable.h"

// What all interactables share: who there is, who has the focus, and what the hands did in this frame.
struct InteractableFocus {
  static constexpr float Sight = 30;  // metres: a click on something there was meant, too, and hears that it is too far
  static PerRun<InteractableFocus> Now;
  static inline PerRun<AnyOf<>> Elsewhere;  // the key for using things belongs to a conversation: no prompt shows
  std::vector<QueltInteractable*> awake;
  std::vector<Vector3> offered;  // where there is something to use, though one of them alone has the focus
  Ref<QueltInteractable> focused;
  int64_t frame = -1;  // of the last decision
  int showing = 0;
  bool blocked = false, elsewhere = false, usePressed = false, handHeld = false;
  bool hasGoalNear = false;  // a person to talk to, or what a task asks for
  // The last prompt that went, or said something else, though nobody here had used anything.
  struct {
    Ref<QueltInteractable> prompt;
    std::string key;
    Quelt::UI::QueltLoc::Arguments arguments;
    double until = -1;
  } before;
  double usedAt = -1;
  double keyAt = -1;  // when the key for using things last went down
  struct {
    Vector3 around;
    float metres = 0;
    double until = -1;
  } rest;  // where nothing is offered for a moment

  // ---- the pointer
  Ref<Node> pointed, clicked;
  Ref<Node> beyond;     // what the last click met too far away to be used, where it met nothing else
  Ref<Node> metByHand;  // in a headset: where the ray of a hand ends
  int64_t pickedFrame = -1, clickFrame = -1;
  Vector2 downAt;
  bool downCounts = false;  // the press began on the world, and may become a click
  Vector2 clickedWhere;
  double clickedAt = -1;
};
