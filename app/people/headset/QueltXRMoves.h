#pragma once
#include "app/people/headset/EyeHeight.h"
#include "app/people/headset/FreeStanding.h"
#include "app/people/headset/QueltXRRig.h"

class TeleportArc;

// How who wears a headset gets about: the left stick walks, the right one turns in steps and, pushed ahead, aims for a
// teleport. The right hand's buttons jump and crouch.
class QueltXRMoves final : public Component {
 public:
  static constexpr float Speed = 1.8f;           // metres a second
  static inline PerRun<float> JumpHeight{0.9f};  // metres
  static inline PerRun<float> AvatarEyeHeight;   // of who plays here, in metres; 0: not known
  Ref<QueltXRRig> rig;

  // One question for all of it, asked anew in each frame.
  bool MayWalk() const;
  bool Crouched() const { return eyes_.crouched; }
  void StandUp() { eyes_.crouched = false; }
  bool Grounded() const;
  void StopFalling() { fall_ = 0; }
  void WasPut() { stands_.WasPut(); }             // the rig was moved at once
  bool Lost() const { return stands_.lost(); }    // the head is where no head can be
  bool Stuck() const { return stands_.stuck(); }  // and may walk all the same
  Vector3 FreeFeet() const { return stands_.feet(); }
  // The right stick scrolls what that hand points at, and moves nobody.
  bool Scrolls() const;

  void OnCreate() override;
  void OnFrame() override;
  void OnLateFrame() override;
  static constexpr int Order = -50;  // others ask where the wearer stands

 private:
  void Buttons();
  bool MayRise() const;
  void Turn(float push);
  void Walk(Vector2 push);
  void PutOnAgain();

  EyeHeight eyes_;
  FreeStanding stands_;
  Ref<TeleportArc> arc_;
  float fall_ = 0;  // metres a second, upwards
  bool turned_ = false;
};
