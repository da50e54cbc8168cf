#pragma once
#include <memory>
#include <vector>

#include "base/Math.h"

class Body;
class Collider;
class btCollisionObject;
class btCollisionShape;
class btCompoundShape;
class btRigidBody;

// The data that the physics library keeps of a collider.
struct SimulatedCollider {
  SimulatedCollider();
  ~SimulatedCollider();
  std::unique_ptr<btCollisionShape> shape;
  std::unique_ptr<btCollisionObject> object;  // of those that don't move with a free body
  Matrix4 stretch;                            // what its shape was made for
  Vector3 offset;                             // of the shape from the node, in the node's turned space
  Quaternion turn;
};

struct PlacedBody {
  PlacedBody();
  ~PlacedBody();
  std::unique_ptr<btRigidBody> rigid;
  std::unique_ptr<btCompoundShape> compound;
  std::vector<Collider*> parts;  // solid and convex
  std::vector<Vector3> places;   // of the parts, as the shape was made
  std::vector<Quaternion> turns;
  Vector3 frame;  // of the rigid body, from the node
  Quaternion frameTurn;
  Vector3 before, after;  // its last two places, for smooth motion
  Quaternion beforeTurn, afterTurn;
  float thickness = 0;  // half its smallest side
  bool grown = false;   // it has got another part since the last step
  bool rebuild = true, moved = true, queued = false, free = false, smoothing = false;
};

// The moving bodies and what they bump into. Internal to this folder; the library behind it shows nowhere else.
class BodySimulation {
 public:
  BodySimulation();
  ~BodySimulation();

  void Join(Body& body);
  void Leave(Body& body);
  void Queue(Body& body);
  void Wake(Body& body);
  void Place(Collider& collider);  // after it has moved or changed
  void Unplace(Collider& collider);
  void Release(Collider& collider);  // from the body it belonged to
  void Forget(Collider& collider);   // its contacts, since others are ignored now
  void WakeAround(const Bounds& box);
  void Synchronize();        // bodies that others have put somewhere
  bool Step(float seconds);  // false if nothing moves
  void FindContacts();
  void ShowSmooth(float rest);  // between two steps, from 0 to 1
  void SetGravity(Vector3 gravity);
  Vector3 gravity() const { return gravity_; }

  bool writing = false;  // it is we who move nodes now

 private:
  struct Library;
  void Rebuild(Body& body);
  void PutWhereItsNodeIs(Body& body);
  void WriteBack(Body& body);
  void HoldBack(Body& body, Vector3 from);
  void Remove(Body& body);
  std::unique_ptr<Library> library_;
  std::vector<Body*> bodies_, queued_, smoothing_;
  Vector3 gravity_{0, -9.81f, 0};
  bool disturbed_ = false, active_ = false;
};
