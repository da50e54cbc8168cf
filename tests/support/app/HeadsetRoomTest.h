/*
 * Sets up a device, a headset and its session, then lets a test enter the room as a person and
 * press things by hand. EnterAsPerson has to come before presses that need an avatar, as it waits
 * until that is loaded.
 */
#pragma once
#include "app/people/arriving/SpawnManager.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "engine/physics/Collider.h"
#include "tests/support/app/RoomsTest.h"
#include "tests/support/app/Wearer.h"

// Somebody with a headset in a room with others.
struct HeadsetRoomTest : OrderedHeadset, RoomsTest {
  HeadsetRoomTest() {
    Scenes::Kept().Add("Device").Add<DeviceManager>();
    Headset::SetDevice(&headset);
    stage.Frame();
    QueltXRSession::Ensure();
  }
  void EnterAsPerson() {
    Enter();
    // The box is 1 high around -0.5, so its top lies at height 0.
    stage.Add("Floor").Add<Collider>([](Collider& floor) { floor.SetBox({0, -0.5f, 0}, {50, 1, 50}); });
    stage.Add("Spawner of people").Add<SpawnManager>();
    ASSERT_TRUE(Until([] { return PlayerNetworkSetup::Instance.Get() && PlayerNetworkSetup::Instance->avatarLoaded; }));
    stage.Run(0.5);
  }
  // With the right hand, on something in the world.
  void PressAt(Vector3 place) {
    const QueltXRRig& rig = *QueltXRRig::Current;
    // The headset takes places relative to the rig's offset, so the place in the world is brought
    // back into that space.
    const Matrix4 back = rig.Origin()->offset->world().Inverse();
    headset.Point(Hand::Right, back.Point(place));
    // Starts with the trigger released, so that pulling it counts as a new press even if it was
    // held before.
    for (float trigger : {0.0f, 1.0f, 0.0f}) {
      headset.hand(Hand::Right).trigger = trigger;
      stage.Run(0.1);
    }
    stage.Run(0.3);
  }
  void PressMenu() {
    for (bool held : {true, false}) {
      headset.hand(Hand::Left).menu = held;
      stage.Run(0.1);
    }
  }
};
