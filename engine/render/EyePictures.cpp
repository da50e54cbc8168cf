/*
 * Draws one camera's view into several targets, one for each eye. A single sight wide enough for
 * all eyes decides what is collected and where shadows are needed; the list is then packed with
 * the sight of each eye and sent once per target.
 */
#include "engine/render/EyePictures.h"

#include "base/PerRun.h"
#include "engine/render/Camera.h"
#include "engine/render/DrawList.h"
#include "engine/render/ReflectionProbe.h"
#include "engine/render/SunMap.h"

namespace {

PerRun<Event<Camera&, std::span<const EyePicture>>> beforeEyes;

}  // namespace

Event<Camera&, std::span<const EyePicture>>& BeforeDrawingEyes() { return beforeEyes; }

// Depth from near to far becomes -1 to 1, with w taking the depth itself. The sides may be uneven:
// with left -1 and right 0.5, the tangent 0.5 lands on 0.67 + 0.33 = 1. Opposite sides must
// differ, and so must near and far, or it divides by zero.
Matrix4 ProjectionOf(const EyePicture& eye, float near, float far) {
  Matrix4 made;
  const float width = eye.right - eye.left, height = eye.above - eye.below;
  made.m = {2 / width,
            0,
            0,
            0,
            0,
            2 / height,
            0,
            0,
            -(eye.right + eye.left) / width,
            -(eye.above + eye.below) / height,
            (far + near) / (far - near),
            1,
            0,
            0,
            -2 * far * near / (far - near),
            0};
  return made;
}

namespace {

// Sees everything that any of the eyes sees: from a little behind them, and as wide as the widest.
Sight Common(const Camera& camera, std::span<const EyePicture> eyes) {
  const Quaternion turn = camera.node().rotation(), back = turn.Inverse();
  Vector3 middle;
  for (const EyePicture& eye : eyes) middle += eye.position / static_cast<float>(eyes.size());
  float across = 0.1f, up = 0.1f, behind = 0;
  for (const EyePicture& eye : eyes) {
    for (float x : {eye.left, eye.right}) {
      for (float y : {eye.below, eye.above}) {
        const Vector3 way = back * (eye.rotation * Vector3{x, y, 1});
        // A corner turned sideways or backwards has no usable tangent; the floor keeps the ratio
        // finite and positive.
        const float ahead = std::max(way.z, 0.05f);
        across = std::max(across, std::abs(way.x) / ahead);
        up = std::max(up, std::abs(way.y) / ahead);
      }
    }
  }
  for (const EyePicture& eye : eyes) {
    const Vector3 aside = back * (eye.position - middle);
    // Moves back until each eye lies within the widened view. An eye 0.032 to the side, with
    // across at 0.8, needs 0.04.
    behind = std::max({behind, std::abs(aside.x) / across - aside.z, std::abs(aside.y) / up - aside.z});
  }
  Sight sight = camera.sight();
  sight.Set(
      Sight::ViewOf(middle - turn * Forward * behind, turn),
      ProjectionOf({.left = -across, .right = across, .below = -up, .above = up}, camera.near, camera.far + behind));
  return sight;
}

}  // namespace

void DrawEyes(Camera& camera, std::span<const EyePicture> eyes) {
  if (eyes.empty()) return;
  // Listeners run before the camera is read below, so what they change in it still counts for this
  // picture.
  Camera::beforeEach()(camera);
  beforeEyes.Get()(camera, eyes);
  ReflectionProbe::CatchUp();
  const Sight common = Common(camera, eyes);
  std::vector<Sight> sights;
  for (const EyePicture& eye : eyes) {
    Sight& sight = sights.emplace_back(common);
    sight.Set(Sight::ViewOf(eye.position, eye.rotation), ProjectionOf(eye, camera.near, camera.far));
  }
  DrawList::Purpose purpose;
  purpose.fog = camera.drawsFog;
  purpose.tone = camera.tone;
  // One purpose serves all eyes, so the size of the first target stands for the others too.
  purpose.picture = {static_cast<float>(eyes[0].target->width()), static_cast<float>(eyes[0].target->height())};
  // Prepared for the common sight, so that the eyes share one shadow map, and before the purpose
  // is handed to the list.
  if (camera.drawsShadows) SunMap::Prepare(common, purpose);
  DrawList& list = DrawList::Take();
  list.Begin(common, purpose);
  list.Collect();
  if (camera.clear == Camera::Clear::Sky) list.AddSky(Environment::Now().sky);
  // The sights lie in the order of the eyes, so the index given to Send below picks the matching
  // one.
  list.Pack(sights);
  for (size_t i = 0; i < eyes.size(); ++i) {
    const TargetScope scope(*eyes[i].target);
    Device::Clear(camera.background.WithAlpha(1));
    list.Send(static_cast<int>(i));
  }
  // Until then the list counts as taken.
  list.Give();
}
