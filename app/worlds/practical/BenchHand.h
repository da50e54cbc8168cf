#pragma once
#include "app/people/pointing/QueltFocusHighlight.h"
#include "app/worlds/practical/SDK_ObjectControl.h"
#include "base/Only.h"

// The hand of who works at the bench without a headset. A click takes a thing, the next one says where it goes: a
// pipette dips into what one clicks on, a tube goes to that place. Stands on the node of the bench.
class BenchHand final : public Component {
 public:
  static constexpr int Order = 60;  // after it is known what was clicked on
  static inline Only<BenchHand> Here;

  SDK_ObjectControl* Held() const { return held_.Get(); }
  void Click(Node& on);  // a thing of the bench
  void PutBack();
  void TurnOver() { over_ = !over_; }
  void UseHeld();                                   // opens or closes the cap; takes the tip off
  void SetVolume(float value) { volume_ = value; }  // -1 to 1, while a button is held

  void OnCreate() override { Here = this; }
  void OnLateFrame() override;
  void OnDisable() override { PutBack(); }

 private:
  struct Pose {
    Vector3 place;
    Quaternion turn;
  };
  void Take(SDK_ObjectControl& thing);
  Node& Meant(Node& thing) const;
  void GoTo(Node& thing);
  void ReadKeys();
  Node* Clicked() const;
  Node* BesideFinger() const;
  void Outline();
  Pose Goal() const;
  void OnTouched(Node&) { visits_ = nullptr; }

  Ref<SDK_ObjectControl> held_;
  Ref<Node> visits_;  // what the thing is held over or dipped into
  Ref<QueltFocusHighlight> outline_;
  double visitsUntil_ = 0;
  bool over_ = false;  // upside down
  float volume_ = 0;
};
