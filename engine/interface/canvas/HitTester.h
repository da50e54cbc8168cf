#pragma once
#include "engine/interface/canvas/Canvas.h"

class Visual;

// Lets pointers find what a canvas shows. Each canvas needs its own, nested ones too; while it has none, or it is
// switched off, pointers go through.
class HitTester : public Component {
 public:
  bool fromBehind = false;  // whether a canvas in the world can be hit from its back
  uint32_t blockedBy = 0;   // layers whose things take the hit when they stand before it
  virtual bool ForRays() const { return false; }
  Canvas* canvas() const { return node().Get<Canvas>(); }
};

// For everything that points at the screen: mouse, fingers.
class PointerTester final : public HitTester {};

// For a headset's rays.
class RayTester final : public HitTester {
 public:
  bool ForRays() const override { return true; }
};

// A thing under a pointer, with the tester that found it. No tester: what was pressed there is gone, see `Hits::Cover`.
struct Hit {
  Ref<Node> node;
  Ref<HitTester> tester;
  Vector2 pixel;
  Vector3 place;       // in the world
  float distance = 0;  // from the camera or the ray's origin

  const View* view() const;  // the camera of the tester's canvas; none over the screen
  explicit operator bool() const { return bool(node); }
};

// Clips and masks: a point outside them hits nothing below their node.
class HitFilter {
 public:
  virtual ~HitFilter() = default;
  virtual bool LetsThrough(Vector2 pixel, const View* view) const = 0;
};

namespace Hits {

// Everything under a point of the screen, topmost first.
void All(Vector2 pixel, std::vector<Hit>& hits);
Hit First(Vector2 pixel);
// Finds all things that a ray meets, in the same order.
void Along(const Ray& ray, std::vector<Hit>& hits);
Hit FirstAlong(const Ray& ray);

// Whoever clicks twice doesn't mean the room behind what the first click has closed: until that time (a real one), what
// was pressed there still counts as lying there, though it is gone.
void Cover(Node& pressed, Vector2 pixel, float reach, double until);
void Uncover();  // for who passes a press on to the room

}  // namespace Hits
