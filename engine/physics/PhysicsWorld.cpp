/*
 * Keeps colliders in two trees by their boxes and works out which of them touch. Changes are only
 * queued; Synchronize then places each collider, which shapes it by its node's pose, updates its
 * leaf and marks it as changed. Step runs the simulation, has contacts found under a new step
 * number and ends those pairs of changed colliders that this step did not see. Pairs that began,
 * stay or ended wait in lists until TellContacts calls the handlers. A collider has to Join before
 * it is queued or placed, as its placed_ is used unchecked.
 */
#include "engine/physics/PhysicsWorld.h"

#include "base/PerRun.h"
#include "engine/physics/Mover.h"
#include "engine/scene/Clock.h"
#include "engine/shapes/MeshShape.h"

namespace {
PerRun<std::unique_ptr<PhysicsWorld>> world;

bool Finite(const Matrix4& matrix) {
  for (float value : matrix.m) {
    if (!std::isfinite(value)) return false;
  }
  return true;
}
}  // namespace

PhysicsWorld& PhysicsWorld::Now() {
  std::unique_ptr<PhysicsWorld>& now = world;
  if (!now) now = std::make_unique<PhysicsWorld>();
  return *now;
}

// Only makes the record and queues it: the collider is in no tree until the next Synchronize.
void PhysicsWorld::Join(Collider& collider) {
  collider.placed_ = std::make_unique<PlacedCollider>();
  collider.placed_->collider = &collider;
  Rejoin(collider);
}

// Climbs from the collider's own node to the nearest Body that has been placed itself, passing
// over those that haven't. If that is another body than before, the simulation lets go of the
// collider first.
void PhysicsWorld::Rejoin(Collider& collider) {
  Body* body = nullptr;
  for (const Node* node = &collider.node(); node && !body; node = node->parent()) {
    body = node->Get<Body>();
    if (body && !body->placed_) body = nullptr;
  }
  PlacedCollider& placed = *collider.placed_;
  if (placed.body != body) {
    simulation.Release(collider);
    placed.body = body;
    placed.reshaped = true;
  }
  Queue(collider);
}

void PhysicsWorld::Leave(Collider& collider) {
  Unplace(collider);
  simulation.Release(collider);
  // The slot is emptied and not erased, because the others remember their places by number. Places
  // count from 1, hence the - 1.
  if (size_t at = collider.placed_->queued) queued_[at - 1] = nullptr;
  if (collider.placed_->changed) std::erase(changed_, &collider);
  collider.placed_ = nullptr;
}

void PhysicsWorld::Forget(const Collider& collider) {
  if (ignored.empty()) return;
  // A key holds one id in each half, so both halves are compared.
  std::erase_if(ignored, [&](uint64_t key) { return key >> 32 == collider.id_ || (key & 0xffffffff) == collider.id_; });
}

void PhysicsWorld::Queue(Collider& collider) {
  if (collider.placed_->queued) return;
  queued_.push_back(&collider);
  collider.placed_->queued = queued_.size();
}

// Logs the box of a solid in a ring; triggers are left out. Number 1030 goes to slot 6 of 1024.
void PhysicsWorld::NoteMove(const PlacedCollider& placed) {
  if (!placed.leaf || placed.leafOf != &solids) return;
  if (moves.empty()) moves.resize(MovesKept);
  moves[moveCount++ % MovesKept] = {placed.bounds, placed.collider->node().layer};
}

uint64_t Physics::MoveCount() { return PhysicsWorld::Now().moveCount; }

const Physics::Move* Physics::GetMove(uint64_t number) {
  const PhysicsWorld& world = PhysicsWorld::Now();
  // Older moves have been overwritten: at a count of 2000, number 976 can still be had and 975
  // gives null.
  return world.moveCount - number <= PhysicsWorld::MovesKept ? &world.moves[number % PhysicsWorld::MovesKept] : nullptr;
}

void PhysicsWorld::Unplace(Collider& collider) {
  PlacedCollider& placed = *collider.placed_;
  if (!placed.leaf) return;
  // Noted while leaf and bounds still stand, as both are cleared below. End takes the pair out of
  // touching, so the loop comes to its end.
  NoteMove(placed);
  while (!placed.touching.empty()) End(*placed.touching.back());
  simulation.Unplace(collider);
  placed.leafOf->remove(std::exchange(placed.leaf, nullptr));
  placed.bounds = {};
}

// Shapes the solid of a collider by its node's pose; false if there is nothing.
bool PhysicsWorld::Shape(Collider& collider) {
  PlacedCollider& placed = *collider.placed_;
  const Matrix4& pose = collider.node().world();
  if (!Finite(pose)) {
    // Warns once, and again only after the pose has been finite in between.
    if (!std::exchange(placed.lost, true))
      Log::Warning("[Physics] " + collider.node().name + " stands nowhere: its pose is no number");
    return false;
  }
  placed.lost = false;
  placed.pose = pose;
  placed.tree = nullptr;
  placed.mesh = nullptr;
  Vector3 center = collider.center_, size = collider.size_;
  // How much the pose stretches each axis of the node.
  Vector3 stretch{pose.Direction(Right).Length(), pose.Direction(Up).Length(), pose.Direction(Forward).Length()};
  switch (collider.kind_) {
    case Collider::Kind::None: return false;
    case Collider::Kind::Box: placed.solid = Solid::Box(pose, center, size); break;
    case Collider::Kind::Ball:
      // A ball can't become an ellipsoid, so the largest stretch counts: radius 0.5 under a
      // stretch of 1, 2, 1 becomes 1.
      placed.solid = Solid::Ball(pose.Point(center), size.x * std::max({stretch.x, stretch.y, stretch.z}));
      break;
    case Collider::Kind::Mover:
    case Collider::Kind::Capsule: {
      int axis = collider.axis_;
      Vector3 along;
      along[axis] = 1;
      float radius = size.x * std::max(stretch[(axis + 1) % 3], stretch[(axis + 2) % 3]);
      // The height includes the round ends: height 2 with radius 0.5 leaves a half line of 0.5. A
      // capsule lower than it is wide becomes a ball.
      float half = std::max(size.y * stretch[axis] / 2 - radius, 0.0f);
      // People stay upright, however their node is turned.
      Vector3 line = collider.kind_ == Collider::Kind::Mover ? Up : pose.Direction(along).Unit();
      placed.solid = Solid::Capsule(pose.Point(center), line * half, radius);
      break;
    }
    case Collider::Kind::Convex: {
      const Hull* hull = collider.mesh_ ? collider.mesh_->Convex() : nullptr;
      if (!hull) return false;
      placed.solid = Solid::Of(*hull, pose);
      placed.mesh = collider.mesh_;
      break;
    }
    case Collider::Kind::Hollow: {
      placed.tree = collider.mesh_ ? collider.mesh_->Hollow() : nullptr;
      if (!placed.tree) return false;
      placed.mesh = collider.mesh_;
      placed.back = pose.Inverse();
      placed.bounds = placed.tree->bounds().Transformed(pose);
      return true;
    }
  }
  placed.bounds = placed.solid.bounds();
  return std::isfinite(placed.bounds.size().LengthSquared());
}

void PhysicsWorld::Place(Collider& collider) {
  PlacedCollider& placed = *collider.placed_;
  // The old box must be noted before Shape overwrites it; the new one follows below, so the log
  // has both the place left and the place taken.
  NoteMove(placed);
  if (!Shape(collider)) {
    Unplace(collider);
    return;
  }
  btDbvt& tree = collider.trigger_ ? triggers : solids;
  // Whether it is a trigger may have changed since it was placed, and a leaf can only be updated
  // in the tree that holds it.
  if (placed.leaf && placed.leafOf != &tree) placed.leafOf->remove(std::exchange(placed.leaf, nullptr));
  placed.leafOf = &tree;
  btDbvtVolume volume = Volume(placed.bounds);
  if (placed.leaf) {
    tree.update(placed.leaf, volume, 0.03f);  // with some room, so that small moves cost nothing
  } else {
    placed.leaf = tree.insert(volume, &placed);
  }
  NoteMove(placed);
  simulation.Place(collider);
  placed.reshaped = false;
  if (!std::exchange(placed.changed, true)) changed_.push_back(&collider);
}

void PhysicsWorld::Synchronize() {
  if (!queued_.empty()) {
    for (size_t i = 0; i < queued_.size(); ++i) {  // who reads the log may add more
      if (!queued_[i]) continue;
      // Cleared before Place, so that the collider can be queued again while it is being placed.
      queued_[i]->placed_->queued = 0;
      Place(*queued_[i]);
    }
    queued_.clear();
  }
  simulation.Synchronize();
}

// The order matters: moves are taken over before the simulation runs, and what it moved before
// contacts are sought. The step number rises first, because Found stamps pairs with it and
// TellContacts ends by it.
void PhysicsWorld::Step() {
  Synchronize();
  ++step_;
  if (simulation.Step(Clock::Step())) Synchronize();
  simulation.FindContacts();
  for (Mover* mover : movers) mover->FindContacts();
  FindTriggers();
  TellContacts();
}

// ---- who touches whom

uint64_t PhysicsWorld::Key(const Collider& one, const Collider& other) {
  uint32_t a = one.id_, b = other.id_;
  return static_cast<uint64_t>(std::min(a, b)) << 32 | std::max(a, b);
}

bool PhysicsWorld::Ignored(const Collider& one, const Collider& other) const {
  return !ignored.empty() && ignored.contains(Key(one, other));
}

bool PhysicsWorld::Overlap(const Solid& solid, const Bounds& bounds, const PlacedCollider& other) {
  if (!bounds.Meets(other.bounds)) return false;
  auto touch = [&solid](const Solid& one) {
    SolidGap gap = Between(solid, one, 0);
    return gap.deep || gap.distance <= 0;
  };
  if (!other.tree) return touch(other.solid);
  // The callback answers false at the first triangle that touches, which ends the search; a search
  // that was cut short is an overlap.
  return !other.tree->Within(bounds.Transformed(other.back), [&](uint32_t triangle) {
    auto corners = other.tree->Corners(triangle);
    return !touch(
        Solid::Triangle(other.pose.Point(corners[0]), other.pose.Point(corners[1]), other.pose.Point(corners[2])));
  });
}

bool PhysicsWorld::Overlap(const PlacedCollider& one, const PlacedCollider& other) {
  // Two hollow colliders never overlap here. With one hollow, the convex one is always the solid
  // that gets tested.
  if (one.tree) return !other.tree && Overlap(other.solid, other.bounds, one);
  return Overlap(one.solid, one.bounds, other);
}

// Adds a pair or marks a known one as seen in this step. The pointers in touching stay valid when
// the map grows, since an unordered_map doesn't move its elements.
void PhysicsWorld::Found(Collider& one, Collider& other, bool trigger, Vector3 point, Vector3 normal) {
  auto [at, fresh] = pairs.try_emplace(Key(one, other));
  TouchingPair& pair = at->second;
  if (fresh) {
    pair = {at->first, Own<Collider>(one), Own<Collider>(other), point, normal, trigger, step_, step_};
    one.placed_->touching.push_back(&pair);
    other.placed_->touching.push_back(&pair);
    return began_.push_back(pair);
  }
  if (!trigger) {
    pair.point = point;
    // The normal points towards the pair's first collider, so it is turned if the two come in the
    // other order this time.
    pair.normal = pair.first == &one ? normal : -normal;
  }
  pair.trigger = trigger;
  pair.seen = step_;
}

// Only what has moved or changed since the last step can have come or gone.
void PhysicsWorld::FindTriggers() {
  auto feels = [](const Collider& collider) { return collider.body() || collider.kind() == Collider::Kind::Mover; };
  for (Collider* one : changed_) {
    PlacedCollider& placed = *one->placed_;
    if (!placed.there() || (one->trigger_ && placed.tree)) continue;
    bool own = feels(*one);
    auto look = [&](Collider& other) {
      const PlacedCollider& against = *other.placed_;
      // At least one of the two needs a body or must be a Mover, and parts of one body don't
      // trigger each other.
      if (&other == one || (!own && !feels(other)) || (placed.body && placed.body == against.body)) return true;
      if ((other.trigger_ && against.tree) || !one->Meets(other) || !Overlap(placed, against)) return true;
      Found(*one, other, true);
      return true;
    };
    if (one->trigger_) {
      Within(placed.bounds, {Physics::Filter::All, Physics::Filter::Count}, look);
    } else {
      // A solid looks for triggers only. If both have changed the pair is found twice, which
      // merely marks it again.
      Within(placed.bounds, {Physics::Filter::All, Physics::Filter::Count},
             [&](Collider& other) { return !other.trigger_ || look(other); });
    }
  }
}

void PhysicsWorld::End(TouchingPair& pair) {
  std::erase(pair.first->placed_->touching, &pair);
  std::erase(pair.second->placed_->touching, &pair);
  ended_.push_back(std::move(pair));
  // The key is read from the moved pair, as the one in the map is destroyed by this call.
  pairs.erase(ended_.back().key);
}

// Contacts end only where something has moved or changed: the others are not even looked at.
void PhysicsWorld::TellContacts() {
  for (Collider* collider : changed_) {
    collider->placed_->changed = false;
    std::vector<TouchingPair*>& touching = collider->placed_->touching;
    // Backwards, because End erases the entry from this very list.
    for (size_t i = touching.size(); i-- > 0;) {
      if (touching[i]->seen != step_) End(*touching[i]);
    }
  }
  changed_.clear();
  if (listeners > 0) {
    for (const auto& [key, pair] : pairs) {
      // Copied out of the map, since handlers may end pairs while they are being told.
      if (pair.begun != step_) stays_.push_back(pair);
    }
  }
  auto tell = [this](std::vector<TouchingPair>& told, Event<const Contact&> Contacts::* event) {
    telling_.swap(told);  // what ends through a handler is told at the next step
    for (size_t i = 0; listeners > 0 && i < telling_.size(); ++i) Tell(telling_[i], event);
    telling_.clear();
  };
  tell(ended_, &Contacts::ended);
  tell(began_, &Contacts::began);
  tell(stays_, &Contacts::stays);
}

void PhysicsWorld::Tell(const TouchingPair& pair, Event<const Contact&> Contacts::* event) {
  // Each side is told from its own view, with the normal towards itself.
  for (bool swapped : {false, true}) {
    Collider &own = swapped ? *pair.second : *pair.first, &other = swapped ? *pair.first : *pair.second;
    if (!own.ActiveAndEnabled()) continue;
    Contact contact{own, other, other.body(), pair.trigger, pair.point, swapped ? -pair.normal : pair.normal};
    auto tell = [&](const Node& node) {
      Contacts* contacts = node.Get<Contacts>();
      if (!contacts || !contacts->ActiveAndEnabled()) return;
      try {
        (contacts->*event)(contact);
      } catch (...) {
        LogEscaped("A contact's handler", std::current_exception());
      }
    };
    Body* body = own.body();
    tell(own.node());
    // The first handler may have taken the body away, so it is asked for again before its node is
    // told. A body on the collider's own node isn't told twice.
    if (body && own.body() == body && &body->node() != &own.node()) tell(body->node());
  }
}

// While the count is zero, TellContacts gathers no staying pairs and calls no handlers.
void Contacts::OnEnable() { ++PhysicsWorld::Now().listeners; }
void Contacts::OnDisable() { --PhysicsWorld::Now().listeners; }
