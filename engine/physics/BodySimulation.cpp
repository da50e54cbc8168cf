/*
 * Runs bodies and colliders in a Bullet world and keeps the scene's nodes in step with it. `Place`
 * gives a collider its shape and makes it either a part of a body or an object of its own,
 * `Synchronize` builds and moves the queued bodies, `Step` advances them and writes their poses to
 * the nodes, and `FindContacts` reports who touches. Bullet holds plain pointers to shapes, so
 * users must let go before a shape is destroyed. Resting bodies are left alone, which is why
 * changes around them have to wake them explicitly.
 */
#include "engine/physics/BodySimulation.h"

#include <BulletCollision/CollisionDispatch/btCompoundCollisionAlgorithm.h>
#include <BulletCollision/CollisionDispatch/btCompoundCompoundCollisionAlgorithm.h>
#include <BulletCollision/CollisionShapes/btConcaveShape.h>
#include <BulletCollision/CollisionShapes/btTriangleShape.h>
#include <btBulletDynamicsCommon.h>

#include "engine/physics/PhysicsWorld.h"
#include "engine/shapes/MeshShape.h"

extern btScalar gDeactivationTime;

namespace {

constexpr float Margin = 0.001f;
constexpr size_t ManyParts = 1000;
// The order counts: `FindContacts` takes all below `Settled` as resting, also Bullet's default of
// -1 for objects that never got a number.
enum : int { Rests, Settled, Moved };  // a rigid body's number: what it did in the last step

btVector3 ToBullet(Vector3 v) { return {v.x, v.y, v.z}; }
Vector3 FromBullet(const btVector3& v) { return {v.x(), v.y(), v.z()}; }
btTransform ToBullet(Vector3 place, Quaternion turn) {
  return btTransform({turn.x, turn.y, turn.z, turn.w}, ToBullet(place));
}
Quaternion RotationOf(const btTransform& pose) {
  btQuaternion turn = pose.getRotation();
  return {turn.x(), turn.y(), turn.z(), turn.w()};
}

// The triangles of a hollow mesh, straight from its tree.
struct MeshSurface final : btConcaveShape {
  const std::shared_ptr<const MeshShape> mesh;  // the collider may have another one by now
  const TriangleTree& tree;
  // `pose` brings corners from the mesh to the object's space and holds its scaling; `back` brings
  // Bullet's search boxes the other way.
  Matrix4 pose, back;
  bool mirrored;

  MeshSurface(std::shared_ptr<const MeshShape> itsMesh, const TriangleTree& tree, const Matrix4& pose)
      : mesh(std::move(itsMesh)), tree(tree), pose(pose), back(pose.Inverse()), mirrored(pose.Determinant3() < 0) {
    m_shapeType = FAST_CONCAVE_MESH_PROXYTYPE;
    m_collisionMargin = Margin;
  }
  void processAllTriangles(btTriangleCallback* callback, const btVector3& min, const btVector3& max) const override {
    tree.Within(Bounds{FromBullet(min), FromBullet(max)}.Transformed(back), [&](uint32_t triangle) {
      auto corners = tree.Corners(triangle);
      btVector3 world[3];
      // A mirroring pose would turn the triangles inside out, so their corners are then passed in
      // the order 2, 1, 0.
      for (size_t i = 0; i < 3; ++i) world[i] = ToBullet(pose.Point(corners[mirrored ? 2 - i : i]));
      // The number passed here returns as the index in `Smooth`, which tells by it which triangle
      // was met.
      callback->processTriangle(world, 0, static_cast<int>(triangle));
      return true;
    });
  }
  void getAabb(const btTransform& at, btVector3& min, btVector3& max) const override {
    Bounds box = tree.bounds().Transformed(pose);
    btTransformAabb(ToBullet(box.min), ToBullet(box.max), Margin, at, min, max);
  }
  // Ignored, as the scaling is already in `pose`.
  void setLocalScaling(const btVector3&) override {}
  const btVector3& getLocalScaling() const override {
    static const btVector3 one(1, 1, 1);
    return one;
  }
  void calculateLocalInertia(btScalar, btVector3& inertia) const override { inertia.setZero(); }
  const char* getName() const override { return "MeshSurface"; }
};

// The library looks at each triangle alone and stumbles over the seams between them. Where the surface goes on
// beside the point that was met, there is a nearer one: the point is moved out of reach, and so dropped.
bool Smooth(btManifoldPoint& point, const btCollisionObjectWrapper* one, int, int first,
            const btCollisionObjectWrapper* other, int, int second) {
  // During the test the wrapper shows a single triangle, while its object still has the whole mesh
  // as shape. Either side of the pair can be the mesh, and both are handled.
  bool onSecond = other->getCollisionShape()->getShapeType() == TRIANGLE_SHAPE_PROXYTYPE;
  const btCollisionObjectWrapper* surface = onSecond ? other : one;
  const btCollisionObject* object = surface->getCollisionObject();
  if (surface->getCollisionShape()->getShapeType() != TRIANGLE_SHAPE_PROXYTYPE ||
      object->getCollisionShape()->getShapeType() != FAST_CONCAVE_MESH_PROXYTYPE) {
    return false;
  }
  const btVector3* corners = static_cast<const btTriangleShape*>(surface->getCollisionShape())->m_vertices1;
  const btMatrix3x3& turn = object->getWorldTransform().getBasis();
  // Bullet's normal points from the second object to the first. Here it is turned into the mesh's
  // space and made to point from the surface to whatever touches it.
  Vector3 away = FromBullet(turn.transpose() * point.m_normalWorldOnB) * (onSecond ? 1.0f : -1.0f);
  Vector3 normal = FromBullet((corners[1] - corners[0]).cross(corners[2] - corners[0])).Unit();
  // The order of corners doesn't say which side was met, so the normal is taken towards the
  // contact.
  if (Dot(normal, away) < 0) normal = -normal;
  // Within about 0.8 degrees of the triangle's own normal the contact is on its face, and there is
  // no seam to correct.
  if (Dot(normal, away) > 0.9999f) return false;
  Vector3 at = FromBullet(object->getWorldTransform().inverse() *
                          (onSecond ? point.m_positionWorldOnB : point.m_positionWorldOnA));
  const auto& mesh = *static_cast<const MeshSurface*>(object->getCollisionShape());
  constexpr Vector3 Near{0.0005f, 0.0005f, 0.0005f};
  // Looks for another triangle at the same point that rises towards the touching body, by more
  // than about 0.6 degrees. Such a corner ends the search with false, which here means that the
  // surface goes on.
  bool goesOn = !mesh.tree.Within(Bounds{at - Near, at + Near}.Transformed(mesh.back), [&](uint32_t triangle) {
    if (static_cast<int>(triangle) == (onSecond ? second : first)) return true;
    for (Vector3 corner : mesh.tree.Corners(triangle)) {
      if (Dot((mesh.pose.Point(corner) - at).Unit(), away) > 0.01f) return false;
    }
    return true;
  });
  if (!goesOn) return false;
  // Bullet works out the distance again from the local points when it refreshes its contacts. So
  // the local point is shifted by a whole unit too: with the distance alone changed, the contact
  // would come back.
  btVector3 gone = turn.transpose() * point.m_normalWorldOnB;
  onSecond ? point.m_localPointB -= gone : point.m_localPointA += gone;
  point.setDistance(1);
  return true;
}

// `Place` sets this pointer. The compound and empty shapes of bodies have none and give null.
Collider* ColliderOf(const btCollisionShape* shape) { return static_cast<Collider*>(shape->getUserPointer()); }

// The library meets flat sides better once it has looked for them. That takes a while, and most shapes never meet one:
// only those that something comes near to are looked at.
bool KnowSides(const btCollisionShape* one, const btCollisionShape* other) {
  constexpr int MostCorners = 64;
  for (const btCollisionShape* shape : {one, other}) {
    if (shape->getShapeType() != BOX_SHAPE_PROXYTYPE && shape->getShapeType() != CONVEX_HULL_SHAPE_PROXYTYPE) continue;
    auto* solid = const_cast<btPolyhedralConvexShape*>(static_cast<const btPolyhedralConvexShape*>(shape));
    // The sides are kept in the shape, so each is examined once. Beyond 64 corners it is left out,
    // and the shape is met without them.
    if (!solid->getConvexPolyhedron() && solid->getNumVertices() <= MostCorners) solid->initializePolyhedralFeatures();
  }
  // Always true: as a callback for pairs it prepares the shapes and refuses nothing.
  return true;
}

bool Meet(const btCollisionShape* one, const btCollisionShape* other) {
  const Collider *first = ColliderOf(one), *second = ColliderOf(other);
  // A shape without a collider has nobody to ask and passes here.
  return (!first || !second || first->Meets(*second)) && KnowSides(one, other);
}

struct Dispatcher final : btCollisionDispatcher {
  using btCollisionDispatcher::btCollisionDispatcher;
  bool needsCollision(const btCollisionObject* one, const btCollisionObject* other) override {
    return btCollisionDispatcher::needsCollision(one, other) &&
           Meet(one->getCollisionShape(), other->getCollisionShape());
  }
};

// For a compound the index names the child that was met. For a single shape it may be a triangle's
// number and is ignored.
Collider* PartOf(const btCollisionObject* object, int index) {
  const btCollisionShape* shape = object->getCollisionShape();
  if (!shape->isCompound()) return ColliderOf(shape);
  auto* compound = static_cast<const btCompoundShape*>(shape);
  return index >= 0 && index < compound->getNumChildShapes() ? ColliderOf(compound->getChildShape(index)) : nullptr;
}

// The limit is squared: it stands for a distance of 0.0002.
bool Near(Vector3 a, Vector3 b) { return (a - b).LengthSquared() < 4e-8f; }
// A quaternion and its negative are the same turn, hence the absolute value. The limit allows
// about 0.07 degrees.
bool Near(Quaternion a, Quaternion b) { return std::abs(Dot(a, b)) > 1 - 2e-7f; }

}  // namespace

SimulatedCollider::SimulatedCollider() = default;
SimulatedCollider::~SimulatedCollider() = default;
PlacedBody::PlacedBody() = default;
PlacedBody::~PlacedBody() = default;

// The order of the members matters: each is built after those it points to and destroyed before
// them, so the world goes before its solver, broadphase and dispatcher.
struct BodySimulation::Library {
  btDefaultCollisionConfiguration configuration;
  Dispatcher dispatcher{&configuration};
  btDbvtBroadphase broadphase;
  btSequentialImpulseConstraintSolver solver;
  btDiscreteDynamicsWorld world{&dispatcher, &broadphase, &solver, &configuration};
  btEmptyShape nothing;
};

BodySimulation::BodySimulation() : library_(std::make_unique<Library>()) {
  // These hooks and the sleeping time are globals of Bullet: they hold for every world in the
  // process.
  gCompoundChildShapePairCallback = Meet;
  gCompoundCompoundChildShapePairCallback = KnowSides;
  gContactAddedCallback = Smooth;
  gDeactivationTime = 0.5f;
  // Bullet then refreshes only the boxes of active objects. Whoever moves a sleeping one has to
  // call `updateSingleAabb`.
  library_->world.setForceUpdateAllAabbs(false);
  library_->world.setGravity(ToBullet(gravity_));
}

BodySimulation::~BodySimulation() = default;

void BodySimulation::SetGravity(Vector3 gravity) {
  gravity_ = gravity;
  library_->world.setGravity(ToBullet(gravity));
  // The world hands new gravity only to bodies that are awake. The rebuild gives it to the
  // sleeping ones as well.
  for (Body* body : bodies_) body->Rejoin();
}

// ---- bodies

void BodySimulation::Join(Body& body) {
  body.placed_ = std::make_unique<PlacedBody>();
  bodies_.push_back(&body);
  Queue(body);
}

void BodySimulation::Leave(Body& body) {
  // Done while the rigid body is still there. The lists hold plain pointers, so the body has to be
  // out of all three before its owner drops `placed_`.
  Remove(body);
  std::erase(bodies_, &body);
  if (body.placed_->queued) std::erase(queued_, &body);
  if (body.placed_->smoothing) std::erase(smoothing_, &body);
}

void BodySimulation::Remove(Body& body) {
  if (!body.placed_->rigid) return;
  btVector3 min, max;
  // The box is read before the removal, to wake what leaned on the body or lay on it.
  body.placed_->rigid->getAabb(min, max);
  library_->world.removeRigidBody(body.placed_->rigid.get());
  WakeAround({FromBullet(min), FromBullet(max)});
}

void BodySimulation::Queue(Body& body) {
  if (std::exchange(body.placed_->queued, true)) return;
  queued_.push_back(&body);
}

void BodySimulation::Wake(Body& body) {
  if (!body.placed_->rigid->isStaticOrKinematicObject()) body.placed_->rigid->activate(true);
  // Makes the next `Step` run even if no body was active after the last.
  disturbed_ = true;
}

void BodySimulation::Synchronize() {
  // Returning false keeps a body queued. With 1200 parts and a new one since the last call,
  // `grown` is cleared and the body waits; if none has come by the next call, it is built.
  std::erase_if(queued_, [this](Body* body) {
    PlacedBody& placed = *body->placed_;
    // One of very many parts gets them in the course of frames: it is put together once they are all there.
    if (std::exchange(placed.grown, false) && placed.rigid && placed.parts.size() > ManyParts) return false;
    placed.queued = false;
    if (placed.rebuild) Rebuild(*body);
    // Only for bodies that were moved and not rebuilt: `Rebuild` puts them in place itself and
    // clears the flag.
    if (placed.moved) PutWhereItsNodeIs(*body);
    return true;
  });
}

void BodySimulation::Rebuild(Body& body) {
  PlacedBody& placed = *body.placed_;
  // `free` tells what the existing rigid body was, while `kinematic_` may already hold the new
  // setting. A formerly free one passes on its real speeds; otherwise the stored ones count.
  bool wasFree = placed.rigid && placed.free;
  Vector3 velocity = wasFree ? FromBullet(placed.rigid->getLinearVelocity()) : body.velocity_;
  Vector3 spin = wasFree ? FromBullet(placed.rigid->getAngularVelocity()) : body.spin_;
  // Has to be read before `Remove`, which wakes everything around the body and may wake the body
  // itself, and before `moved` is set below.
  bool asleep = placed.rigid && wasFree && !placed.rigid->isActive() && !placed.moved;
  Remove(body);
  placed.rebuild = false;
  placed.moved = true;
  placed.free = !body.kinematic_;

  Quaternion back = body.node().rotation().Inverse();
  Vector3 place = body.node().position(), middle;
  size_t count = placed.parts.size();
  placed.places.resize(count);
  placed.turns.resize(count);
  float volumes = 0;
  Bounds box;
  for (size_t i = 0; i < count; ++i) {
    const Collider& part = *placed.parts[i];
    const SimulatedCollider& simulated = part.placed_->simulated;
    Quaternion turn = part.node().rotation();
    // Places and turns are relative to the body's node but without its scale, which is already in
    // the shapes.
    placed.places[i] = back * (part.node().position() + turn * simulated.offset - place);
    placed.turns[i] = back * turn * simulated.turn;
    btVector3 min, max;
    simulated.shape->getAabb(ToBullet(placed.places[i], placed.turns[i]), min, max);
    Bounds own{FromBullet(min), FromBullet(max)};
    Vector3 size = own.size();
    // The box around a part stands in for its volume. The lower limit keeps flat parts in the
    // count and the sum above zero.
    float volume = std::max(size.x * size.y * size.z, 1e-9f);
    middle += own.center() * volume;
    volumes += volume;
    box.Add(own);
  }
  Vector3 size = box.size();
  placed.thickness = std::min({size.x, size.y, size.z}) / 2;

  // A body without parts still needs a shape in Bullet, and gets the empty one.
  btCollisionShape* shape = &library_->nothing;
  placed.frame = {};
  placed.frameTurn = {};
  std::unique_ptr<btCompoundShape> compound;
  // A single part is used directly, without a compound: the rigid body then sits at the part's own
  // pose, and `frame` remembers how that differs from the node's.
  if (count == 1) {
    shape = placed.parts[0]->placed_->simulated.shape.get();
    placed.frame = placed.places[0];
    placed.frameTurn = placed.turns[0];
  } else if (count > 1) {
    // Bullet takes a rigid body's origin for its centre of mass, so the parts are placed around
    // their common middle. Volumes of 3 at x = 0 and 1 at x = 4 put it at x = 1.
    placed.frame = middle / volumes;
    compound = std::make_unique<btCompoundShape>();
    for (size_t i = 0; i < count; ++i) {
      compound->addChildShape(ToBullet(placed.places[i] - placed.frame, placed.turns[i]),
                              placed.parts[i]->placed_->simulated.shape.get());
    }
    shape = compound.get();
  }
  // Bullet expects a mass of 0 for whatever forces don't move.
  float mass = body.kinematic_ ? 0 : body.mass_;
  // Stays in use for a body without parts, because the empty shape can't compute an inertia: a
  // mass of 2 gets 0.2 around each axis.
  btVector3 inertia(mass * 0.1f, mass * 0.1f, mass * 0.1f);
  if (mass > 0 && count > 0) shape->calculateLocalInertia(mass, inertia);
  btRigidBody::btRigidBodyConstructionInfo info(mass, nullptr, shape, inertia);
  info.m_friction = 0.775f;  // two of them multiplied make 0.6
  info.m_angularDamping = 0.05f;
  info.m_linearSleepingThreshold = 0.06f;
  info.m_angularSleepingThreshold = 0.12f;
  // Destroys the previous rigid body, which may still point to the old compound. That one is
  // replaced only on the next line.
  placed.rigid = std::make_unique<btRigidBody>(info);
  placed.compound = std::move(compound);
  btRigidBody& rigid = *placed.rigid;
  if (body.kinematic_) {
    rigid.setCollisionFlags(rigid.getCollisionFlags() | btCollisionObject::CF_KINEMATIC_OBJECT);
  } else {
    // A locked axis gets the factor 0, so forces and impacts have no effect along it.
    auto open = [&](int lock) { return body.locks_ & lock ? 0.0f : 1.0f; };
    rigid.setLinearFactor({open(Body::PositionX), open(Body::PositionY), open(Body::PositionZ)});
    rigid.setAngularFactor({open(Body::RotationX), open(Body::RotationY), open(Body::RotationZ)});
    rigid.setLinearVelocity(ToBullet(velocity));
    rigid.setAngularVelocity(ToBullet(spin));
    // Has to be set before the body is added, since Bullet hands out the world's gravity at that
    // moment.
    if (!body.gravity_) rigid.setFlags(rigid.getFlags() | BT_DISABLE_WORLD_GRAVITY);
  }
  PutWhereItsNodeIs(body);
  library_->world.addRigidBody(&rigid);
  // A body that slept and wasn't moved goes on sleeping, so that a new setting alone doesn't stir
  // it.
  if (asleep) rigid.forceActivationState(ISLAND_SLEEPING);
}

void BodySimulation::PutWhereItsNodeIs(Body& body) {
  PlacedBody& placed = *body.placed_;
  // Cleared even if the pose turns out not to be finite: such a move is ignored, and the body
  // stays put until the next one.
  placed.moved = false;
  Quaternion turn = body.node().rotation().Unit();
  Vector3 place = body.node().position();
  if (!std::isfinite(place.x + place.y + place.z + turn.x + turn.y + turn.z + turn.w)) return;
  // Both ends are set, so `ShowSmooth` doesn't glide from the old place to the new.
  placed.before = placed.after = place;
  placed.beforeTurn = placed.afterTurn = turn;
  btTransform pose = ToBullet(place + turn * placed.frame, turn * placed.frameTurn);
  btRigidBody& rigid = *placed.rigid;
  // A kinematic body pushes others as fast as it moves; one that is put far away pushes nobody.
  bool far =
      !body.kinematic_ || !rigid.isInWorld() || (rigid.getWorldTransform().getOrigin() - pose.getOrigin()).length() > 1;
  rigid.setWorldTransform(pose);
  // Bullet derives a kinematic body's speed from the way between these two poses. Making them
  // equal gives none: a move of 0.5 pushes, one of 1.5 doesn't.
  if (far) rigid.setInterpolationWorldTransform(pose);
  disturbed_ = true;
  // During `Rebuild` the body isn't in the world yet, and there is no box to refresh.
  if (!rigid.isInWorld()) return;
  btVector3 min, max;
  rigid.getAabb(min, max);
  rigid.forceActivationState(ACTIVE_TAG);
  rigid.setDeactivationTime(0);
  library_->world.updateSingleAabb(&rigid);
  if (body.kinematic_) WakeAround({FromBullet(min), FromBullet(max)});
}

void BodySimulation::WriteBack(Body& body) {
  PlacedBody& placed = *body.placed_;
  const btTransform& pose = placed.rigid->getWorldTransform();
  // Undoes what `PutWhereItsNodeIs` does: first the shape's own turn is taken off, then the
  // offset, turned as the node is.
  Quaternion turn = (RotationOf(pose) * placed.frameTurn.Inverse()).Unit();
  Vector3 place = FromBullet(pose.getOrigin()) - turn * placed.frame;
  // The last two poses are kept for `ShowSmooth` to blend.
  placed.before = placed.after;
  placed.beforeTurn = placed.afterTurn;
  placed.after = place;
  placed.afterTurn = turn;
  if (body.smooth && !std::exchange(placed.smoothing, true)) smoothing_.push_back(&body);
  Node& node = body.node();
  // While this is set, `Body::OnMoved` and `WakeAround` do nothing, so the simulation doesn't
  // react to its own result.
  writing = true;
  if (!node.parent()) {
    node.SetLocalPose(place, turn, node.localScale());
  } else {
    node.SetPosition(place);
    node.SetRotation(turn);
  }
  node.world();  // so that the next move is noticed
  writing = false;
}

// `rest` is the share of the way from the last pose but one to the last: 0.25 shows a quarter of
// it. Only the nodes are changed: the rigid bodies and the stored poses stay as the step left
// them.
void BodySimulation::ShowSmooth(float rest) {
  if (smoothing_.empty()) return;
  writing = true;
  for (Body* body : smoothing_) {
    PlacedBody& placed = *body->placed_;
    body->node().SetPosition(Lerp(placed.before, placed.after, rest));
    body->node().SetRotation(Slerp(placed.beforeTurn, placed.afterTurn, rest));
    body->node().world();
  }
  writing = false;
}

// ---- colliders

void BodySimulation::Place(Collider& collider) {
  PlacedCollider& placed = *collider.placed_;
  SimulatedCollider& simulated = placed.simulated;
  bool hollow = placed.tree, mover = collider.kind() == Collider::Kind::Mover;
  // Three ways lead on from here: solid colliders below a body become its parts, movers and hollow
  // ones below a kinematic body become kinematic objects, and the rest stand still.
  bool part = placed.body && !hollow && !mover;
  // Triggers have no shape here, nor do hollow meshes below a free body: Bullet's concave shapes
  // are meant for things that forces don't move.
  if (collider.trigger() || (hollow && placed.body && !placed.body->kinematic())) return Unplace(collider);

  // A mover stays upright, however its node is turned.
  Quaternion turn = mover ? Quaternion() : collider.node().rotation();
  Vector3 place = placed.pose.place();
  // What remains of the pose without place and turn, that is its scaling and shear. Only a change
  // of this, or of the collider's form, needs a new shape; moving and turning keep the old one.
  Matrix4 stretch = Matrix4::Pose({}, turn.Inverse()) * placed.pose;
  stretch.m[12] = stretch.m[13] = stretch.m[14] = 0;
  bool changed = placed.reshaped || !simulated.shape;
  for (size_t i = 0; i < 12 && !changed; ++i) changed = std::abs(stretch.m[i] - simulated.stretch.m[i]) > 1e-5f;
  if (changed) {
    std::unique_ptr<btCollisionShape> shape;
    const Solid& solid = placed.solid;
    simulated.offset = {};
    simulated.turn = {};
    Vector3 across = stretch.Point(collider.center());
    if (hollow) {
      shape = std::make_unique<MeshSurface>(placed.mesh, *placed.tree, stretch);
    } else if (solid.core == Solid::Core::Box) {
      simulated.offset = across;
      Vector3 half{solid.axes[0].Length(), solid.axes[1].Length(), solid.axes[2].Length()};
      // A box without height still gets a little thickness.
      half = Max(half, One * Margin);
      auto box = std::make_unique<btBoxShape>(ToBullet(half));
      box->setMargin(Margin);
      shape = std::move(box);
    } else if (solid.core == Solid::Core::Point) {
      simulated.offset = across;
      shape = std::make_unique<btSphereShape>(std::max(solid.radius, Margin));
    } else if (solid.core == Solid::Core::Line) {
      simulated.offset = across;
      // Bullet's capsule stands along its y axis and is turned to where the line points. A line
      // without length has no direction, so the turn is reset.
      simulated.turn = Quaternion::Between(Up, turn.Inverse() * solid.axes[0]);
      if (solid.axes[0] == Vector3{}) simulated.turn = {};
      // `axes[0]` reaches from the middle to one end, and Bullet wants the whole distance between
      // the centres of the two caps.
      shape = std::make_unique<btCapsuleShape>(std::max(solid.radius, Margin), solid.axes[0].Length() * 2);
    } else {
      // The library adds its margin around a hull.
      const Hull& hull = *solid.hull;
      Vector3 middle = hull.bounds.center();
      simulated.offset = stretch.Point(middle);
      auto made = std::make_unique<btConvexHullShape>();
      made->setMargin(Margin);
      for (Vector3 corner : hull.corners) {
        // Corners are drawn in by the margin that Bullet adds again: one at 0.5 from the middle
        // goes to 0.499 and ends at 0.5. Those nearer than twice the margin stay, as they would
        // shrink to almost nothing.
        Vector3 from = stretch.Point(corner) - simulated.offset;
        float length = from.Length();
        // The false puts off the bounding box, which is computed once after the last corner.
        made->addPoint(ToBullet(from * (length > Margin * 2 ? 1 - Margin / length : 1)), false);
      }
      made->recalcLocalAabb();
      shape = std::move(made);
    }
    shape->setUserPointer(&collider);
    simulated.stretch = stretch;
    // The object uses the old shape: remove it first.
    if (simulated.object) {
      library_->world.removeCollisionObject(simulated.object.get());
      simulated.object = nullptr;
    }
    if (placed.body && std::find(placed.body->placed_->parts.begin(), placed.body->placed_->parts.end(), &collider) !=
                           placed.body->placed_->parts.end()) {
      Remove(*placed.body);
      placed.body->placed_->rigid->setCollisionShape(&library_->nothing);
      placed.body->placed_->compound = nullptr;
      placed.body->Rejoin();
    }
    // Destroys the old shape, which is why this comes after its object has been taken out of the
    // world.
    simulated.shape = std::move(shape);
  }

  if (part) {
    PlacedBody& body = *placed.body->placed_;
    size_t at = static_cast<size_t>(std::find(body.parts.begin(), body.parts.end(), &collider) - body.parts.begin());
    if (at == body.parts.size()) {
      body.parts.push_back(&collider);
      // Tells `Synchronize` that more parts may be on their way.
      body.grown = true;
      placed.body->Rejoin();
    } else if (!body.rebuild && &collider.node() != &placed.body->node()) {
      Quaternion back = placed.body->node().rotation().Inverse();
      Vector3 now = back * (place + turn * simulated.offset - placed.body->node().position());
      // When the whole body moves, its parts keep their places in it but for rounding. Only a real
      // shift within the body is worth a rebuild.
      if (!Near(now, body.places[at]) || !Near(back * turn * simulated.turn, body.turns[at])) placed.body->Rejoin();
    }
    return;
  }
  btTransform pose = ToBullet(place + turn * simulated.offset, turn * simulated.turn);
  if (!simulated.object) {
    simulated.object = std::make_unique<btCollisionObject>();
    btCollisionObject& object = *simulated.object;
    object.setCollisionShape(simulated.shape.get());
    object.setFriction(0.775f);
    bool moves = mover || placed.body;
    // The material flag makes Bullet call `Smooth` for new contacts, which only hollow meshes
    // need.
    object.setCollisionFlags((moves ? btCollisionObject::CF_KINEMATIC_OBJECT : btCollisionObject::CF_STATIC_OBJECT) |
                             (hollow ? btCollisionObject::CF_CUSTOM_MATERIAL_CALLBACK : 0));
    object.setWorldTransform(pose);
    // The mask leaves out its own group, so things that don't move by themselves are never paired
    // with one another.
    library_->world.addCollisionObject(&object, btBroadphaseProxy::StaticFilter,
                                       btBroadphaseProxy::AllFilter ^ btBroadphaseProxy::StaticFilter);
    // Asleep from the start, so that `FindContacts` passes over its contacts with resting bodies.
    object.forceActivationState(ISLAND_SLEEPING);
  } else {
    btVector3 min, max;
    // The box at the old pose, for waking those who lose their support there. Those near the new
    // place are woken at the end.
    simulated.shape->getAabb(simulated.object->getWorldTransform(), min, max);
    WakeAround({FromBullet(min), FromBullet(max)});
    simulated.object->setWorldTransform(pose);
    // The object sleeps, so a step wouldn't refresh its box.
    library_->world.updateSingleAabb(simulated.object.get());
  }
  WakeAround(placed.bounds);
}

void BodySimulation::Unplace(Collider& collider) {
  PlacedCollider& placed = *collider.placed_;
  SimulatedCollider& simulated = placed.simulated;
  if (simulated.object) {
    btVector3 min, max;
    simulated.shape->getAabb(simulated.object->getWorldTransform(), min, max);
    library_->world.removeCollisionObject(simulated.object.get());
    simulated.object = nullptr;
    WakeAround({FromBullet(min), FromBullet(max)});
  }
  Release(collider);
  // Comes last, when neither an object nor a body's compound uses the shape any more.
  simulated.shape = nullptr;
}

void BodySimulation::Release(Collider& collider) {
  Body* body = collider.placed_->body;
  // A body that is being disabled has already given up `placed_` and needs no rebuild.
  if (!body || !body->placed_) return;
  PlacedBody& placed = *body->placed_;
  if (std::erase(placed.parts, &collider) == 0) return;
  Remove(*body);
  placed.rigid->setCollisionShape(&library_->nothing);
  placed.compound = nullptr;
  body->Rejoin();
}

void BodySimulation::Forget(Collider& collider) {
  const PlacedCollider& placed = *collider.placed_;
  btCollisionObject* object = placed.simulated.object.get();
  // A part has no object of its own, so the contacts of its whole body are dropped.
  if (!object && placed.body && placed.body->placed_) object = placed.body->placed_->rigid.get();
  // Without a broadphase handle it isn't in the world, and Bullet remembers nothing about it.
  if (!object || !object->getBroadphaseHandle()) return;
  library_->broadphase.getOverlappingPairCache()->cleanProxyFromPairs(object->getBroadphaseHandle(),
                                                                      &library_->dispatcher);
  WakeAround(placed.bounds);
}

void BodySimulation::WakeAround(const Bounds& box) {
  if (writing || box.Empty() || bodies_.empty()) return;
  // Resting things may lie a little apart, so the search goes slightly beyond the box.
  constexpr float Room = 0.05f;
  PhysicsWorld::Now().Within({box.min - One * Room, box.max + One * Room},
                             {Physics::Filter::All, Physics::Filter::Pass}, [this](Collider& collider) {
                               Body* body = collider.body();
                               if (body && body->placed_ && body->placed_->rigid && !body->kinematic()) Wake(*body);
                               return true;
                             });
}

// ---- steps

bool BodySimulation::Step(float seconds) {
  if (!active_ && !disturbed_) {
    // Nothing will move, so both poses are made equal: smooth bodies then show their final place
    // instead of swinging between the last two.
    for (Body* body : smoothing_) {
      PlacedBody& placed = *body->placed_;
      placed.before = placed.after;
      placed.beforeTurn = placed.afterTurn;
    }
    return false;
  }
  // Cleared before the step, so that what is disturbed from here on counts for the next one.
  disturbed_ = false;
  // With 0 substeps Bullet makes one step of exactly this length and keeps no remainder.
  library_->world.stepSimulation(seconds, 0);
  active_ = false;
  for (size_t i = 0; i < bodies_.size(); ++i) {
    Body& body = *bodies_[i];
    // Each body needs its rigid body here, so `Synchronize` has to run between `Join` and the next
    // step.
    PlacedBody& placed = *body.placed_;
    if (!placed.free) {
      // It has pushed; unless it is moved again it is at rest.
      if (placed.rigid->isActive()) {
        placed.rigid->setInterpolationWorldTransform(placed.rigid->getWorldTransform());
        placed.rigid->setLinearVelocity({0, 0, 0});
        placed.rigid->setAngularVelocity({0, 0, 0});
        placed.rigid->forceActivationState(ISLAND_SLEEPING);
      }
      continue;
    }
    bool moves = placed.rigid->isActive();
    active_ |= moves;
    // A body that falls asleep is `Settled` for one more step: `Moved`, then `Settled`, then
    // `Rests`. In that step it is still written back, so both smooth poses become equal, and its
    // contacts are still reported.
    placed.rigid->setUserIndex(moves ? Moved : placed.rigid->getUserIndex() == Moved ? Settled : Rests);
    if (placed.rigid->getUserIndex() == Rests) continue;
    // Before `WriteBack`, because `placed.after` still holds the pose of the step before.
    if (body.detection() != Body::Detection::Discrete) HoldBack(body, placed.after);
    WriteBack(body);
  }
  return true;
}

// A fast body must not jump over a wall: it stops where it would have met it.
void BodySimulation::HoldBack(Body& body, Vector3 from) {
  PlacedBody& placed = *body.placed_;
  btTransform pose = placed.rigid->getWorldTransform();
  Vector3 start = from + placed.afterTurn * placed.frame, way = FromBullet(pose.getOrigin()) - start;
  // The ball is well inside the body: a box of 1 by 1 by 0.4 has a thickness of 0.2 and a radius
  // of 0.1. A way shorter than the radius needs no search.
  float length = way.Length(), radius = placed.thickness * 0.5f;
  if (length < radius || radius <= 0) return;
  Solid ball = Solid::Ball(start, radius);
  Bounds reach = ball.bounds();
  reach.Add({reach.min + way, reach.max + way});
  std::optional<SurfacePoint> first;
  PhysicsWorld::Now().Within(reach, {Physics::Filter::All, Physics::Filter::Pass}, [&](Collider& collider) {
    const PlacedCollider& other = *collider.placed_;
    // Its own parts don't stop it, nor do free bodies: only what stands still or is kinematic.
    if (other.body == &body || (other.body && !other.body->kinematic())) return true;
    if (!placed.parts.empty() && !placed.parts[0]->Meets(collider)) return true;
    auto touch = PhysicsWorld::SweepOn(ball, way, other);
    if (touch && (!first || touch->distance < first->distance)) first = touch;
    return true;
  });
  if (!first) return;
  // The body's centre stops where the ball first touched: with a way of 2 and a touch at 0.5,
  // after a quarter of it.
  pose.setOrigin(ToBullet(start + way * (first->distance / length)));
  placed.rigid->setWorldTransform(pose);
  placed.rigid->setInterpolationWorldTransform(pose);
  Vector3 velocity = FromBullet(placed.rigid->getLinearVelocity());
  // Takes away only the speed into the surface: (3, -4, 0) on a floor with the normal (0, 1, 0)
  // becomes (3, 0, 0). Speed that already leads away is kept.
  placed.rigid->setLinearVelocity(ToBullet(velocity - first->normal * std::min(Dot(velocity, first->normal), 0.0f)));
}

void BodySimulation::FindContacts() {
  constexpr float Touching = 0.004f;
  PhysicsWorld& world = PhysicsWorld::Now();
  for (int i = 0; i < library_->dispatcher.getNumManifolds(); ++i) {
    const btPersistentManifold* manifold = library_->dispatcher.getManifoldByIndexInternal(i);
    auto rests = [](const btCollisionObject* object) {
      return !object->isActive() && object->getUserIndex() < Settled;
    };
    // Between two that rest nothing has changed, so the contact isn't reported again.
    if (rests(manifold->getBody0()) && rests(manifold->getBody1())) continue;
    for (int at = 0; at < manifold->getNumContacts(); ++at) {
      const btManifoldPoint& point = manifold->getContactPoint(at);
      // Bullet keeps points while there is still a gap, and wider gaps than this don't count as
      // touching.
      if (point.getDistance() > Touching) continue;
      Collider *one = PartOf(manifold->getBody0(), point.m_index0),
               *other = PartOf(manifold->getBody1(), point.m_index1);
      // Either is null if the shape that was met belongs to no collider. The normal points from
      // `other` to `one`.
      if (one && other)
        world.Found(*one, *other, false, FromBullet(point.getPositionWorldOnB()), FromBullet(point.m_normalWorldOnB));
    }
  }
}
