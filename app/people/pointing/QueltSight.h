#pragma once
#include "base/AnyOf.h"
#include "base/PerRun.h"
#include "engine/scene/Node.h"

class Camera;
class Collider;

// Whether the user can see a thing: rays look for a free way to it, and then it must show in the picture. People, what
// one carries before one's eyes, and whatever is ignored are no obstacle, and neither is a solid thing that was hidden.
class QueltSight {
 public:
  static constexpr float Short = 0.1f;  // metres before its end at which a ray stops: the surface there is no obstacle

  static inline PerRun<AnyOf<const Node&>> Carried;  // whether it is a part of what the person here carries

  static bool Visible(Node* target, const Bounds& area, const Node* ignore = nullptr);
  // The same within the picture, or right before one's feet below it: one reaches that all the same.
  static bool Noticed(Node* target, const Bounds& area, const Node* ignore = nullptr);
  // Whoever stands before a thing on the floor looks over it, as does the camera behind them.
  static bool LiesBefore(Vector3 feet, const Node& eye, const Bounds& area);
  static Bounds DrawnArea(const Node* target);  // around what is seen of it, else around what can be touched
  static bool IsInPicture(const Bounds& area);  // always in a headset: one turns one's head
  // The part of it before the camera, in pixels; without a size if there is none.
  static Rect OnScreen(const Camera& camera, const Bounds& area);
  static bool Clear(Vector3 from, const Node* target, const Bounds& area, const Node* ignore = nullptr);
  static bool Line(Vector3 from, Vector3 to, const Node* target, const Node* ignore = nullptr);
  // The same once all that may fade away has done so: see InTheWay.
  static bool LineThroughGlass(Vector3 from, Vector3 to, const Node* target);
  static bool Passable(const Collider& collider, const Node* target, const Node* ignore = nullptr);

 private:
  template <class F>
  static bool IsFree(Vector3 from, Vector3 to, F mayPass);
  static bool LiesBelowPicture(Node* target, const Bounds& area, const Node* ignore);
};
