#pragma once
#include "app/interface/screen/DeviceManager.h"
#include "app/people/headset/QueltXRSession.h"
#include "engine/headset/SimulatedHeadset.h"
#include "tests/support/app/OrderedDevice.h"
#include "tests/support/app/Visitor.h"

// A visitor with a headset, which the test moves.
struct OrderedHeadset : OrderedDevice {
  SimulatedHeadset headset;
  std::unique_ptr<HeadsetDevice> real;  // where the moves go by way of another
  explicit OrderedHeadset(std::unique_ptr<HeadsetDevice> (*make)(SimulatedHeadset&) = nullptr)
      : OrderedDevice(DeviceManager::VR) {
    if (make) Headset::SetDevice((real = make(headset)).get());
  }
  ~OrderedHeadset() { Headset::SetDevice(nullptr); }
};

class Wearer : public OrderedHeadset, public Visitor {
 public:
  explicit Wearer(const std::string& name = "mila", std::unique_ptr<HeadsetDevice> (*make)(SimulatedHeadset&) = nullptr)
      : OrderedHeadset(make), Visitor(name) {
    if (!DeviceManager::Instance.Get()) Scenes::Kept().Add("Device").Add<DeviceManager>();
    if (!real) Headset::SetDevice(&headset);
    QueltXRSession::Ensure();
    Run(0.3);
  }
  QueltXRRig& Rig() { return *QueltXRRig::Current; }
  // A hand at a place of the world, turned towards another.
  void Reach(Hand side, Vector3 place, Vector3 at) {
    const Node& room = *Rig().Origin()->offset;
    Controller& hand = headset.hand(side);
    const Matrix4 back = room.world().Inverse();
    hand.position = back.Point(place);
    hand.rotation = Quaternion::Looking(back.Point(at) - hand.position);
  }
};
