// Lines drop in every classroom. What somebody does meanwhile counts once, and for those whom it is meant for.
#include "app/activity/gates/QueltGates.h"
#include "app/activity/items/QueltBag.h"
#include "app/activity/items/QueltItems.h"
#include "app/activity/objectives/QueltObjectives.h"
#include "app/activity/players/QueltPlayers.h"
#include "app/activity/questions/QuestionTypes.h"
#include "app/activity/quizzes/QueltQuizzes.h"
#include "app/activity/scoring/QueltScore.h"
#include "app/blocks/world/WorldPointerListener.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/network/Multiplayer.h"
#include "tests/support/app/ElementsTest.h"
#include "tests/support/app/OtherDevice.h"
#include "tests/support/app/OwnSpace.h"
#include "tests/support/app/SpaceScripts.h"

using namespace Quelt::Creator;
using Net = QueltCreatorNet;

namespace {

constexpr const char* Bell = "12";
constexpr const char* Me = "User who triggered event";

// Lena, whose line breaks, plays in a room with Ben, whose program decides, and Mia.
struct WithoutALine : testing::Test {
  OwnSpace space{Level()};
  std::optional<OtherDevice> ben, mia;

  static TP Level() {
    TP level = ElementsTest::Level();
    level.Textes[0].properties = R"({"players":{"teams":[{"id":"red"},{"id":"blue"}],"assign":{"teams":"host"},
        "scoring":{"onlyRules":true,"scores":[{"id":"points"}]}}})";
    const auto add = [&](const char* id, const char* properties) {
      TPTexte words = level.Textes[0];
      words.randomNumber = id;
      words.properties = properties;
      level.Textes.push_back(words);
    };
    add("21", R"({"gate":{"kind":"barrier"}})");
    add("22", R"({"objectives":{"tasks":[{"id":"ring"},{"id":"wait"}]}})");
    return level;
  }
  std::string MakeItem() {
    ItemDef def;
    def.name.Set("en", "Shell");
    const auto made = QueltItems::Library().Create(def);
    return space.Until([&] { return made.Done(); }) ? made.Result().document->id : "";
  }
  std::string MakeQuiz() {
    QuizDef def = QuizLibrary::Blank("Bells", QuizDef::Graded, "en");
    def.items[0].text.Set("en", "Which one?");
    QuestionTypes::SetWords(def.items[0].data, "choices",
                            {QuestionTypes::Word("a", "en", "This", true), QuestionTypes::Word("b", "en", "That")});
    const auto made = QueltQuizzes::Create(std::move(def));
    return space.Until([&] { return made.Done(); }) ? made.Result().document->id : "";
  }
  void Meet() {
    for (auto [device, name] : {std::pair(&ben, "ben"), std::pair(&mia, "mia")}) {
      space.service.AddPerson(name);
      device->emplace(space.service.address(), space.scene, name);
      ASSERT_EQ((*device)->Ask("enter", space), "there");
      (*device)->Ask("play", space);
      if (device == &ben) ASSERT_TRUE(space.Enter());
    }
    QueltEditPresenter::Ensure().Session().SetEditing(false);
    ASSERT_TRUE(space.Until([] { return Net::EveryoneNow().size() == 3 && SpaceScripts::Count("rings") == 0; }));
    ASSERT_FALSE(Net::Decides());
  }
  // Whatever `deeds` does, the room hears it when she is back.
  void WhileTheLineIsDown(const std::function<void()>& deeds) {
    Multiplayer::Client().line()->Break();
    ASSERT_TRUE(space.Until([] { return !Multiplayer::InRoom(); }));
    deeds();
    space.stage.Run(0.3);
    ASSERT_FALSE(Multiplayer::InRoom());
    ASSERT_TRUE(space.Until([] { return Multiplayer::InRoom(); }));
  }
  static std::string NameOf(const RoomPlayer* player) { return Net::NameOf(player); }
};

TEST_F(WithoutALine, WhatAClickCausesIsForWhoHasClicked) {
  const std::string shell = MakeItem(), quiz = MakeQuiz();
  ASSERT_TRUE(SpaceScripts::Keep(
      space, {"rings"},
      {Script("trigger_selection_on_mouse", {{"action", "Click"}, {"target", Bell}},
              {CountUp("rings"), Block("score_add", {{"n", 5}, {"score", "points"}, {"audience", Me}}),
               Block("players_set_team", {{"audience", Me}, {"team", "red"}}),
               Block("items_give", {{"n", 1}, {"item", shell}, {"audience", Me}}),
               Block("zones_open_gate", {{"gate", "21"}, {"audience", Me}}),
               Block("objectives_complete", {{"action", "Complete"}, {"task", "22/ring"}, {"audience", Me}}),
               Block("quiz_start",
                     {{"quiz", quiz}, {"audience", Me}, {"pacing", "Self paced"}, {"wait", "Don't wait"}})})}));
  Meet();
  WhileTheLineIsDown([&] { space.Element(Bell).node().Need<WorldPointerListener>().Clicked(); });

  const struct {
    const char* deed;
    std::function<int(RoomPlayer*)> count;
  } deeds[]{
      {"points", [](RoomPlayer* who) { return static_cast<int>(QueltScore::Get("points", who)) / 5; }},
      {"teams", [](RoomPlayer* who) { return QueltPlayers::TeamOf(who) == "red" ? 1 : 0; }},
      {"things", [&](RoomPlayer* who) { return QueltBag::CountOf(who, shell); }},
      {"gates", [](RoomPlayer* who) { return QueltGates::Get("21").IsOpenFor(who) ? 1 : 0; }},
      {"tasks", [](RoomPlayer* who) { return QueltObjectives::Find("22")->ProgressOf(who).IsDone("ring") ? 1 : 0; }},
      {"quizzes", [](RoomPlayer* who) {
         return static_cast<int>(
             std::ranges::count_if(QueltQuizzes::Runs(), [&](const auto& run) { return run.IsFor(who); }));
       }}};
  for (const auto& [deed, count] : deeds) {
    EXPECT_TRUE(space.Until([&] { return count(Net::Me()) > 0; }, 15)) << deed;
  }
  space.Until([] { return false; }, 1);
  for (const auto& [deed, count] : deeds) {
    for (RoomPlayer* player : Net::Everyone())
      EXPECT_EQ(count(player), player == Net::Me()) << deed << " of " << NameOf(player);
  }
  EXPECT_EQ(SpaceScripts::Count("rings"), 1);
}

}  // namespace
