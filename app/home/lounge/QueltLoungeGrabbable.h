#pragma once
#include "engine/input/Controllers.h"
#include "engine/physics/Body.h"

class QueltXRRig;

// A thing of the hall that hands take, carry and throw. What leaves the hall comes back to its place.
class QueltLoungeGrabbable final : public Component {
 public:
  static constexpr float Reach = 0.12f, RayReach = 4;  // metres, of a hand and of its ray
  static constexpr double LostSeconds = 1.5;
  bool Held() const { return static_cast<bool>(hand_); }
  void Take(Hand hand);
  void LetGo();

  void OnStart() override;
  void OnFrame() override;
  void OnStep() override;
  void OnDisable() override { LetGo(); }

 private:
  bool Within(const QueltXRRig& rig, Hand hand) const;
  bool Outside() const;
  void GoHome();
  Ref<Node> hall_, hand_;
  Hand side_ = Hand::Left;
  Vector3 home_, place_;  // in the world; in the hand
  Quaternion homeTurn_, turn_;
  bool gripped_[2] = {false, false};
  double lostSince_ = -1;
};
