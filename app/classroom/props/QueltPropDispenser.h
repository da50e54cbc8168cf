#pragma once
#include "app/classroom/props/ObjectGrabCopy.h"
#include "app/people/pointing/QueltInteractable.h"
#include "app/space/carrying/HandHeld.h"

// Lets people take copies of a kit's piece: with its prompt or a click they carry one before them, a headset's hand
// gets one where it reaches for the piece.
class QueltPropDispenser final : public Component, public HandHeld {
 public:
  static constexpr float PressReach = 2.4f;  // metres

  static void Adopt(ObjectGrabCopy& piece);
  bool Offered() const;
  void TakeOne();

  Node& HeldNode() override { return node(); }
  bool MayTake() override { return !making_; }
  bool GivesInstead(Hand hand) override;
  void OnTaken(Hand) override {}
  void OnLetGo() override {}

  void OnStart() override;

 private:
  Task<Ref<RuntimeMadeObject>> MakeOne(Vector3 at);  // none: the person was told
  Task<> Carry();
  Task<> HandOver(Hand hand);
  Ref<ObjectGrabCopy> kit_;
  bool making_ = false;  // one at a time
};
