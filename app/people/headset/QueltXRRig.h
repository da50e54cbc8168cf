#pragma once
#include "base/Only.h"
#include "engine/headset/HeadsetRig.h"
#include "engine/input/Controllers.h"
#include "rooms/people/RigPose.h"

class Camera;
class Collider;
class Mover;
class QueltComfortEffects;
class QueltXRMoves;

// Who knows where somebody's head and hands are, from where their body stands.
struct IRigPoseSource {
  virtual bool TryGetPose(const Node& root, Quelt::XR::RigPose& pose) = 0;  // false: nobody wears a headset

 protected:
  ~IRigPoseSource() = default;
};

// The body of who wears a headset: the room around them with their head and hands in it. Says where they stand and
// look, and puts them elsewhere. `if (QueltXRRig* rig = QueltXRRig::Current.Get()) rig->TeleportTo(feet, yaw);`
class QueltXRRig final : public Component, public IRigPoseSource {
 public:
  static constexpr float LowestBody = 0.9f, LowestSeat = 0.2f, HighestSeat = 1.2f;  // metres
  static inline Only<QueltXRRig> Current;

  // ---- how they stand
  void SetInRoom(bool inRoom);  // they may walk there, and fall
  void SetSeated(bool seated);
  void SetSeated(bool seated, float seatHeight);
  // So that this point of the ground is below their eyes and they look that way, in degrees. Who sits gets up first.
  void TeleportTo(Vector3 feet, float yaw);
  // The same for those who only follow what has moved them already.
  void PutAt(Vector3 feet, float yaw);

  bool InRoom() const { return inRoom_; }
  bool SeatedOnChair() const { return seated_; }
  float SeatHeight() const { return seatHeight_; }
  bool Grounded() const;

  // ---- where they are
  Camera* Head() const { return origin_ ? origin_->head.Get() : nullptr; }
  Node* LeftHand() const { return origin_ ? origin_->left.Get() : nullptr; }
  Node* RightHand() const { return origin_ ? origin_->right.Get() : nullptr; }
  Node* HandOf(Hand hand) const { return hand == Hand::Left ? LeftHand() : RightHand(); }
  Vector3 Feet() const;    // the ground below the eyes
  Vector3 Stands() const;  // the same as others see it: never beyond a wall
  float Yaw() const;       // degrees, 0 to 360
  bool TryGetPose(const Node& root, Quelt::XR::RigPose& pose) override;

  HeadsetOrigin* Origin() const { return origin_.Get(); }
  Mover* Body() const { return body_.Get(); }
  QueltXRMoves& Moves() const { return *moves_; }
  QueltComfortEffects& Effects() const { return *effects_; }
  void ShowControllerModels(bool show);

  // People, things in hands, and the wearer's own seat don't block the way.
  bool PassesThrough(const Collider& collider) const;
  static uint32_t SolidLayers();
  // Call this when a hand takes something, and with none when it lets go.
  void SetHolds(Hand hand, Node* thing) { holds_[static_cast<int>(hand)] = Ref<Node>(thing); }
  Node* Holds(Hand hand) const { return holds_[static_cast<int>(hand)].Get(); }

  void OnCreate() override;
  void OnFrame() override { FitBody(); }

 private:
  void FitBody();
  void NoteSeat();
  Ref<HeadsetOrigin> origin_;
  Ref<Mover> body_;
  Ref<QueltXRMoves> moves_;
  Ref<QueltComfortEffects> effects_;
  bool inRoom_ = false, seated_ = false;
  float seatHeight_ = 0.45f;
  Ref<Node> holds_[2];
  Live<std::vector<Ref<Collider>>> seat_;  // what was around them when they sat down
};
