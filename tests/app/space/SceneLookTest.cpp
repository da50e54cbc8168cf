/*
 * Checks how a space looks: sky, ground, size, haze and the change between day and night. Looks
 * are edited through QueltSceneLook, kept as a record in the scene and seen in Environment::Now(),
 * whose fog density tells several tests which look is on. RoomLight gathers the wishes of night
 * and look and settles which one counts. This state is shared by the whole program, so tests that
 * need a bare environment reset it themselves.
 */
#include <gtest/gtest.h>

#include "app/activity/controls/QueltControl.h"
#include "app/activity/results/NewSession.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/making/editing/QueltEditTarget.h"
#include "app/making/panels/QueltEditRail.h"
#include "app/room/QueltOnePanel.h"
#include "app/space/elements/QueltRecords.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "app/space/surroundings/DayNightManager.h"
#include "app/space/surroundings/QueltGround.h"
#include "app/space/surroundings/QueltSceneLook.h"
#include "app/space/surroundings/RoomLight.h"
#include "engine/scene/Clock.h"
#include "tests/support/app/OwnSpace.h"
#include "tests/support/app/Visitor.h"

using Quelt::Creator::NewSession, Quelt::Creator::QueltControl;

namespace {

// A wish may leave parts out; this one speaks of white fog and says nothing about ambient light.
RoomLight::Wish Fog(float density) { return {.fog = RoomLight::Fog{{1, 1, 1}, density}}; }

// Who leaves takes only their own wishes along.
TEST(RoomLight, TheLastOfThoseWhoWantSomethingCounts) {
  // What earlier tests left behind would count as well, so the environment and what the space
  // itself wants are cleared first.
  Environment::Now() = {};
  RoomLight::SpaceStands(nullptr);
  RoomLight::Say(RoomLight::Night, Fog(0.5f));
  RoomLight::Say(RoomLight::Look, {.ambient = Harmonics::Even({1, 0, 0}), .fog = RoomLight::Fog{{1, 1, 1}, 0.1f}});
  // Night spoke first and still wins, so rank decides and not the order of speaking.
  EXPECT_FLOAT_EQ(Environment::Now().fogDensity, 0.5f);
  RoomLight::Forget(RoomLight::Night);
  // Look's fog was only covered: as Night goes, the density falls from 0.5 to 0.1 without Look
  // speaking again.
  EXPECT_FLOAT_EQ(Environment::Now().fogDensity, 0.1f);
  EXPECT_GT(Environment::Now().ambient.At(Up).x, 1);
  RoomLight::Forget(RoomLight::Look);
  EXPECT_FALSE(Environment::Now().fog);
  EXPECT_EQ(Environment::Now().ambient.c, Environment{}.ambient.c);
}

TEST(Tone, KnowsTheLightBeforeIt) {
  const Environment::Tone tone;
  for (Color wanted : {Color::Hex(0x6DA2DC), Color::Hex(0xE9BE88), Color::Hex(0x121736)}) {
    // Before works out the light that Shown turns into the wanted colour. Shown answers in linear
    // light, so ToDisplay has to come before the comparison.
    const Vector3 shown = tone.Shown(tone.Before(wanted));
    EXPECT_NEAR(ToDisplay(shown.x), wanted.r, 0.01f);
    EXPECT_NEAR(ToDisplay(shown.y), wanted.g, 0.01f);
    EXPECT_NEAR(ToDisplay(shown.z), wanted.b, 0.01f);
  }
}

struct SceneLookTest : testing::Test {
  OwnSpace space{OwnSpace::Texts(1)};
  // Null while the scene holds no record of its look, which lets tests wait for the record to come
  // or go.
  static const RuntimeMadeObject* Record() { return QueltRecords::OfScene(SceneLookBlock::Block); }
};

TEST_F(SceneLookTest, IsKeptWithTheSceneAndComesBack) {
  ASSERT_TRUE(space.Enter());
  ASSERT_TRUE(QueltSceneLook::HasOpenWorld());
  EXPECT_EQ(QueltSceneLook::Current().sky, "day");
  const float before = Environment::Now().fogDensity;
  QueltSceneLook::Edit([](SceneLookBlock& look) { look.sky = "mist"; });
  EXPECT_GT(Environment::Now().fogDensity, 2 * before) << "seen at once";
  QueltSceneLook::Edit([](SceneLookBlock& look) { look.ground = "water"; });
  space.stage.Run(0.25);
  // An edit made before the last record has arrived has to end up in that record and not make a
  // second one, as the count below shows.
  QueltSceneLook::Edit([](SceneLookBlock& look) { look.size = 200; });  // while its record is on its way
  ASSERT_TRUE(
      space.Until([] { return Record() && QueltRecords::Read(*Record(), "sceneLook")->value("size", 0) == 200; }));
  EXPECT_EQ(QueltRecords::All("sceneLook").size(), 1);
  ASSERT_TRUE(space.KeepAll());
  ASSERT_TRUE(space.GoHome());
  // Resetting the environment and forgetting the rooms clears what is in memory, so the look that
  // returns has to come from what was kept.
  Environment::Now() = {};
  RoomLight::SpaceStands(nullptr);
  EXPECT_FALSE(Environment::Now().fog) << "the next space has a sky of its own";
  space.ForgetRooms();
  ASSERT_TRUE(space.Enter());
  EXPECT_EQ(QueltSceneLook::Current(), (SceneLookBlock{.sky = "mist", .ground = "water", .size = 200}));
  // The ground that one stands on has to grow with the look, not just the stored number.
  EXPECT_NEAR(QueltGround::Here->collider()->node().localScale().x, 200, 0.1f);
}

TEST_F(SceneLookTest, WithoutItsRecordASpaceLooksAsANewOne) {
  ASSERT_TRUE(space.Enter());
  QueltSceneLook::Edit([](SceneLookBlock& look) { look.sky = "night"; });
  ASSERT_TRUE(space.Until([] { return Record(); }));
  // Writing null takes the record away, and the look falls back to the defaults of SceneLookBlock,
  // so "night" is gone.
  QueltRecords::Write(const_cast<RuntimeMadeObject&>(*Record()), SceneLookBlock::Block, nullptr);
  ASSERT_TRUE(space.Until([] { return !Record(); }));
  EXPECT_EQ(QueltSceneLook::Current(), SceneLookBlock{});
}

TEST_F(SceneLookTest, AfterANightTheDayIsAsItWas) {
  ASSERT_TRUE(space.Enter());
  QueltSceneLook::Edit([](SceneLookBlock& look) { look.sky = "golden"; });
  const Quaternion sun = RoomLight::sun()->node().rotation();
  // This is compared exactly later on: after the night the very same values have to return, not
  // merely close ones.
  const float haze = Environment::Now().fogDensity;
  DayNightManager::ChangeTime();
  ASSERT_TRUE(space.Until([&] { return Environment::Now().fogDensity != haze; }));
  EXPECT_LT(RoomLight::sun()->intensity, 0.2f);
  EXPECT_LT(RoomLight::sun()->node().forward().y, 0) << "no light from below the floor";
  DayNightManager::ChangeTime();
  ASSERT_TRUE(space.Until([&] { return Environment::Now().fogDensity == haze; }));
  EXPECT_EQ(RoomLight::sun()->node().rotation(), sun);
  EXPECT_EQ(QueltSceneLook::Current().sky, "golden");
}

TEST_F(SceneLookTest, AClickOnTheGroundOpensItsPanelButNotTheOneThatEndsASelection) {
  ASSERT_TRUE(space.Enter());
  int opened = 0;
  RoomTools::Opened->Listen(Action<const RoomTool&>([&](const RoomTool& tool) {
    if (tool.id == "ground") ++opened;
  }));
  auto& session = QueltEditPresenter::Ensure().Session();
  session.SetEditing(true);
  const auto choose = [&] {
    session.Select((*RuntimeMadeObject::All)[0]->node().Get<QueltEditTarget>(), Clock::RealTime());
  };
  choose();
  ASSERT_TRUE(session.Selection());
  // The first tap on nothing ends the selection and the second opens the ground's panel, so opened
  // is 0 in the first round and 1 in the second.
  for (int click = 0; click < 2; ++click) {
    session.Select(nullptr, Clock::RealTime());
    session.RaiseTappedNothing({{20, 2, 20}, -Up});
    EXPECT_EQ(opened, click);
    space.stage.Run(0.1);
  }
  const auto open = [] { return QueltOnePanel::AnyOpen(QueltOnePanel::Tools); };
  EXPECT_TRUE(open());
  choose();
  EXPECT_FALSE(open()) << "the thing's own panel takes its place";
}

TEST_F(SceneLookTest, WhatWasChangedJustBeforeLeavingIsThereAgain) {
  ASSERT_TRUE(space.Enter());
  QueltSceneLook::Edit([](SceneLookBlock& look) { look.sky = "mist"; });
  ASSERT_TRUE(space.Until([] { return Record() != nullptr; }));
  ASSERT_TRUE(space.KeepAll());
  // Nothing waits for this change to be kept, so leaving the space has to see to it. The record
  // kept before it still holds the old haze.
  QueltSceneLook::Edit([](SceneLookBlock& look) { look.haze = 2; });
  ASSERT_TRUE(space.GoHome());
  ASSERT_TRUE(space.Enter());
  EXPECT_EQ(QueltSceneLook::Current().haze, 2);
}

// Night belongs to the room and not to the visit. By leaving and entering again, the visitor
// becomes the one who comes later and has to find night without asking for it.
TEST(DayNight, WhoComesLaterFindsTheStudioByNight) {
  Visitor mila;
  ASSERT_TRUE(mila.EnterStudio());
  const float day = Environment::Now().fogDensity;
  DayNightManager::ChangeTime();
  ASSERT_TRUE(mila.Until([&] { return Environment::Now().fogDensity != day; }));
  ASSERT_TRUE(mila.GoHome());
  ASSERT_TRUE(mila.EnterStudio());
  ASSERT_TRUE(mila.Until([] { return DayNightManager::IsNight(); }, 5));
  mila.Run(0.5);
  EXPECT_NE(Environment::Now().fogDensity, day);
  const Node& halos = mila.stage.Find("Halos");
  EXPECT_TRUE(halos.active());
  DayNightManager::ChangeTime();
  EXPECT_TRUE(mila.Until([&] { return Environment::Now().fogDensity == day; }, 5));
  EXPECT_FALSE(halos.active()) << "bulbs glow by night alone";
}

// A new session has to bring the day back, whether night came from a switch in the space or from
// DayNightManager.
TEST(DayNight, TheNextSessionBeginsByDay) {
  TP level = OwnSpace::Texts(1);
  // Turns the level's only text into a switch whose two states set the night off and on.
  level.Textes[0].properties = R"({"useWith":"both","control":{"kind":"switch","states":[
      {"name":"Off","look":{"light":{"night":false}}},{"name":"On","look":{"light":{"night":true}}}]}})";
  OwnSpace space(level);
  ASSERT_TRUE(space.Enter());
  QueltEditPresenter::Ensure().Session().SetEditing(false);
  space.stage.Run(0.2);
  const float day = Environment::Now().fogDensity;
  for (const bool bySwitch : {true, false}) {
    if (bySwitch)
      QueltRecords::All<QueltControl>(QueltControl::Kind)[0]->Pressed();
    else
      DayNightManager::ChangeTime();
    ASSERT_TRUE(space.Until([&] { return Environment::Now().fogDensity != day; }, 10)) << bySwitch;
    NewSession::ForAll();
    EXPECT_TRUE(space.Until([&] { return Environment::Now().fogDensity == day; }, 10)) << bySwitch;
    // A late message could still bring the night back, so the day is checked again after half a
    // second.
    space.stage.Run(0.5);
    EXPECT_EQ(Environment::Now().fogDensity, day) << bySwitch;
  }
}

}  // namespace
