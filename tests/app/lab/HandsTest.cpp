// Taking things of the laboratory into one's hands, and putting them where they belong: one aims and presses a key.
#include <gtest/gtest.h>

#include "app/interface/panels/QueltPointerMode.h"
#include "app/lab/card/LabCard.h"
#include "app/lab/core/LabWear.h"
#include "app/lab/devices/LabSafety.h"
#include "app/lab/devices/LabThermometer.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/people/pointing/QueltViewer.h"
#include "app/room/places/PlayersPositionChanger.h"
#include "app/space/carrying/QueltFlatGrab.h"
#include "engine/physics/Collider.h"
#include "tests/support/app/Visitor.h"

using namespace Quelt::Interactables;

namespace {

// In the laboratory of the first run, at the bench with the glasses.
struct LabHands : testing::Test {
  Visitor mila;

  void Enter() {
    mila.Row(mila.FindScene("Light and reactions")).startOnlineDirectly();
    ASSERT_TRUE(mila.Arrive() && mila.Appear());
    ASSERT_TRUE(mila.Until([] { return LabContainer::Present().size() >= 11 && QueltFlatGrab::Instance; }));
    QueltPointerMode::SetFreeCursor(true);
    mila.Run(1);
  }
  static LabObject& First(std::string_view kind, std::string_view holds = "") {
    const auto& all = LabObject::Present();
    const auto found = std::ranges::find_if(all, [&](const LabObject* one) {
      const auto* glass = one->node().Get<LabContainer>();
      return one->kind == kind && (holds.empty() || (glass && glass->Contains(holds)));
    });
    EXPECT_NE(found, all.end()) << kind << " " << holds;
    return **found;
  }
  // Stands before it and points at it.
  void Face(const LabObject& thing) {
    const Vector3 place = thing.node().position();
    PlayersPositionChanger::Stand({place.x, 0.05f, place.z + 0.9f}, 180);
    mila.Run(1);
    const auto* shape = thing.node().Below<Collider>();
    const Vector3 seen = QueltViewer::Camera()->ToScreen(shape->bounds().center());
    mila.stage.MoveMouse({seen.x, seen.y});
    mila.Run(0.3);
  }
  bool PickUp(const LabObject& thing) {
    Face(thing);
    if (!mila.Until([&] { return QueltFlatGrab::Offers() == &thing.node(); }, 5)) return false;
    mila.stage.Press(Key::E);
    return mila.Until([&] { return QueltFlatGrab::Held() == &thing.node(); }, 5);
  }
  void PutAt(const LabObject& place) {
    Face(place);
    mila.stage.Press(Key::E);
    mila.Run(1);
    EXPECT_FALSE(QueltFlatGrab::Held());
  }
};

TEST_F(LabHands, WhatLiesReadyIsTakenToWhereItIsNeeded) {
  Enter();
  if (HasFatalFailure()) return;
  LabObject &limewater = First("beaker", "limewater"), &thermometer = First("thermometer");
  ASSERT_TRUE(PickUp(thermometer));
  PutAt(limewater);
  EXPECT_EQ(thermometer.node().Get<LabThermometer>()->In(), limewater.node().Get<LabContainer>());
}

TEST_F(LabHands, HotGlassIsOnlyHeldWithTongs) {
  Enter();
  if (HasFatalFailure()) return;
  LabObject& water = First("beaker", "water");
  ASSERT_TRUE(mila.Until([&] { return water.node().Get<LabContainer>()->Temperature() > LabSafety::Hot; }));
  const Vector3 place = water.node().position();
  Face(water);
  mila.stage.Press(Key::E);
  mila.Run(0.5);
  EXPECT_FALSE(QueltFlatGrab::Held());
  EXPECT_LT(Distance(water.node().position(), place), 0.01f) << "it still stands on the plate";
  LabWear::Set(LabWear::Tongs, true);
  EXPECT_TRUE(PickUp(water));
}

TEST_F(LabHands, WhoSetsUpTheLabTakesNothingAndAClickOpensTheCard) {
  Enter();
  if (HasFatalFailure()) return;
  LabObject& thermometer = First("thermometer");
  Face(thermometer);
  ASSERT_TRUE(QueltFlatGrab::Offers() == &thermometer.node());
  mila.stage.HoldMouse(true);
  mila.Run(0.1);
  mila.stage.HoldMouse(false);
  mila.Run(0.2);
  EXPECT_EQ(LabCard::Showing(), &thermometer);
  LabCard::CloseCard();
  ASSERT_TRUE(PickUp(thermometer));
  QueltEditPresenter::Ensure().Session().SetEditing(true);  // E flies upwards there
  mila.Run(0.5);
  EXPECT_FALSE(QueltFlatGrab::Held());
  mila.stage.Press(Key::E);
  mila.Run(0.3);
  EXPECT_FALSE(QueltFlatGrab::Held());
}

}  // namespace
