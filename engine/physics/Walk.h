#pragma once
#include <span>
#include <vector>

#include "engine/shapes/Solid.h"

class Collider;

// Something that can stand in the way.
struct Obstacle {
  Solid solid;
  Bounds bounds;
  Collider* collider = nullptr;
};

// The motion of an upright capsule among obstacles: slides along walls, climbs ramps and steps, rolls over
// edges. It always keeps the width of its skin from everything, to a tenth of a millimetre, so that it neither
// sinks nor trembles. Knows no scene.
class Walk {
 public:
  float radius = 0.3f, height = 1.8f;  // of the capsule with both its ends
  float skin = 0.02f, step = 0.3f, slope = 45;
  Vector3 center;

  struct Hit {
    Collider* collider;
    Vector3 point, normal, direction;  // where it was going
    float length;                      // how far it would still have gone
  };

  void Move(std::span<const Obstacle> obstacles, Vector3 way);
  // Everything that one move can reach.
  Bounds Reach(Vector3 way) const;
  bool onGround() const { return onGround_; }
  std::span<const Hit> hits() const { return hits_; }  // of the last move

 private:
  struct Stop {
    float distance;
    Vector3 point, normal;
  };
  Solid Capsule() const { return Solid::Capsule(center, {0, std::max(height / 2 - radius, 0.0f), 0}, radius); }
  float Feet() const { return center.y - std::max(height / 2, radius); }
  bool Walkable(Vector3 normal) const { return normal.y >= leastUp_; }
  bool Advance(Vector3 way, Stop& stop, bool noted = true);  // true if something stopped it
  bool FlatOnTop(const Stop& stop) const;
  void Leave();
  float Slide(Vector3 side, bool& blocked);
  bool StepUp(Vector3 side, Vector3 start);
  void Descend(float way, bool walking);
  void Note(const Obstacle& obstacle, const Stop& stop, Vector3 way);

  std::span<const Obstacle> obstacles_;
  std::vector<Hit> hits_;
  float leastUp_ = 0.7f, slack_ = 1e-4f;
  bool onGround_ = false;
};
