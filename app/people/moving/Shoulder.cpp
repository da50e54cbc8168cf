#include "app/people/moving/Shoulder.h"

#include "app/people/moving/CameraOrbit.h"
#include "base/PerRun.h"
#include "engine/scene/Clock.h"

namespace {

struct Choice {
  float side = 1;  // -1: the left one
  double nextLook = 0;
};
PerRun<Choice> choice;

constexpr float FarEnough = 2.2f;  // metres: what is further away hides little

// Metres before the view that are free along that edge of the picture.
float FreeAlongEdge(const CameraOrbit& orbit, Vector3 eye, Vector3 out) {
  constexpr float Outwards = 0.55f, Down = 0.35f;  // for each metre ahead
  const auto clear = [&](Vector3 from, Vector3 way, float wanted) {
    return orbit.ClearDistance(from, way, wanted, CameraOrbit::EyeRadius, CameraOrbit::SmallestBlocker);
  };
  if (clear(eye, out, orbit.aside) < orbit.aside) return 0;
  const Vector3 ahead = Quaternion::Around(Up, orbit.xDeg) * Forward;
  return clear(eye + out * orbit.aside, (ahead + out * Outwards - Up * Down).Unit(), FarEnough);
}

}  // namespace

// It stays there until something comes before it, so that the view is calm.
float Shoulder::Aside(const CameraOrbit& orbit, Vector3 eye, Vector3 right) {
  constexpr double Every = 0.25, Stays = 2;  // seconds
  constexpr float ClearlyMore = 0.8f;        // metres
  if (!orbit.collisionLayers || orbit.sits) return orbit.aside;
  const double now = Clock::Time();
  if (now >= choice->nextLook) {
    choice->nextLook = now + Every;
    const float least = FreeAlongEdge(orbit, eye, right * choice->side) + ClearlyMore;
    if (least <= FarEnough && FreeAlongEdge(orbit, eye, right * -choice->side) >= least) {
      choice->side = -choice->side;
      choice->nextLook = now + Stays;
    }
  }
  return choice->side * orbit.aside;
}
