#pragma once
#include "app/people/headset/QueltXRRig.h"
#include "app/space/carrying/CarriedAlong.h"
#include "app/space/carrying/GrabPolicy.h"

class RuntimeMadeObject;

// Takes things of the space with a headset's hands: the grip takes what the hand touches or points at, and lets it go.
// What is taken from afar stays as far away.
class HeadsetGrab final : public Component {
 public:
  static constexpr double OwnershipWait = 0.6;  // seconds, until the room must have given the thing to us
  static constexpr int Order = 50;              // once the hands are in their place, before others see what they hold
  Ref<QueltXRRig> rig;

  bool Holds(const Node& thing) const;
  static bool IsTakenFromAfar(const Node& thing);  // by a hand that only points at it
  static bool Release(const Node& thing);          // a hand here lets go of it; false: none held it
  void Give(Hand hand, RuntimeMadeObject& thing);  // unless it has been opened meanwhile, or holds something
  // Whether this hand may take it now.
  Quelt::XR::GrabPolicy::Verdict Judge(const RuntimeMadeObject& thing, Hand hand) const;

  void OnEnable() override;
  void OnFrame() override;
  void OnLateFrame() override;
  void OnDisable() override;

 private:
  struct Held {
    Ref<RuntimeMadeObject> thing;
    Vector3 place;  // in the hand's space
    Quaternion turn;
    double since = 0;
    uint8_t locks = 0;  // of its body, until then
    bool ours = false, pressed = false;
    CarriedAlong along;
  };
  RuntimeMadeObject* Reachable(Hand hand) const;
  RuntimeMadeObject* Ahead(Hand hand) const;
  void Take(Hand hand, RuntimeMadeObject& thing);
  void Carry(Hand hand);
  void LetGo(Hand hand, bool putsAway = true);
  bool InSight(const RuntimeMadeObject& thing, Vector3 from, Vector3 to) const;
  static inline Only<HeadsetGrab> instance_;
  Held held_[2];
};
