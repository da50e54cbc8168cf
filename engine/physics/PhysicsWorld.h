#pragma once
#include <BulletCollision/BroadphaseCollision/btDbvt.h>

#include <unordered_map>
#include <unordered_set>

#include "engine/physics/Body.h"
#include "engine/physics/BodySimulation.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Moves.h"
#include "engine/physics/Physics.h"
#include "engine/shapes/TriangleTree.h"

class Mover;

// Two colliders that touch. Owns them, so that the one left can be told whom it lost.
struct TouchingPair {
  uint64_t key = 0;
  Own<Collider> first, second;
  Vector3 point, normal;  // towards the first
  bool trigger = false;
  uint64_t begun = 0, seen = 0;  // the steps that found them first and last
};

// A collider as it stands in the world now.
struct PlacedCollider {
  Solid solid;                         // where it has a convex shape
  const TriangleTree* tree = nullptr;  // where it is hollow
  Collider* collider = nullptr;
  Body* body = nullptr;
  std::shared_ptr<MeshShape> mesh;  // keeps them
  Matrix4 pose, back;               // of the mesh, and back into it
  Bounds bounds;
  btDbvtNode* leaf = nullptr;
  btDbvt* leafOf = nullptr;
  size_t queued = 0;  // its place among those who wait to be placed, from 1; 0: it doesn't
  bool changed = false, reshaped = true, lost = false;
  std::vector<TouchingPair*> touching;
  SimulatedCollider simulated;

  bool there() const { return leaf; }
  bool OnLayer(uint32_t layers) const { return layers >> (collider->node().layer & 31) & 1; }
};

// All that can be touched, in two trees: what holds others up, and triggers. Internal to this folder.
class PhysicsWorld {
 public:
  static PhysicsWorld& Now();

  void Join(Collider& collider);
  void Leave(Collider& collider);
  void Forget(const Collider& collider);  // it has ended
  void Rejoin(Collider& collider);        // it may belong to another body now
  void Queue(Collider& collider);
  void Synchronize();
  void Step();

  template <class F>
  void Within(const Bounds& box, Physics::Filter filter,
              F found) const;  // calls found(collider) until it answers false
  static std::optional<SurfacePoint> CastOn(const PlacedCollider& placed, const Ray& ray, float length);
  static std::optional<SurfacePoint> SweepOn(const Solid& moving, Vector3 path, const PlacedCollider& placed);
  static const PlacedCollider* At(const Collider& collider) { return collider.placed_.get(); }
  static bool Overlap(const Solid& solid, const Bounds& bounds, const PlacedCollider& other);
  static bool Overlap(const PlacedCollider& one, const PlacedCollider& other);
  bool Ignored(const Collider& one, const Collider& other) const;

  static constexpr size_t MovesKept = 1024;
  std::vector<Physics::Move> moves;  // the last ones, in a ring
  uint64_t moveCount = 0;

  btDbvt solids, triggers;
  std::unordered_set<uint64_t> ignored;
  std::unordered_map<uint64_t, TouchingPair> pairs;
  std::vector<Mover*> movers;
  int listeners = 0;
  BodySimulation simulation;

  static uint64_t Key(const Collider& one, const Collider& other);
  void Found(Collider& one, Collider& other, bool trigger, Vector3 point = {}, Vector3 normal = {});

 private:
  void Place(Collider& collider);
  bool Shape(Collider& collider);
  void Unplace(Collider& collider);
  void NoteMove(const PlacedCollider& placed);
  void FindTriggers();
  void End(TouchingPair& pair);
  void TellContacts();
  void Tell(const TouchingPair& pair, Event<const Contact&> Contacts::* event);

  std::vector<Collider*> queued_;  // none where one has left
  std::vector<Collider*> changed_;
  std::vector<TouchingPair> began_, stays_, ended_, telling_;
  uint64_t step_ = 1;
};

inline btDbvtVolume Volume(const Bounds& box) {
  return btDbvtVolume::FromMM({box.min.x, box.min.y, box.min.z}, {box.max.x, box.max.y, box.max.z});
}

template <class F>
void PhysicsWorld::Within(const Bounds& box, Physics::Filter filter, F found) const {
  btDbvtVolume volume = Volume(box);
  const btDbvtNode* waiting[256];
  for (const btDbvt* tree : {&solids, &triggers}) {
    if (tree == &triggers && filter.triggers == Physics::Filter::Pass) return;
    int count = 0;
    if (tree->m_root) waiting[count++] = tree->m_root;
    while (count > 0) {
      const btDbvtNode* node = waiting[--count];
      if (!Intersect(node->volume, volume)) continue;
      if (node->isinternal()) {
        if (count + 2 > 256) continue;
        waiting[count++] = node->childs[0];
        waiting[count++] = node->childs[1];
        continue;
      }
      const PlacedCollider& placed = *static_cast<PlacedCollider*>(node->data);
      if (placed.bounds.Meets(box) && placed.OnLayer(filter.layers) && !found(*placed.collider)) return;
    }
  }
}
