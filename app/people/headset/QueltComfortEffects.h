#pragma once
#include "engine/scene/Node.h"

class Box;
class Group;
class QueltXRRig;

// Darkens the view of who wears a headset: around jumps, with the head in a wall, and for whoever holds it dark.
// While they move, the rim alone darkens if they like that.
class QueltComfortEffects final : public Component {
 public:
  static constexpr float BlinkIn = 0.1f, BlinkOut = 0.2f, HoldIn = 0.25f, HoldOut = 0.45f;  // seconds
  static constexpr float WallProbe = 0.12f;                                                 // metres
  static constexpr int FadeOrder = 32766;
  static constexpr int Order = 200;  // after everything that may move the head
  Ref<QueltXRRig> rig;

  void Blink();                    // dark at once: the jump itself is never seen
  void Prepare(bool jump);         // darkens before one
  void Hold(const Object* owner);  // until it is released, or has ended
  void Release(const Object* owner);
  void SetMoving(bool moving) { moving_ = moving; }

  float Darkness() const { return alpha_; }
  bool IsDark() const { return alpha_ >= 0.999f; }
  bool IsHeld() const { return !holds_->empty(); }

  void OnCreate() override;
  void OnLateFrame() override;

 private:
  void Show();
  void ShowRim();
  Live<std::vector<Ref<Object>>> holds_;
  Ref<Group> fade_, rim_;
  float alpha_ = 0, rimAlpha_ = 0;
  double blinkUntil_ = 0;
  bool easing_ = false, preparing_ = false, moving_ = false;
};
