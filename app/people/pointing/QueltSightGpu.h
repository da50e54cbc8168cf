#pragma once
#include "engine/scene/Node.h"

// Whether the user sees a thing, found out by drawing it: what could stand before it in black, the thing in white, as
// the camera shows them, but without people. Points are pixels from the bottom left. Without a camera all is seen.
class QueltSightGpu {
 public:
  static constexpr double FreshSeconds = 0.25;  // after which an answer is asked for again
  static constexpr int PerFrame = 2;            // whole things that are drawn in a frame at most
  static constexpr float PointerSlack = 3;      // pixels that the pointer may move and still be at the same point

  // For who was clicked: whether it, or the element that it is a part of, is the front-most thing at the click. Never
  // while something covers the world.
  static bool ClickLandsOn(const Component* clicked);
  // The same for a press, which the interface may have taken. What a headset's hand presses was hit: where the mouse is
  // says nothing then.
  static bool PressLandsOn(const Component* pressed);
  static inline bool ByHand = false;  // what is told now comes from such a hand
  static Vector2 ClickPoint();        // of the finger, the mouse, or the middle while the mouse turns the view

  // Whether a thing is the front-most one at a point. Now: for single clicks, since it waits for the device. Latest:
  // for every frame, with an answer that is a moment old; false until there is one.
  static bool FrontAtNow(Node* target, Vector2 at, const Node* ignore = nullptr);
  static bool FrontAtLatest(Node* target, Vector2 at, const Node* ignore = nullptr);

  // Whether any of a thing that fills this box shows. Also a moment old, and false until it is known.
  static bool Seen(Node* target, const Bounds& box, const Node* ignore = nullptr);
};
