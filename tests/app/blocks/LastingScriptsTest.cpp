// Scripts go on when the device that runs them leaves.
#include "app/blocks/language/BlockCatalog.h"
#include "app/blocks/language/LastingScripts.h"
#include "app/network/Multiplayer.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "engine/scene/Clock.h"
#include "tests/support/app/Blocks.h"
#include "tests/support/app/ElementsTest.h"
#include "tests/support/app/OwnSpace.h"
#include "tests/support/app/ScriptsTest.h"
#include "tests/support/app/SpaceScripts.h"

using Quelt::Creator::QueltCreatorNet;

namespace {

UnifiedBlock Pause(float seconds) { return Block("control_wait_seconds", {{"seconds", seconds}}); }

struct LastingScriptsTest : ScriptsTest {
  static UnifiedPageDocument Page(Blocks roots) {
    UnifiedPageDocument page;
    page.PageId = page.PageName = "Lesson";
    page.SceneId = std::to_string(TheScene);
    page.Version = 2;
    page.Variables = {{"before", "int", "0"}, {"after", "int", "0"}};
    page.Roots = std::move(roots);
    return page;
  }
  static int Here(const char* key) {
    return PageManager::Instance->GetPage("Lesson")->VariablesManager->GetVariableByKey(key)->Int();
  }
};

// A countdown of the room, which the first device runs.
TEST_F(LastingScriptsTest, GoOnFromTheirWaitWhenTheDecidingDeviceIsKilled) {
  Keep(Page({AtStart({CountUp("before"), Pause(8), CountUp("after")})}));
  OtherDevice jonas(backend.service, "jonas", SceneNumber);
  There(jonas, "enter");
  EnterScripts();
  ASSERT_TRUE(Until([] { return Here("before") == 1; }));
  ASSERT_EQ(Here("after"), 0);
  jonas.Kill();
  EXPECT_TRUE(Until([] { return Here("after") == 1; }, 15));
  EXPECT_EQ(Here("before"), 1);
}

// It was too busy to tell who came what runs here, and then it dies.
TEST_F(LastingScriptsTest, GoOnForWhomNobodyToldOfThem) {
  Keep(Page({AtStart({CountUp("before"), Pause(8), CountUp("after")})}));
  OtherDevice jonas(backend.service, "jonas", SceneNumber);
  There(jonas, "enter");
  ASSERT_TRUE(jonas.Says("1", "value before"));  // whoever is there already would hear it counted
  const Ref<SceneMaker> world = EnterWorld();
  ASSERT_TRUE(Until([] { return !QueltCreatorNet::RoomInfoStartingWith(LastingScripts::Key).empty(); }));
  jonas.Freeze(true);
  world->node().Need<PageManager>();
  ASSERT_TRUE(Until([] { return PageManager::Instance->GetPage("Lesson"); }));
  stage.Run(10);  // nobody waits for him so long
  ASSERT_TRUE(PhotonCobblenewSync::Instance->IsInStep());
  jonas.Kill();
  EXPECT_TRUE(Until([] { return Here("after") == 1; }));
  EXPECT_EQ(Here("before"), 0) << "it has begun already";
}

// A countdown keeps to the clock, whoever counts.
TEST_F(LastingScriptsTest, RoundsThatWereDueMeanwhileAreMadeUpFor) {
  UnifiedPageDocument page = Page({Script("events_every_seconds", {{"seconds", 1}}, {CountUp("before")})});
  Keep(page);
  OtherDevice jonas(backend.service, "jonas", SceneNumber);
  There(jonas, "enter");
  EnterScripts();
  ASSERT_TRUE(Until([] { return Here("before") >= 2; }));
  const double since = Multiplayer::Client().Seconds() - Here("before");
  jonas.Freeze(true);
  ASSERT_TRUE(Until([] { return QueltCreatorNet::Decides(); }, 30));
  const double counted = Multiplayer::Client().Seconds() - since, from = Clock::RealTime();
  stage.Run(3);
  EXPECT_GT(counted, 8);
  EXPECT_NEAR(Here("before"), counted + Clock::RealTime() - from, 4);  // a busy machine counts late
}

// Whoever plays alone has nobody who could go on for them. Their line drops in the middle of a wait.
TEST_F(LastingScriptsTest, GoOnWithoutOthersOnceTheLineIsBack) {
  Keep(Page({AtStart({CountUp("before"), Pause(2), CountUp("after")})}));
  EnterScripts();
  ASSERT_TRUE(Until([] { return Here("before") == 1; }));
  Until([] { return false; }, 0.5);
  Multiplayer::Client().line()->Break();
  ASSERT_TRUE(Until([] { return !Multiplayer::InRoom(); }));
  ASSERT_TRUE(Until([] { return Multiplayer::InRoom(); }));
  EXPECT_TRUE(Until([] { return Here("after") == 1; }));
  EXPECT_EQ(Here("before"), 1);
}

// Another device may be about to take the script over, and would do the same again.
TEST_F(LastingScriptsTest, WaitWhileNothingIsHeardFromTheRoom) {
  Keep(Page({AtStart({CountUp("before"), Pause(15), CountUp("after")})}));
  EnterScripts();
  ASSERT_TRUE(Until([] { return !QueltCreatorNet::RoomInfoStartingWith(LastingScripts::Key).empty(); }));
  ASSERT_EQ(Here("after"), 0);
  Multiplayer::Client().line()->Freeze(true);
  std::this_thread::sleep_for(std::chrono::seconds(2));
  for (int i = 0; i < 80; ++i) stage.Frame(0.25);  // few, as the line is given up after ten seconds
  EXPECT_EQ(Here("after"), 0);
  Multiplayer::Client().line()->Freeze(false);
  EXPECT_TRUE(Until([] { return Here("after") == 1; }));
}

// Somebody has pressed a thing. Their program dies before its script is through, or sleeps so long that others go on.
TEST(LastingScripts, GoOnForWhoPressedSomething) {
  for (const bool dies : {true, false}) {
    SCOPED_TRACE(dies ? "dies" : "sleeps");
    OwnSpace space(ElementsTest::Level());
    const UnifiedBlock pressed = Block("trigger_selection_on_mouse", {{"action", "Click"}, {"target", "12"}});
    const UnifiedBlock away = Block("motion_move_to", {{"target", "11"}, {"x", 5}, {"y", 1}, {"z", 2}, {"dur", 8}});
    const UnifiedBlock around = Block("motion_rotate_by", {{"target", "11"}, {"ry", 450}, {"dur", 8}});
    const UnifiedBlock large = Block("motion_scale_to", {{"target", "11"}, {"x", 3}, {"y", 2}, {"z", 4}, {"dur", 8}});
    ASSERT_TRUE(SpaceScripts::Keep(
        space, {"before", "after", "moved", "turned", "grown"},
        {Script(pressed, {CountUp("before"), Pause(8), CountUp("after")}), Script(pressed, {away, CountUp("moved")}),
         Script(pressed, {around, CountUp("turned")}), Script(pressed, {large, CountUp("grown")})}));
    OtherDevice other(space.service.address(), space.scene);
    ASSERT_EQ(other.Ask("enter", space), "there");
    other.Ask("play", space);
    ASSERT_TRUE(space.Enter());
    ASSERT_TRUE(space.Until([] { return SpaceScripts::Count("before") >= 0; }));
    const Quaternion from = SpaceVisit::Element("11").node().rotation();
    ASSERT_TRUE(space.Until([&] {
      if (SpaceScripts::Count("before") == 0) other.Ask("click 12", space);  // its script may not listen yet
      return SpaceScripts::Count("before") == 1;
    }));
    ASSERT_TRUE(space.Until([] { return QueltCreatorNet::RoomInfoStartingWith(LastingScripts::Key).size() == 4; }));
    ASSERT_EQ(SpaceScripts::Count("after"), 0);
    ASSERT_EQ(SpaceScripts::Count("moved"), 0);
    if (dies) {
      other.Kill();
    } else {
      other.Freeze(true);
      space.Until([end = NetLoop::Now() + 17] { return NetLoop::Now() > end; });
      other.Freeze(false);
    }
    const std::vector<std::string> ends{"after", "moved", "turned", "grown"};
    EXPECT_TRUE(space.Until(
        [&] { return std::ranges::all_of(ends, [](auto& end) { return SpaceScripts::Count(end) > 0; }); }, 40));
    space.Until([] { return false; }, 3);
    for (const std::string& end : ends) EXPECT_EQ(SpaceScripts::Count(end), 1) << end;
    EXPECT_EQ(SpaceScripts::Count("before"), 1);
    const Node& thing = SpaceVisit::Element("11").node();
    EXPECT_LT(Distance(thing.position(), {5, 1, 2}), 0.05f);
    EXPECT_LT(Angle(thing.rotation(), Quaternion::Euler({0, 450, 0}) * from), 1);
    EXPECT_LT(Distance(thing.localScale(), {3, 2, 4}), 0.05f);
  }
}

// Their program crashes, and they start it again. What the script has for them comes all the same.
TEST(LastingScripts, FindWhoPressedSomethingAtTheirNewProgram) {
  OwnSpace space(ElementsTest::Level());
  const auto say = [](const char* words) {
    return Block("action_set_text_value",
                 {{"target", "11"}, {"value", words}, {"audience", "User who triggered event"}});
  };
  ASSERT_TRUE(SpaceScripts::Keep(space, {"before"},
                                 {Script("trigger_selection_on_mouse", {{"action", "Click"}, {"target", "12"}},
                                         {CountUp("before"), Pause(8), say("For you")})}));
  ASSERT_TRUE(space.Enter());
  const auto comes = [&](OtherDevice& device) {
    ASSERT_EQ(device.Ask("enter", space), "there");
    device.Ask("play", space);
  };
  const auto somebodyReads = [&space](const char* words) {
    return space.Until(
        [words] {
          return std::ranges::any_of(QueltCreatorNet::EveryoneNow(), [words](const RoomPlayer* player) {
            const auto all = QueltCreatorNet::InfoStartingWith(player, "told.");
            return player != QueltCreatorNet::Me() &&
                   std::ranges::any_of(all, [words](auto& one) { return one.second.find(words) != std::string::npos; });
          });
        },
        20);
  };
  OtherDevice other(space.service.address(), space.scene);
  comes(other);
  ASSERT_TRUE(space.Until([&] {
    if (SpaceScripts::Count("before") == 0) other.Ask("click 12", space);  // its script may not listen yet
    return SpaceScripts::Count("before") == 1;
  }));
  ASSERT_TRUE(space.Until([] { return !QueltCreatorNet::RoomInfoStartingWith(LastingScripts::Key).empty(); }));
  other.Kill();
  OtherDevice again(space.service.address(), space.scene);
  comes(again);
  EXPECT_TRUE(somebodyReads("For you"));
}

// Every block that can stand in a script, with a wait behind it. They begin with the page, or somebody has clicked a
// thing. The device that runs them dies, sleeps so long that others go on, or leaves as people do.
enum class Away { Dies, Sleeps, Leaves };
struct Parting : testing::TestWithParam<std::tuple<bool, Away>> {
  static std::string Name(const testing::TestParamInfo<ParamType>& one) {
    const std::string ways[] = {"Dies", "Sleeps", "Leaves"};
    return (std::get<bool>(one.param) ? "WhoClicked" : "TheDecidingDevice") +
           ways[static_cast<size_t>(std::get<Away>(one.param))];
  }
};
INSTANTIATE_TEST_SUITE_P(LastingScripts, Parting,
                         testing::Values(std::tuple(false, Away::Dies), std::tuple(false, Away::Sleeps),
                                         std::tuple(false, Away::Leaves), std::tuple(true, Away::Dies),
                                         std::tuple(true, Away::Leaves)),
                         &Parting::Name);

TEST_P(Parting, EndsNoScriptWhicheverBlockIsInIt) {
  const auto [clicked, away] = GetParam();
  // They end the script, its page or the session, or wait for what never comes.
  const auto ends = [](const BlockDefinition& block) {
    const std::string& id = block.blockId;
    return !(block.connection & Connection::Bottom) || id.starts_with("pages_") || id == "score_end" ||
           id == "control_wait_until";
  };
  const auto begin = [&](Blocks below) {
    return clicked ? Script("trigger_selection_on_mouse", {{"action", "Click"}, {"target", "12"}}, std::move(below))
                   : AtStart(std::move(below));
  };
  OwnSpace space(ElementsTest::Level());
  std::vector<std::string> counts;
  Blocks scripts;
  for (const Own<BlockDefinition>& block : BlockCatalog::Definitions()) {
    if (!block->output.empty() || !(block->connection & Connection::Top) || ends(*block)) continue;
    counts.push_back(block->blockId);
    scripts.push_back(begin({Block(block->blockId), Pause(6), CountUp(block->blockId)}));
  }
  ASSERT_GT(counts.size(), 100u);
  std::vector<std::string> all = counts;
  all.push_back("begun");
  scripts.push_back(begin({CountUp("begun")}));
  ASSERT_TRUE(SpaceScripts::Keep(space, all, std::move(scripts)));
  OtherDevice other(space.service.address(), space.scene);
  ASSERT_EQ(other.Ask("enter", space), "there");
  other.Ask("play", space);
  ASSERT_TRUE(space.Enter());
  ASSERT_TRUE(space.Until([&] { return SpaceScripts::Count(counts[0]) >= 0; }));
  if (clicked) {
    ASSERT_TRUE(space.Until([&] {
      other.Ask("click 12", space);  // its scripts may not listen yet
      return other.Ask("count begun", space) == "1";
    }));
  } else {  // from the start, now that both are here
    PageData& page = *PageManager::Instance->GetPage("Scripts");
    PageManager::Instance->StopPage(page);
    ASSERT_TRUE(space.Until([&] { return !page.IsExecuting; }));
    space.Until([] { return false; }, 1);
    PageManager::Instance->ExecutePage(page);
  }
  const auto waiting = [] { return QueltCreatorNet::RoomInfoStartingWith(LastingScripts::Key).size(); };
  ASSERT_TRUE(space.Until([&] { return waiting() >= counts.size(); })) << waiting() << " of " << counts.size();
  ASSERT_FALSE(QueltCreatorNet::Decides());
  if (away == Away::Dies) other.Kill();
  if (away == Away::Sleeps) other.Freeze(true);
  if (away == Away::Leaves) other.Tell("leave");
  const auto done = [&] { return std::ranges::all_of(counts, [](auto& one) { return SpaceScripts::Count(one) > 0; }); };
  space.Until(done, 45);
  if (away == Away::Sleeps) other.Freeze(false);
  space.Until([] { return false; }, 2);
  for (const std::string& count : counts) EXPECT_EQ(SpaceScripts::Count(count), 1) << count;
}

}  // namespace
