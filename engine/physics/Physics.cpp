/*
 * Answers rays, sweeps and touch tests against the colliders of the current PhysicsWorld. Each
 * query calls Synchronize first, so that the trees hold the poses of this moment, then picks
 * candidates by their boxes and tests the exact shapes of those alone. Rays walk the trees through
 * AlongRay, while sweeps and touches go through PhysicsWorld::Within. Queries for a single nearest
 * hit shorten their reach with each hit, so that farther colliders drop out. Begin ties the steps
 * and the smoothing of the world to the loop.
 */
#include "engine/physics/Physics.h"

#include "engine/physics/PhysicsWorld.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Loop.h"

// Tests rays and moving solids against one collider, and answers questions to all of them.

std::optional<SurfacePoint> PhysicsWorld::CastOn(const PlacedCollider& placed, const Ray& ray, float length) {
  if (!placed.tree) return placed.solid.Cast(ray, length);
  TriangleTree::Hit hit;
  // The ray goes into the mesh's space, with its direction left unscaled. Under a pose that
  // doubles sizes the direction has length 0.5 there, so a distance counted in it is the same
  // number as in the world.
  if (!placed.tree->Cast(placed.back.Point(ray.origin), placed.back.Direction(ray.direction), length, hit)) return {};
  auto corners = placed.tree->Corners(hit.triangle);
  // Built from corners turned into the world, since an uneven stretch would tilt a normal that was
  // carried over like a direction.
  Vector3 normal =
      Cross(placed.pose.Direction(corners[1] - corners[0]), placed.pose.Direction(corners[2] - corners[0])).Unit();
  // The winding can leave the normal pointing along the ray, for example under a mirrored pose. It
  // is flipped to face where the ray comes from.
  return SurfacePoint{hit.distance, ray.At(hit.distance), Dot(normal, ray.direction) > 0 ? -normal : normal};
}

// For a hollow collider the swept box is taken into the mesh's space to pick triangles, but each
// triangle is swept against in the world, where distances of a stretched mesh are right.
std::optional<SurfacePoint> PhysicsWorld::SweepOn(const Solid& moving, Vector3 path, const PlacedCollider& placed) {
  if (!placed.tree) return Sweep(moving, path, placed.solid);
  Bounds reach = moving.bounds();
  reach.Add({reach.min + path, reach.max + path});
  std::optional<SurfacePoint> first;
  float length = path.Length();
  // A mirrored pose reverses the winding; without the sign, front sides would count as back sides.
  bool mirrored = placed.pose.Determinant3() < 0;
  placed.tree->Within(reach.Transformed(placed.back), [&](uint32_t triangle) {
    auto corners = placed.tree->Corners(triangle);
    for (Vector3& corner : corners) corner = placed.pose.Point(corner);
    Vector3 front = Cross(corners[1] - corners[0], corners[2] - corners[0]) * (mirrored ? -1.0f : 1.0f);
    // Triangles that face along the path or lie parallel to it are passed through. A path of zero
    // therefore meets none.
    if (Dot(front, path) >= 0) return true;
    // Only the part up to the nearest touch so far is swept: with a path of 10 and a touch at 4,
    // the next triangle gets 0.4 of the path.
    auto touch = Sweep(moving, path * (first ? first->distance / length : 1),
                       Solid::Triangle(corners[0], corners[1], corners[2]));
    if (touch && (!first || touch->distance < first->distance)) first = touch;
    return true;
  });
  return first;
}

namespace {

using Four = float __attribute__((ext_vector_type(4)));

// Calls hit(touch, collider) for each collider that the ray meets, nearer ones first as a rule; it may shorten
// the ray.
template <class F>
void AlongRay(const PhysicsWorld& world, const Ray& ray, float& length, Physics::Filter filter, F hit) {
  struct Waiting {
    const btDbvtNode* node;
    float distance;
  } waiting[256];
  // A component of zero becomes 1e-20 with its sign kept, so its inverse is about 1e20 and not
  // infinite; infinity times zero would put NaN into the box test.
  auto safe = [](float value) { return 1 / (std::abs(value) > 1e-20f ? value : std::copysign(1e-20f, value)); };
  Four origin{ray.origin.x, ray.origin.y, ray.origin.z, 0};
  Four share{safe(ray.direction.x), safe(ray.direction.y), safe(ray.direction.z), 0};
  // Gives the distance at which the ray enters a node's box, or -1 if it misses it within length.
  // On each axis it crosses two planes; it is inside from the last entry to the first exit.
  // Entries at 2, 3 and 1 with exits at 5, 4 and 9 give 3 to 4, so 3. A ray that starts inside
  // gives 0.
  auto enter = [&](const btDbvtNode* node) {
    Four low, high;
    std::memcpy(&low, &node->volume.Mins(), sizeof low);
    std::memcpy(&high, &node->volume.Maxs(), sizeof high);
    Four one = (low - origin) * share, other = (high - origin) * share;
    Four near = one < other ? one : other, far = one < other ? other : one;
    float in = std::max({near.x, near.y, near.z, 0.0f}), out = std::min({far.x, far.y, far.z, length});
    return in <= out ? in : -1;
  };
  for (const btDbvt* tree : {&world.solids, &world.triggers}) {
    if (!tree->m_root || (tree == &world.triggers && filter.triggers == Physics::Filter::Pass)) continue;
    int count = 0;
    if (float at = enter(tree->m_root); at >= 0) waiting[count++] = {tree->m_root, at};
    while (count > 0) {
      Waiting next = waiting[--count];
      // The ray may have become shorter since this node was put on the stack.
      if (next.distance > length) continue;
      if (next.node->isleaf()) {
        // Most of them are missed: only of those that are met the layer matters.
        const PlacedCollider& placed = *static_cast<PlacedCollider*>(next.node->data);
        if (placed.tree && !placed.OnLayer(filter.layers)) continue;
        auto touch = PhysicsWorld::CastOn(placed, ray, length);
        if (touch && placed.OnLayer(filter.layers)) hit(*touch, *placed.collider);
        continue;
      }
      if (count + 2 > 256) continue;
      Waiting one{next.node->childs[0], enter(next.node->childs[0])},
          other{next.node->childs[1], enter(next.node->childs[1])};
      // The farther child is pushed first, so that the nearer one is popped next. A missed child
      // has -1, ends up in other and is not pushed.
      if (one.distance < other.distance) std::swap(one, other);
      if (one.distance >= 0) waiting[count++] = one;
      if (other.distance >= 0) waiting[count++] = other;
    }
  }
}

// Makes the direction one long, so that hit distances are world lengths. It fails for a zero
// direction and for any infinity or NaN, which would carry through into the sum.
bool Straighten(const Ray& ray, Ray& straight) {
  straight = {ray.origin, ray.direction.Unit()};
  Vector3 sum = straight.origin + straight.direction;
  return straight.direction != Vector3{} && std::isfinite(sum.x + sum.y + sum.z);
}

Physics::Hit Met(const SurfacePoint& touch, Collider& collider) { return {touch, &collider, collider.body()}; }

template <class F>
void AlongPath(const PhysicsWorld& world, const Solid& solid, Vector3 path, Physics::Filter filter, F found) {
  Bounds reach = solid.bounds();
  reach.Add({reach.min + path, reach.max + path});
  world.Within(reach, filter, found);
}

// A path that is long enough for any world, and short enough to be counted.
Vector3 Path(Vector3 direction, float length) { return direction.Unit() * std::min(length, 10000.0f); }

// Keeps the nearest touch while colliders come in no useful order. With a whole path of 20 and a
// touch at 5, left / whole is 0.25 and the next collider is swept against a quarter of the path.
// The caller's hit stays as it was if nothing is met.
bool SweepFirst(const Solid& solid, Vector3 direction, Physics::Hit& hit, float length, Physics::Filter filter) {
  PhysicsWorld& world = PhysicsWorld::Now();
  world.Synchronize();
  Vector3 path = Path(direction, length);
  float whole = path.Length(), left = whole;
  if (!std::isfinite(whole + solid.center.Length()) || whole == 0) return false;
  bool found = false;
  AlongPath(world, solid, path, filter, [&](Collider& collider) {
    if (auto touch = PhysicsWorld::SweepOn(solid, path * (left / whole), *world.At(collider));
        touch && touch->distance <= left) {
      left = touch->distance;
      hit = Met(*touch, collider);
      found = true;
    }
    return true;
  });
  return found;
}

size_t Touching(const Solid& solid, std::span<Collider*> into, Physics::Filter filter) {
  PhysicsWorld& world = PhysicsWorld::Now();
  world.Synchronize();
  size_t count = 0;
  Bounds bounds = solid.bounds();
  // An empty span has to return here, as the callback writes before it compares count with the
  // size.
  if (into.empty() || !std::isfinite(bounds.size().LengthSquared())) return 0;
  world.Within(bounds, filter, [&](Collider& collider) {
    if (PhysicsWorld::Overlap(solid, bounds, *world.At(collider))) into[count++] = &collider;
    return count < into.size();
  });
  return count;
}

}  // namespace

bool Physics::Cast(const Ray& ray, Physics::Hit& hit, float length, Physics::Filter filter) {
  PhysicsWorld& world = PhysicsWorld::Now();
  world.Synchronize();
  Ray straight;
  if (!Straighten(ray, straight)) return false;
  bool found = false;
  // length is this function's own copy, which AlongRay holds by reference: shortening it here
  // makes the walk skip boxes that begin beyond the hit.
  AlongRay(world, straight, length, filter, [&](const SurfacePoint& touch, Collider& collider) {
    length = touch.distance;
    hit = Met(touch, collider);
    found = true;
  });
  return found;
}

size_t Physics::CastAll(const Ray& ray, std::span<Physics::Hit> into, float length, Physics::Filter filter) {
  PhysicsWorld& world = PhysicsWorld::Now();
  world.Synchronize();
  Ray straight;
  size_t count = 0;
  if (!Straighten(ray, straight)) return 0;
  AlongRay(world, straight, length, filter, [&](const SurfacePoint& touch, Collider& collider) {
    // The ray is not shortened, so each collider is tested over its full length. Hits beyond the
    // room are dropped.
    if (count < into.size()) into[count++] = Met(touch, collider);
  });
  return count;
}

std::vector<Physics::Hit> Physics::CastAll(const Ray& ray, float length, Physics::Filter filter) {
  std::vector<Physics::Hit> hits(16);
  while (true) {
    size_t count = CastAll(ray, hits, length, filter);
    // A full vector may mean that hits were dropped, so only a count below the size ends the
    // search. Exactly 16 hits lead to a second cast with room for 64.
    if (count < hits.size()) {
      hits.resize(count);
      return hits;
    }
    hits.resize(hits.size() * 4);
  }
}

bool Physics::SweepBall(Vector3 center, float radius, Vector3 direction, Physics::Hit& hit, float length,
                        Physics::Filter filter) {
  return SweepFirst(Solid::Ball(center, radius), direction, hit, length, filter);
}

bool Physics::SweepBox(Vector3 center, Vector3 size, Quaternion turned, Vector3 direction, Physics::Hit& hit,
                       float length, Physics::Filter filter) {
  return SweepFirst(Solid::Box(Matrix4::Pose(center, turned), {}, size), direction, hit, length, filter);
}

size_t Physics::SweepBallAll(Vector3 center, float radius, Vector3 direction, std::span<Physics::Hit> into,
                             float length, Physics::Filter filter) {
  PhysicsWorld& world = PhysicsWorld::Now();
  world.Synchronize();
  Solid ball = Solid::Ball(center, radius);
  Vector3 path = Path(direction, length);
  size_t count = 0;
  if (into.empty() || path == Vector3{} || !std::isfinite(path.Length() + center.Length())) return 0;
  AlongPath(world, ball, path, filter, [&](Collider& collider) {
    // Each collider is swept over the whole path, as a nearer one must not hide those behind it.
    if (auto touch = PhysicsWorld::SweepOn(ball, path, *world.At(collider))) into[count++] = Met(*touch, collider);
    return count < into.size();
  });
  return count;
}

size_t Physics::TouchBall(Vector3 center, float radius, std::span<Collider*> into, Physics::Filter filter) {
  return Touching(Solid::Ball(center, radius), into, filter);
}

size_t Physics::TouchCapsule(Vector3 from, Vector3 to, float radius, std::span<Collider*> into,
                             Physics::Filter filter) {
  // The solid takes a centre and half the line between the ends: from height 0 to 2 gives a centre
  // at 1 and a half line of 1.
  return Touching(Solid::Capsule((from + to) * 0.5f, (to - from) * 0.5f, radius), into, filter);
}

size_t Physics::TouchBox(Vector3 center, Vector3 size, Quaternion turned, std::span<Collider*> into,
                         Physics::Filter filter) {
  return Touching(Solid::Box(Matrix4::Pose(center, turned), {}, size), into, filter);
}

bool Physics::Touches(Vector3 center, float radius, Physics::Filter filter) {
  // Room for one collider makes the search stop at the first that touches.
  Collider* one[1];
  return TouchBall(center, radius, one, filter) > 0;
}

Vector3 Physics::Gravity() { return PhysicsWorld::Now().simulation.gravity(); }
void Physics::SetGravity(Vector3 gravity) { PhysicsWorld::Now().simulation.SetGravity(gravity); }
void Physics::Synchronize() { PhysicsWorld::Now().Synchronize(); }

void Physics::Begin() {
  Loop::Now().step.Listen(Action<>([] { PhysicsWorld::Now().Step(); }));
  // Smoothing gets the rest of the step as a share of a whole one: a rest of 0.005 with steps of
  // 0.02 gives 0.25.
  Loop::Now().settle.Listen(
      Action<>([] { PhysicsWorld::Now().simulation.ShowSmooth(Loop::Now().stepRest / Clock::Step()); }));
}
