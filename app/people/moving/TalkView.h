#pragma once
#include "base/PerRun.h"
#include "engine/render/Camera.h"

class CameraOrbit;

// Frames who talks with the person here: the view glides past their shoulder, and nearer to somebody far away, until
// that face stands free in the upper half of the picture. Their first step or turn takes the view back, until they have
// stood still for a while without seeing that face.
class TalkView {
 public:
  static void Begin();  // a talk begins, or somebody else in it speaks
  // Say so in each frame of the talk. `wordsAbove`: what is said hangs over them.
  static void Frame(Vector3 face, bool wordsAbove);
  // Moves the usual pose of the view as far as the face is framed in this frame. `acts`: the person here looks around
  // or walks.
  static void Apply(const CameraOrbit& orbit, Camera& view, Vector3& eye, Quaternion& turned, bool acts);
  static float Share();          // how far it is framed, up to 1
  static const Vector3* Face();  // that it sees now; null: the view is as usual
};
