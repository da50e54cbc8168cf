/*
 * Walks a capsule through the world. Move collects the obstacles within reach, lets Walk find the
 * way among them, shifts the node by the result and then tells the listeners of bumped. The
 * colliders it hit stay in touched_, from which FindContacts later reports those still near and
 * drops the rest.
 */
#include "engine/physics/Mover.h"

#include "engine/physics/PhysicsWorld.h"
#include "engine/scene/Clock.h"

Mover::Mover() {
  kind_ = Kind::Mover;
  size_ = {0.3f, 1.8f, 0};
}

void Mover::SetShape(Vector3 center, float radius, float height) {
  center_ = center;
  size_ = {radius, height, 0};
  Reshape();
}

void Mover::OnEnable() {
  Collider::OnEnable();
  PhysicsWorld::Now().movers.push_back(this);
  onGround_ = false;
  velocity_ = Vector3{};
}

void Mover::OnDisable() {
  std::erase(PhysicsWorld::Now().movers, this);
  touched_->clear();
  onGround_ = false;
  velocity_ = Vector3{};
  Collider::OnDisable();
}

void Mover::Gather(const Bounds& reach) {
  obstacles_->clear();
  PhysicsWorld::Now().Within(reach, {Physics::Filter::All, Physics::Filter::Pass}, [&](Collider& collider) {
    const PlacedCollider& placed = *PhysicsWorld::At(collider);
    // Without the test for a body, two colliders that have none would compare equal and pass for
    // parts of the same one.
    bool own = &collider == this || (placed.body && placed.body == body()) || collider.node().IsBelow(node());
    if (own || !Meets(collider)) return true;
    if (!placed.tree) {
      obstacles_->push_back({placed.solid, placed.bounds, &collider});
      return true;
    }
    // A mirrored pose turns the triangles inside out; swapping two corners sets their winding
    // right again.
    bool mirrored = placed.pose.Determinant3() < 0;
    placed.tree->Within(reach.Transformed(placed.back), [&](uint32_t triangle) {
      auto corners = placed.tree->Corners(triangle);
      Solid solid = Solid::Triangle(placed.pose.Point(corners[0]), placed.pose.Point(corners[mirrored ? 2 : 1]),
                                    placed.pose.Point(corners[mirrored ? 1 : 2]));
      Bounds bounds = solid.bounds();
      // The search ran in the tree's own space, where a turned box can grow, so the triangle is
      // tested again in the world.
      if (bounds.Meets(reach)) obstacles_->push_back({solid, bounds, &collider});
      return true;
    });
    return true;
  });
}

void Mover::Move(Vector3 way) {
  if (!ActiveAndEnabled() || !std::isfinite(way.x + way.y + way.z)) return;
  PhysicsWorld& world = PhysicsWorld::Now();
  world.Synchronize();
  const PlacedCollider& placed = *PhysicsWorld::At(*this);
  if (!placed.there()) return;
  Walk& walk = walk_;
  walk.radius = placed.solid.radius;
  walk.height = (placed.solid.axes[0].Length() + walk.radius) * 2;
  walk.center = placed.solid.center;
  walk.skin = std::max(skin, 0.001f);
  walk.step = step;
  walk.slope = slope;
  Vector3 before = walk.center;
  Gather(walk.Reach(way));
  walk.Move(*obstacles_, way);
  Vector3 moved = walk.center - before;
  onGround_ = walk.onGround();
  velocity_ = Clock::Delta() > 0 ? moved / Clock::Delta() : Vector3{};
  if (moved != Vector3{}) node().SetPosition(node().position() + moved);

  // A handler may let go of the last other owner; this keeps the mover alive to the end of the
  // call.
  Own<Mover> keep = owned() ? Own<Mover>(this) : nullptr;
  std::span<const Walk::Hit> hits = walk.hits();
  for (const Walk::Hit& hit : hits) {
    bool known =
        std::any_of(touched_->begin(), touched_->end(), [&](const auto& other) { return other == hit.collider; });
    if (!known) touched_->push_back(hit.collider);
  }
  if (!bumped.Heard()) return;
  struct Told {
    Walk::Hit hit;
    Ref<Collider> whom;
  };
  static std::vector<Told> room;
  // The hits belong to walk_, which a nested Move uses again, so they are copied before the first
  // handler runs. That nested call finds room empty and fills a vector of its own.
  std::vector<Told> told = std::move(room);  // a handler may move it again
  for (const Walk::Hit& hit : hits) told.push_back({hit, Ref<Collider>(hit.collider)});
  for (const auto& [hit, whom] : told) {
    if (whom && !Ended()) bumped({*whom, whom->body(), hit.point, hit.normal, hit.direction, hit.length});
  }
  told.clear();
  room = std::move(told);
}

void Mover::FindContacts() {
  if (touched_->empty()) return;
  PhysicsWorld& world = PhysicsWorld::Now();
  const PlacedCollider& placed = *PhysicsWorld::At(*this);
  Solid near = placed.solid;
  // Move keeps the skin as a gap, so the capsule is widened a little past it: a skin of 0.02 adds
  // 0.025. Otherwise what it rests against would not overlap and would be dropped below.
  near.radius += skin + 0.005f;
  Bounds bounds = near.bounds();
  std::erase_if(*touched_, [&](const Ref<Collider>& other) {
    const PlacedCollider* against = other ? PhysicsWorld::At(*other) : nullptr;
    if (!against || !against->there() || !placed.there() || !PhysicsWorld::Overlap(near, bounds, *against)) return true;
    world.Found(*this, *other, false);
    return false;
  });
}
