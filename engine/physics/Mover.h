#pragma once
#include "base/Event.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Walk.h"

// The upright capsule on which a person walks. It only goes where `Move` takes it: gravity and jumps are the
// caller's. To put it somewhere, hide or disable it, set the place, and bring it back.
class Mover final : public Collider {
 public:
  Mover();

  void SetShape(Vector3 center, float radius, float height);  // in the space of its node, with both ends
  float skin = 0.02f;                                         // what it keeps from everything
  float step = 0.3f;                                          // how high it climbs
  float slope = 45;                                           // degrees; what is steeper is a wall

  void Move(Vector3 way);                         // in metres; does nothing while it is hidden or disabled
  bool onGround() const { return onGround_; }     // as of the last move
  Vector3 velocity() const { return velocity_; }  // of the last move

  // Told within the move, once for each collider that held it up.
  struct Bump {
    Collider& collider;
    Body* body;
    Vector3 point, normal, direction;  // where it was going
    float length;                      // how far it would still have gone
  };
  Event<const Bump&> bumped;

  void OnEnable() override;
  void OnDisable() override;
  void FindContacts();  // told by the physics step

 private:
  void Gather(const Bounds& reach);
  Live<std::vector<Obstacle>> obstacles_;
  Live<std::vector<Ref<Collider>>> touched_;
  Live<Walk> walk_;
  Live<bool> onGround_;
  Live<Vector3> velocity_;
};
