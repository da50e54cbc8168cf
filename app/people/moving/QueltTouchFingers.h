#pragma once
#include "engine/interface/canvas/Events.h"

// Which fingers belong to the room: those that did not come down on the interface.
class QueltTouchFingers {
 public:
  static int Count();
  static bool IsPinch();  // two fingers on the screen, both in the room
  // A stick keeps the finger that pressed it, for as long as it likes.
  static void Claim(const PointerEvent& event);
  static void Release(const PointerEvent& event);
  // A finger on something that merely stands in the room may look around from there.
  static void Share(const PointerEvent& event);
  static std::optional<Vector2> Drag();  // of the only finger in the room, in pixels of this frame
  struct Pinch {
    float apart, before;
    Vector2 moved;  // both together
  };
  static std::optional<Pinch> PinchNow();
  static bool OverInterface(Vector2 point);
};
