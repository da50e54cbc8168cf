/*
 * Compares the player's feet with an upright cylinder around the node in each frame, and raises an
 * event only when the answer changes. Without feet one counts as outside.
 */
#include "app/worlds/OwnZone.h"

#include "app/people/players/MyFeet.h"

void OwnZone::OnFrame() {
  constexpr float High = 2;  // who stands on a gallery above isn't inside
  const std::optional<Vector3> feet = MyFeet();
  const Vector3 way = feet ? *feet - node().position() : Vector3{};
  const bool inside = feet && Vector2{way.x, way.z}.Length() < reach && std::abs(way.y) < High;
  if (inside == inside_) return;
  inside_ = inside;
  (inside ? Entered : Left)();
}

void OwnZone::OnDisable() {
  if (std::exchange(inside_, false)) Left();
}
