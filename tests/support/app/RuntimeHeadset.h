#pragma once
#include "engine/headset/SimulatedHeadset.h"
#include "tests/support/engine/StandInRuntime.h"

// Does what a test does with a played headset, but by way of the runtime of a real one. It draws no eyes, which would
// take a whole lesson too long.
class RuntimeHeadset final : public HeadsetDevice {
 public:
  explicit RuntimeHeadset(SimulatedHeadset& moves) : moves_(moves) {
    Expect(runtime_.now && runtime_.headset && runtime_.headset->Begin(), "The stand-in for a runtime is missing");
  }
  HeadsetReport Report() override {
    StandIn& now = *runtime_.now;
    Write(moves_.now.head, now.head);
    for (int i = 0; i < 2; ++i) {
      const Controller& hand = moves_.now.hands[i];
      Write({hand.position, hand.rotation}, now.hands[i]);
      now.trigger[i] = hand.trigger;
      now.grip[i] = hand.grip;
      now.stick[i][0] = hand.stick.x;
      now.stick[i][1] = hand.stick.y;
      now.primary[i] = hand.primary;
      now.secondary[i] = hand.secondary;
    }
    now.menu = moves_.hand(Hand::Left).menu;
    runtime_.headset->Wait();
    const HeadsetReport report = runtime_.headset->Report();
    runtime_.headset->Eyes();
    runtime_.headset->Shown();
    return report;
  }
  void Buzz(Hand hand, float strength, float seconds) override { runtime_.headset->Buzz(hand, strength, seconds); }

 private:
  // Runtimes count z towards the wearer.
  static void Write(const HeadsetPose& pose, float (&into)[7]) {
    const Vector3& place = pose.position;
    const Quaternion& turn = pose.rotation;
    const float all[] = {place.x, place.y, -place.z, -turn.x, -turn.y, turn.z, turn.w};
    std::copy(std::begin(all), std::end(all), into);
  }
  StandInRuntime runtime_;
  SimulatedHeadset& moves_;
};
