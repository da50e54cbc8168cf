#pragma once
#include "engine/scene/Node.h"

class Collider;
struct PlacedBody;

// Makes its node and the colliders below it one thing with a mass: it falls, is pushed, rolls. Kinematic, it
// only goes where it is put and pushes others. All of it may change at any time.
class Body final : public Component {
 public:
  enum Lock : uint8_t {
    PositionX = 1,
    PositionY = 2,
    PositionZ = 4,
    Position = 7,
    RotationX = 8,
    RotationY = 16,
    RotationZ = 32,
    Rotation = 56,
    All = 63
  };
  enum class Detection : uint8_t { Discrete, Continuous, Speculative };  // the latter two never pass through a wall

  Body();
  Body(const Body& other);
  ~Body() override;

  float mass() const { return mass_; }
  void SetMass(float mass);
  bool gravity() const { return gravity_; }
  void SetGravity(bool gravity);
  bool kinematic() const { return kinematic_; }
  void SetKinematic(bool kinematic);
  uint8_t locks() const { return locks_; }
  void SetLocks(uint8_t locks);
  Detection detection() const { return detection_; }
  void SetDetection(Detection detection);
  bool smooth = false;  // shown between two steps where it would be then, instead of where it was at the last

  // Zero while it is kinematic or hidden; setting it then does nothing.
  Vector3 velocity() const;
  void SetVelocity(Vector3 velocity);
  Vector3 spin() const;  // radians a second
  void SetSpin(Vector3 spin);
  bool asleep() const;
  void Wake();

  void OnEnable() override;
  void OnDisable() override;
  void OnMoved() override;

 private:
  friend class PhysicsWorld;
  friend class BodySimulation;
  void Rejoin();
  float mass_ = 1;
  bool gravity_ = true, kinematic_ = false;
  uint8_t locks_ = 0;
  Detection detection_ = Detection::Discrete;
  Vector3 velocity_, spin_;  // until it joins the world
  std::unique_ptr<PlacedBody> placed_;
};
