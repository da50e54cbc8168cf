#pragma once
#include "base/Math.h"

class Node;
class RuntimeMadeObject;

// How near people must come to a thing to use it. Distances count along the ground and end at what one sees of the
// thing: large ones are near as soon as one stands beside them.
struct ElementReach {
  static constexpr float Usual = 2.5f, Least = 0.8f, PressSlack = 0.75f;  // metres
  static float Of(const RuntimeMadeObject& element);                      // as its makers say
  // The bounds of what is drawn of the thing, without other elements under it. If nothing is drawn: a cube around its
  // origin that reaches `otherwise` to each side.
  static Bounds Seen(const Node& thing, float otherwise = 0.25f);
  static Vector3 Top(const Node& thing);  // the middle of its upper side
  // Whether the player here is near enough to press it.
  static bool MayPress(const RuntimeMadeObject& element);
};
