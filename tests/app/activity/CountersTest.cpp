// Counters and dice: one number for everybody, whoever stays.
#include "app/activity/counters/CounterVariable.h"
#include "app/activity/counters/DiceRoller.h"
#include "app/blocks/language/values/VariablesManager.h"
#include "app/lab/devices/LabDice.h"
#include "app/making/catalogue/PrefabPhotonSpawnManager.h"
#include "app/space/elements/DeviceLink.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "app/space/nodes/ElementText.h"
#include "tests/support/app/Blocks.h"
#include "tests/support/app/ElementsTest.h"

using namespace Quelt::Creator;

namespace {

TEST(DiceRoller, EachNumberHasItsOwnSide) {
  // Each entry is where that number sits on the unturned die. FaceUp must turn this side to the
  // top, so for face 3 Forward comes out with a y of 1.
  const Vector3 sides[]{Up, -Right, Forward, -Forward, Right, -Up};
  for (int face = 1; face <= 6; ++face) EXPECT_NEAR((DiceRoller::FaceUp(face) * sides[face - 1]).y, 1, 1e-4f) << face;
}

TEST(CounterVariable, NumbersAreWrittenShortly) {
  // A Float keeps two decimals at most and no empty ones, so 3.251 gives 3.25 and 2 stays 2. Text
  // passes through with its markup untouched.
  const struct {
    VariableType type;
    const char *value, *words;
  } cases[]{{VariableType::Float, "2.5", "2.5"},    {VariableType::Float, "2", "2"},
            {VariableType::Float, "3.251", "3.25"}, {VariableType::Int, "-7", "-7"},
            {VariableType::Bool, "true", "true"},   {VariableType::String, "<b>x", "<b>x"}};
  for (const auto& [type, value, words] : cases)
    EXPECT_EQ(CounterVariable::FormatValue(*Make<Variable>("v", type, value)), words);
}

struct CountersTest : ElementsTest {
  Ref<RuntimeMadeObject> die, counter;
  // The asserts need a function without a result. The scene must be loaded before anything is
  // placed in it.
  void Open() {
    Enter();
    Furnish();
    ASSERT_TRUE(Until([&] { return maker->IsSceneFullyLoaded; }));
    counter = Put("CounterVariable", "Score");
    die = Put("Dice", "Die");
    ASSERT_TRUE(counter && die);
  }
  // Placing takes a while, so this waits for the result and then lets the room catch up before a
  // test touches the object.
  Ref<RuntimeMadeObject> Put(const char* what, const char* name) {
    auto made = PrefabPhotonSpawnManager::Place(what, name, {{0, 0, 2}, {}, One});
    EXPECT_TRUE(Until([&] { return made.Done(); }));
    CatchUp();
    return made.Result();
  }
  std::string Shown() { return counter->node().Get<CounterVariable>()->valueDisplay->label->text(); }
};

TEST_F(CountersTest, ACounterFollowsItsVariableAlsoOneThatComesLater) {
  Open();
  auto& shows = *counter->node().Get<CounterVariable>();
  EXPECT_EQ(Shown(), "0");
  // Without a variable there is nowhere to keep the sum, so the 3 is dropped and the value stays
  // 0.
  shows.AddValue(3);
  EXPECT_EQ(shows.GetValue(), 0) << "of no variable";
  TestPage page;
  page.Run(
      {AtStart({Block("action_link_counter_to_variable", {{"target", "Score"}, {"variable", "[Scene] points"}})})});
  // The name was not known yet when the block ran. The same block runs again below, once points
  // exists.
  EXPECT_FALSE(shows.HasVariable());
  Variable& points = SceneVariablesManager::Instance().AddVariable("points", VariableType::Float, "2.5");
  page.Run(
      {AtStart({Block("action_link_counter_to_variable", {{"target", "Score"}, {"variable", "[Scene] points"}})})});
  CatchUp();
  EXPECT_EQ(Shown(), "2.5");
  points.Set(4);
  EXPECT_EQ(Shown(), "4");
  // The link outlives its variable: the display falls back to 0, and a new variable of the same
  // name is picked up without another block, even with another type.
  SceneVariablesManager::Instance().RemoveVariable("points");
  EXPECT_EQ(Shown(), "0");
  SceneVariablesManager::Instance().AddVariable("points", VariableType::Int, "7");
  EXPECT_EQ(Shown(), "7") << "it is linked by its name";
}

TEST_F(CountersTest, WhatADieShowsIsWrittenDownByWhoDecides) {
  Open();
  DestroyNow(*die->node().Get<Quelt::Interactables::LabDice>());  // it would roll in its place
  auto& roller = *die->node().Get<DiceRoller>();
  Variable& rolled = SceneVariablesManager::Instance().AddVariable("rolled", VariableType::Int, "0");
  // This link is how a rolled number gets from the die into the scene variable.
  die->node().Get<CounterVariable>()->LinkToVariable("rolled", std::string(SceneVariablesManager::ReservedPageId));
  TestPage page;
  Variable& after = page.Add("after");
  page.Run({AtStart({Block("action_roll_dice", {{"target", "Die"}, {"wait", "Wait"}}),
                     Block("variables_set_variable", {{"variable", "after"}, {"value", 1}})})});
  // The second roll has to be asked for while the first one still runs, else nothing would have to
  // wait.
  ASSERT_TRUE(Until([&] { return roller.isRolling(); }));
  roller.RollToDesiredNumber(5);  // waits for the first
  stage.Run(1.6);
  EXPECT_GT(rolled.Int(), 0);
  // The first number is written by now, but the block waits for the queued roll too. That one
  // shows its 5 within the next 1.7 seconds, and the block goes on within another 0.6.
  EXPECT_EQ(after.Float(), 0);
  stage.Run(1.7);
  EXPECT_EQ(rolled.Int(), 5);
  EXPECT_EQ(roller.rolledNumber(), 5);
  stage.Run(0.6);
  EXPECT_EQ(after.Float(), 1) << "once all has come to rest";
  // Numbers past the last side are held at 6. Show only turns the die, so the variable keeps the 5
  // of the last real roll.
  roller.Show(9);
  EXPECT_EQ(roller.rolledNumber(), 6);
  EXPECT_EQ(rolled.Int(), 5) << "who comes later writes nothing";
}

}  // namespace
