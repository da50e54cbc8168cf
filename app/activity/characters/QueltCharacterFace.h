#pragma once
#include "app/activity/characters/QueltCharacterBody.h"

namespace Quelt::Creator {

// The face of a body: it blinks, and its eyes and head turn to what it looks at. Never in one jump, whatever that does.
class QueltCharacterFace final : public Component {
 public:
  static constexpr float MaxYaw = 70, MaxPitch = 30, EyesReach = 14;  // degrees
  bool blinks = true;
  Ref<Node> lookAt;

  void OnCreate() override;
  void OnLateFrame() override;

 private:
  struct Angles {
    float yaw = 0, pitch = 0;  // to the right, and down
  };
  void Blink();
  void Look();
  std::optional<Angles> Wanted() const;
  void Turn(Node& bone, Angles by) const;
  std::vector<QueltCharacterBody::Shape> lids_;
  Ref<Node> head_, neck_, eyes_[2];
  Angles now_, speed_;  // of the head
  double nextBlink_ = 0;
  float shut_ = 0;
};

}  // namespace Quelt::Creator
