#pragma once
#include <optional>

#include "app/space/carrying/HandHeld.h"
#include "app/worlds/practical/BenchPlace.h"
#include "base/Event.h"
#include "base/PerRun.h"

// A thing of the bench that can be taken: by a headset's hands, or with a click. Whoever lets go of it needn't be
// exact: it glides into the free place beside it, or stands upright on what is below.
class SDK_ObjectControl final : public Component, public HandHeld {
 public:
  enum Hand : int32_t { None, LeftHand, RightHand, PC };
  Event<Node&, Hand> onGrabObject, onReleaseObject;
  BenchPlace::Fits fits = BenchPlace::Tubes;
  Ref<Node> grip;         // the point that comes to a headset's hand
  Action<bool&> allowed;  // whether it may be taken now
  Event<> Used;           // while it is held: the upper button of that hand, or the button on a flat screen
  bool locked = false;    // it can't be taken, as while its machine runs

  Hand HeldBy() const { return by_; }
  static bool AnyHeld() { return *held_ > 0; }

  void Grab(Hand hand);
  void Release();      // it finds a place by itself
  void ReleaseBack();  // to where it was taken from
  void Glide(Vector3 place, Quaternion turn);
  Vector3 Goal() const { return glide_ ? glide_->place : node().position(); }  // where it is, or will be in a moment
  void StopGliding() { glide_.reset(); }

  Node& HeldNode() override { return node(); }
  bool MayTake() override;
  const Node* Grip() override { return grip.Get(); }
  void OnTaken(::Hand hand) override { Grab(hand == ::Hand::Left ? LeftHand : RightHand); }
  void OnLetGo() override { Release(); }

  void OnFrame() override;
  void OnDisable() override;

 private:
  struct Pose {
    Vector3 place;
    Quaternion turn;
  };
  Pose FindRest() const;
  static inline PerRun<int> held_{0};
  Hand by_ = None;
  std::optional<Pose> glide_, before_;  // where it goes, and where it stood when it was taken
};
