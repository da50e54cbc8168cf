#pragma once
#include "app/people/headset/QueltXRRig.h"
#include "app/space/carrying/HandHeld.h"

// Lets a headset's hands take what is `HandHeld`: the grip takes and lets go, the trigger uses it.
class HandHolding final : public Component {
 public:
  static constexpr int Order = 49;  // before hands look for things that makers have placed
  static inline Only<HandHolding> Instance;
  Ref<QueltXRRig> rig;

  void Release(const Node& thing);
  void OnCreate() override { Instance = this; }
  void OnFrame() override;
  void OnLateFrame() override;
  void OnDisable() override;

 private:
  struct Held {
    Ref<Node> node;
    HandHeld* thing = nullptr;
    Vector3 place;  // in the hand's space
    Quaternion turn;
    bool gripped = false, pulled = false;
  };
  HandHeld* Reachable(const Node& hand) const;
  void Take(Hand hand, HandHeld& thing);
  void LetGo(Hand hand);
  Held held_[2];
};
