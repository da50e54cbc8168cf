#pragma once
#include "app/activity/characters/QueltNavMesh.h"
#include "engine/animation/Animator.h"

// Walks the chat-bot after the person who plays here: on the ground, around walls and up the stairs. Others see it
// where it belongs.
class BotFollow final : public Component {
 public:
  float maxSpeed = 4, minSpeed = 2, speed = 2;  // metres a second; the last for each metre of distance
  float stoppingDistance = 5;                   // metres
  Ref<Animator> anim;

  static bool AnyFollows();
  bool follow() const { return follow_; }
  void SetFollowPlayer(bool on);
  void SetAnimator(Animator& animator);  // of its new look: it walks on
  void PlayAnimation(bool walking);

  void OnFrame() override;
  void OnDestroy() override { SetFollowPlayer(false); }

 private:
  void Walk(float metres);
  std::vector<Vector3> way_;  // the corners ahead
  Vector3 planned_;           // where it leads to
  double nextPlan_ = 0;
  bool follow_ = false, walks_ = false, warned_ = false;
};
