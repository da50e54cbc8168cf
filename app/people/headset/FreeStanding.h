#pragma once
#include "base/Math.h"

class QueltXRRig;

// Keeps people from looking and walking through walls with real steps. Nothing can hold back a head: where it is beyond
// something solid, or in it, its wearer sees nothing and stays on the near side for everybody else. Soon they are back
// where they last stood free.
class FreeStanding {
 public:
  static constexpr float Patience = 2;        // seconds
  static constexpr float HeadRadius = 0.08f;  // metres

  void Watch(QueltXRRig& rig);    // each frame
  void WasPut() { put_ = true; }  // at once: what lies between doesn't count
  void StayPut(QueltXRRig& rig);  // the headset has lost its place, the wearer hasn't
  bool lost() const { return lostFor_ > 0; }
  bool stuck() const { return stuck_; }        // something is there as well by now: they have to walk out of it
  Vector3 feet() const { return free_.feet; }  // where they last stood free
  // Whether a head at this place would touch something solid, and whether something solid lies between two places.
  static bool HeadIsIn(const QueltXRRig& rig, Vector3 eyes, float radius = HeadRadius);
  static bool LiesBetween(const QueltXRRig& rig, Vector3 from, Vector3 to);

 private:
  struct Place {
    Vector3 feet, eyes;
    float yaw = 0;
  };
  static Place Of(const QueltXRRig& rig);
  bool Free(const QueltXRRig& rig, const Place& now) const;
  bool PassesTo(const QueltXRRig& rig, const Place& now) const;
  Place free_, last_;
  bool known_ = false, put_ = false, stuck_ = false;
  float lostFor_ = 0;
};
