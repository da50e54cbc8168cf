#pragma once
#include <optional>

#include "app/people/headset/QueltRigSync.h"
#include "base/AnyOf.h"
#include "base/PerRun.h"

class Animator;
class PlayerNetworkSetup;
class RoomPlayer;

// Moves the avatar of somebody with a headset as they move: the head turns, the arms reach for the hands, fingers close
// with the grip and the trigger, the legs bend, and the body is as tall as its wearer.
class QueltAvatarRig final : public Component {
 public:
  static constexpr float CrouchThreshold = 0.15f;  // metres below the standing eyes, before the body bends
  static constexpr float HeadLimit = 85;           // degrees
  static constexpr Vector3 WristFromGrip{0, -0.015f, -0.075f};
  static constexpr int Order = 120;  // once the pose is that of this frame

  // On a person with a headset, each time that they wear another avatar; none for others.
  static QueltAvatarRig* Attach(PlayerNetworkSetup& player, Node& avatar);
  // The same for a body that nobody else sees, as in a mirror.
  static QueltAvatarRig* AttachLocal(Node& root, Node& avatar, QueltXRRig& source);
  static inline PerRun<AnyOf<const RoomPlayer&>> Sits;  // whether somebody has a seat
  static float WalkParameter(float metresPerSecond, float avatarScale);
  // Bends a limb of three joints so that its end is at the target and turned like that, its middle towards the hint.
  static void SolveTwoBone(Node& a, Node& b, Node& c, Vector3 target, Quaternion turn, Vector3 hint);

  void OnLateFrame() override;

 private:
  struct Arm {
    Ref<Node> upper, lower, hand;
    Quaternion offset;  // from the controller to the hand's bone
    bool left = false, hasTarget = false;
    Vector3 place;  // where the hand was last put
    Quaternion turn;
  };
  struct FingerBone {
    Ref<Node> bone;
    Quaternion rest;
    Vector3 axis;
    float angle = 0;
    enum Driver : uint8_t { Both, Trigger, Grip } driver = Both;
  };

  void SetUp(Node& avatar, bool owner, bool hideHead);
  void Measure(const Animator& body);
  std::optional<Arm> MakeArm(const Animator& body, bool left) const;
  std::vector<FingerBone> Fingers(const Animator& body, bool left) const;
  bool Pose(Quelt::XR::RigPose& pose);
  bool Seated();
  void Walk(float time);
  void LearnHeight(const Quelt::XR::RigPose& pose, bool seated, float time);
  void Crouch(float height, bool seated, float time);
  void PlaceHand(Arm& arm, Vector3 place, Quaternion turn, bool tracked, float scale);
  static void Curl(const std::vector<FingerBone>& fingers, float grip, float trigger);

  Ref<QueltRigSync> sync_;
  Ref<QueltXRRig> local_;
  Ref<Node> model_, headBone_, hips_, legs_[2][3];
  std::optional<Arm> arms_[2];
  std::vector<FingerBone> fingers_[2];
  Quaternion headOffset_;
  float eyesAhead_ = 0;  // metres, of the middle of the body
  float avatarEyes_ = 1.6f, modelScale_ = 1, standing_ = 0, rising_ = 0, low_ = 0, crouch_ = 0, speed_ = 0;
  int wearer_ = -1;
  bool owner_ = false, human_ = false, seated_ = false;
  Vector3 before_;
  double nextSeatLook_ = 0;
};
