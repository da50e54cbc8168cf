#pragma once
#include "app/blocks/language/ScriptRun.h"
#include "base/Math.h"
#include "base/Task.h"

// Moves, turns and resizes a thing for a script, evenly over a time or at once. The thing becomes ours first, so that
// everybody sees it; where its owner doesn't let go of it, only this device does. Cancelled, it stays where it is.
class TransformMotion {
 public:
  // Numbers that a script let grow beyond all bounds are no place, angle or size: nothing happens then.
  static bool IsReal(Vector3 wanted);

  static Task<> MoveTo(Ref<Node> thing, Vector3 position, float seconds, Cancel cancel);
  static Task<> MoveBy(Ref<Node> thing, Vector3 offset, float seconds, Cancel cancel);  // along the world's axes
  static Task<> RotateTo(Ref<Node> thing, Vector3 degrees, float seconds, Cancel cancel);
  static Task<> RotateBy(Ref<Node> thing, Vector3 degrees, float seconds, Cancel cancel);  // more than a turn too
  static Task<> ScaleTo(Ref<Node> thing, Vector3 scale, float seconds, Cancel cancel);
};
