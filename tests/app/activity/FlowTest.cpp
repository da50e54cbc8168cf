// What the blocks of all features share: whom an event is about, and how often it counts.
#include "app/activity/flow/CreatorFlowBlocks.h"
#include "app/activity/flow/FeatureTrigger.h"
#include "app/activity/flow/PersonLists.h"
#include "app/activity/results/NewSession.h"
#include "app/blocks/language/DynamicDropdownRegistry.h"
#include "app/blocks/language/ObjectSelectorRegistry.h"
#include "app/blocks/language/RecordLists.h"
#include "app/blocks/language/values/SharedValues.h"
#include "engine/physics/Body.h"
#include "engine/physics/Collider.h"
#include "tests/support/app/Blocks.h"
#include "tests/support/app/LearnersTest.h"

using namespace Quelt::Creator;
using Net = QueltCreatorNet;

namespace {

// Somebody crosses a line, and everybody hears who.
PerRun<Event<bool>> crossed;
PerRun<Event<const std::vector<RoomPlayer*>&>> rang;
// What is so now, as opposed to what an event once said. Cross writes it, and LeavesTrigger asks
// it again before a late start.
PerRun<bool> inside;

// Starts when somebody leaves. FireCalmly holds back starts that follow too quickly and asks the
// question it was given before a late one: if they are inside again by then, it is dropped.
class LeavesTrigger final : public FeatureTrigger {
  void Hook() override { Hear(*crossed, &LeavesTrigger::OnCross); }
  void OnCross(bool in) {
    if (!in) FireCalmly([] { return !*inside; });
  }
};
// Runs the script for those who rang: About puts them into the run, and blocks for the "User who
// triggered event" find their people there.
class BellTrigger final : public FeatureTrigger {
  void Hook() override { Hear(*rang, &BellTrigger::OnRing); }
  void OnRing(const std::vector<RoomPlayer*>& by) { FireForRoom("bell", ScriptRun::About(by)); }
};

struct FlowTest : LearnersTest {
  TestPage page;
  // Refers into page, so page must be declared before it: members are set up in that order, and
  // Add needs the page to exist.
  const Variable& counted = page.Add("counted", VariableType::Int);
  FlowTest() {
    BlockCommandRegistry::Register<LeavesTrigger>("test_leaves");
    BlockCommandRegistry::Register<BellTrigger>("test_bell");
  }
  // Goes in frames of 0.05, so that whatever waits for time gets its turn in between; Wait(0.5)
  // makes about ten of them.
  void Wait(double seconds) {
    for (double past = 0; past < seconds; past += 0.05) stage.Frame(0.05);
  }
  // Puts the setup of the players into the first text of the level before the room is furnished,
  // then waits for its roles. So players has to name at least one role, or the wait runs out.
  void Open(const std::string& players = R"({"roles":[{"id":"cook"},{"id":"pilot"}],"assign":{"roles":"host"}})") {
    TP level = Level();
    level.Textes[0].properties = R"({"players":)" + players + "}";
    Enter();
    Furnish(level);
    ASSERT_TRUE(Until([&] { return maker->IsSceneFullyLoaded && !QueltPlayers::Setup().roles.empty(); }));
  }
  // inside is set before the event is raised, because the trigger may ask for it while it handles
  // the event.
  void Cross(bool in) {
    inside = in;
    (*crossed)(in);
  }
};

TEST_F(FlowTest, WhoPacesAtAnEdgeIsHeardAtLast) {
  page.Run({Script("test_leaves", {}, {CountUp("counted")})});
  // Four times out in one moment: the first starts the script at once, and the other three become
  // one late start. So the count goes to 1 and then to 2, not to 4.
  for (int i = 0; i < 4; ++i) {
    Cross(true);
    Cross(false);
  }
  EXPECT_EQ(counted.Int(), 1);
  Wait(3.2);
  EXPECT_EQ(counted.Int(), 2) << "they are outside";
  // Out, then in again. When the calm time is over, inside is true, so the late start is dropped
  // and the count stays at 2.
  Cross(false);
  Cross(true);
  Wait(7);
  EXPECT_EQ(counted.Int(), 2) << "they came back";
  page.context->Stop(false);
  Cross(false);
  EXPECT_EQ(counted.Int(), 2);
}

TEST_F(FlowTest, WhatATeamDidIsForTheTeam) {
  Open();
  RoomPlayer &lena = *Net::Find(Come("lena").actor()), &ben = *Net::Find(Come("ben").actor());
  // The role is given before the condition is asked, so whoever was a pilot is a cook by then.
  // That is why counted is still 0 after the three rings.
  page.Run({Script("test_bell", {},
                   {Block("players_give_role", {{"audience", "User who triggered event"}, {"role", "cook"}}),
                    Block("control_if", {{"condition", Block("reporter_i_have_role", {{"target", "pilot"}})}},
                          {{CountUp("counted")}})})});
  // Gives the roles as own/first guest/second guest, with nothing where there is none: "/cook/"
  // says that just the first guest has one. CatchUp lets the roles arrive before they are read.
  const auto roles = [&] {
    CatchUp();
    return std::string(QueltPlayers::RoleOf()) + "/" + std::string(QueltPlayers::RoleOf(&lena)) + "/" +
           std::string(QueltPlayers::RoleOf(&ben));
  };
  (*rang)({&lena});
  EXPECT_EQ(roles(), "/cook/") << "the device that decides has a user of its own";
  QueltPlayers::Assign(&lena, "pilot", std::nullopt, true);
  EXPECT_EQ(roles(), "/pilot/");
  (*rang)({&lena, &ben});
  EXPECT_EQ(roles(), "/cook/cook");
  (*rang)({});
  EXPECT_EQ(roles(), "cook/cook/cook") << "where there is nobody, all are meant";
  EXPECT_EQ(counted.Int(), 0);

  QueltPlayers::Assign(&ben, "pilot", std::nullopt, true);
  // This page gives no roles. Otherwise a ring would turn the pilot into a cook before the
  // condition is asked.
  page.Run({Script("test_bell", {},
                   {Block("control_if", {{"condition", Block("reporter_i_have_role", {{"target", "pilot"}})}},
                          {{CountUp("counted")}})})});
  CatchUp();
  (*rang)({&lena});
  EXPECT_EQ(counted.Int(), 0);
  (*rang)({&ben});
  EXPECT_EQ(counted.Int(), 1) << "the condition is about whom the script is about";
}

TEST_F(FlowTest, WhoComesBackHasHadTheirRole) {
  Open();
  // Two scripts watch the same role in different ways and share one counter, so the count rises by
  // 2 when the role is news: to 2, 4 and 6.
  const Blocks roots{Script("events_when_condition",
                            {{"condition", Block("reporter_i_have_role", {{"target", "cook"}})}}, {CountUp("counted")}),
                     Script("trigger_player_gets_role", {{"role", "cook"}}, {CountUp("counted")})};
  page.Run(roots);
  QueltPlayers::Assign(Net::Me(), "cook", std::nullopt, true);
  EXPECT_TRUE(Until([&] { return counted.Int() == 2; }));
  page.context->JoiningRun = true;
  page.Run(roots);
  Wait(1);
  EXPECT_EQ(counted.Int(), 2) << "who comes back has had it";
  // The role has to be lost first, and for long enough that the condition is seen to be false.
  // Then its return is news to both scripts.
  QueltPlayers::Assign(Net::Me(), "pilot", std::nullopt, true);
  CatchUp();
  Wait(2);
  QueltPlayers::Assign(Net::Me(), "cook", std::nullopt, true);
  EXPECT_TRUE(Until([&] { return counted.Int() == 4; })) << "and hears of it when it happens again";
  // With a new start number, what is true already counts as news again, and 4 becomes 6.
  ++page.context->StartNumber;
  page.Run(roots);
  EXPECT_TRUE(Until([&] { return counted.Int() == 6; }));
}

// What is true already is news to whoever begins from the start, while the room and its scripts go on.
TEST_F(FlowTest, WhoBeginsAnewIsAskedAnew) {
  Open();
  // The role is there before the page runs, so the first count comes from what is true at the
  // start.
  QueltPlayers::Assign(Net::Me(), "cook", std::nullopt, true);
  page.Run({Script("events_when_condition", {{"condition", Block("reporter_i_have_role", {{"target", "cook"}})}},
                   {CountUp("counted")})});
  EXPECT_TRUE(Until([&] { return counted.Int() == 1; }));
  Wait(1);
  EXPECT_EQ(counted.Int(), 1);
  NewSession::For(*Net::Me());
  EXPECT_TRUE(Until([&] { return counted.Int() == 2; }));
}

TEST_F(FlowTest, WhoChangesRolesInRoundsStartsTheirScriptEachTime) {
  Open();
  page.Run({Script("trigger_player_gets_role", {{"role", "cook"}}, {CountUp("counted")})});
  int times = 0;
  // After these steps times is 1, 1, 2, 2 and 3. The empty text takes the role away, so the last
  // "cook" is a change again.
  for (const char* role : {"cook", "pilot", "cook", "", "cook"}) {
    QueltPlayers::Assign(Net::Me(), role, std::nullopt, true);
    CatchUp();
    times += role == std::string("cook");
    EXPECT_TRUE(Until([&] { return QueltPlayers::RoleOf() == role && counted.Int() == times; }, 5)) << times;
  }
}

// What a team shares starts a script once for the team, also if the device that decides isn't in it.
TEST_F(FlowTest, AConditionOfATeamIsForTheTeam) {
  // Static, because the lambda that reads it captures nothing and is registered beyond this test.
  // It is cleared in case an earlier run has left a team in it.
  static std::string holds;
  holds.clear();
  BoolReporters::Register("test_team_holds",
                          [](const RoomPlayer* who, const std::string&) { return QueltPlayers::TeamOf(who) == holds; });
  SharedValues::Add("test_team_holds", [](const std::string&) { return HeldBy::Team; });
  Open(R"({"roles":[{"id":"cook"}],"teams":[{"id":"red"},{"id":"blue"}],"assign":{"roles":"host","teams":"host"}})");
  RoomPlayer &lena = *Net::Find(Come("lena").actor()), &ben = *Net::Find(Come("ben").actor());
  QueltPlayers::Assign(Net::Me(), std::nullopt, "blue", true);
  // With this, all three have a team before the page runs. holds is still empty and fits none of
  // them, so the condition starts out false.
  for (const RoomPlayer* player : {&lena, &ben}) QueltPlayers::Assign(player, std::nullopt, "red", true);
  CatchUp();
  page.Run({Script(
      "events_when_condition", {{"condition", Block("test_team_holds")}},
      {Block("players_give_role", {{"audience", "User who triggered event"}, {"role", "cook"}}), CountUp("counted")})});
  Wait(0.5);
  EXPECT_EQ(counted.Int(), 0);
  holds = "red";
  Wait(0.5);
  CatchUp();
  EXPECT_EQ(counted.Int(), 1);
  EXPECT_EQ(QueltPlayers::RoleOf(), "");
  EXPECT_EQ(QueltPlayers::RoleOf(&lena), "cook");
  EXPECT_EQ(QueltPlayers::RoleOf(&ben), "cook");
}

// A notebook of a team is each person's own where they have no team.
TEST_F(FlowTest, WhoHasNoTeamIsAskedAlone) {
  static bool mine;
  mine = false;
  // Once mine is set, this holds for this person alone, or where nobody is named. The guest
  // without a team gets false, which shows that people without a team are asked one by one.
  BoolReporters::Register("test_own_holds",
                          [](const RoomPlayer* who, const std::string&) { return mine && (!who || who == Net::Me()); });
  SharedValues::Add("test_own_holds", [](const std::string&) { return HeldBy::TeamOrPerson; });
  Open(R"({"roles":[{"id":"cook"}],"teams":[{"id":"red"}],"assign":{"roles":"host","teams":"host"}})");
  RoomPlayer &lena = *Net::Find(Come("lena").actor()), &ben = *Net::Find(Come("ben").actor());
  QueltPlayers::Assign(&lena, std::nullopt, "red", true);
  CatchUp();
  page.Run({Script(
      "events_when_condition", {{"condition", Block("test_own_holds")}},
      {Block("players_give_role", {{"audience", "User who triggered event"}, {"role", "cook"}}), CountUp("counted")})});
  Wait(0.5);
  EXPECT_EQ(counted.Int(), 0);
  mine = true;
  Wait(0.5);
  CatchUp();
  EXPECT_EQ(counted.Int(), 1);
  EXPECT_EQ(QueltPlayers::RoleOf(), "cook");
  for (const RoomPlayer* other : {&lena, &ben}) EXPECT_EQ(QueltPlayers::RoleOf(other), "");
}

TEST_F(FlowTest, WhoeverPutsTheKeyToTheChestCausedIt) {
  Open();
  const RoomPlayer& lena = *Net::Find(Come("lena").actor());
  // Makes a thing that scripts can name and that can touch others. Its body is kinematic, so it
  // doesn't fall and moves just when the test moves it.
  const auto put = [&](const char* name, float x) -> Node& {
    Node& thing = stage.Add(name);
    thing.SetPosition({x, 50, 0});
    thing.Add<ObjectSelectorItem>();
    thing.Add<Collider>().SetBox({}, One);
    thing.Add<Body>([](Body& body) { body.SetKinematic(true); });
    return thing;
  };
  put("Chest", 0).Get<Collider>()->SetTrigger(true);
  Node& key = put("Key", 9);
  page.Run(
      {Script("trigger_collision_on_pair_collision", {{"target1", "Key"}, {"target2", "Chest"}, {"action", "Enter"}},
              {Block("players_give_role", {{"audience", "User who triggered event"}, {"role", "cook"}})})});
  // The script gets ready while the two are 9 apart, since "Enter" is about the moment they meet.
  // At 0.5 their boxes overlap.
  Wait(1.5);
  key.SetPosition({0.5f, 50, 0});
  Wait(0.5);
  CatchUp();
  EXPECT_EQ(QueltPlayers::RoleOf(), "cook");
  EXPECT_EQ(QueltPlayers::RoleOf(&lena), "") << "she only looked on";
}

// Whichever of the two the block names first, and whoever has the chest.
TEST_F(FlowTest, WhoeverHoldsTheKeyCausedItAlsoWhereTheChestHearsIt) {
  Open();
  Guest& guest = Come("lena");
  const RoomPlayer& lena = *Net::Find(guest.actor());
  auto key = Make<RoomView>(*guest.client);
  // The guest's client places the key, and this view has the same id on that client. What it calls
  // arrives here as the guest's doing.
  key->SetId(PlaceAs(guest, "SceneMaker/TextPrefab", "77", 9));
  ASSERT_TRUE(Until([] { return RuntimeMadeObject::WithId("77"); }));
  Node& node = RuntimeMadeObject::WithId("77")->node();
  node.Add<Collider>().SetBox({}, One);
  node.Need<Body>().SetKinematic(true);
  Node& chest = stage.Add("Chest");
  chest.SetPosition({20, 50, 0});
  chest.Add<ObjectSelectorItem>();
  chest.Add<Collider>([](Collider& shape) {
    shape.SetBox({}, One);
    shape.SetTrigger(true);
  });
  page.Run(
      {Script("trigger_collision_on_pair_collision", {{"target1", "Chest"}, {"target2", "77"}, {"action", "Enter"}},
              {Block("players_give_role", {{"audience", "User who triggered event"}, {"role", "cook"}})})});
  Wait(1.5);
  // Moves the key to 0.2 from the middle of the chest. This device sees them meet, but the key is
  // the guest's, so the role must go to her.
  key->Call(CallTo::Others, "RpcCurrentPose", Vector3{20, 50, 0.2f}, Quaternion(), One, true);
  EXPECT_TRUE(Until([&] { return QueltPlayers::RoleOf(&lena) == "cook"; }, 10));
  EXPECT_EQ(QueltPlayers::RoleOf(), "");
}

TEST_F(FlowTest, TwoScriptsForbidTwoThings) {
  Open();
  Guest& lena = Come("lena");
  RoomPlayer* player = Net::Find(lena.actor());
  // "7" is forbidden twice but stands in the list once, after "9", where the last call put it.
  for (const char* id : {"7", "9", "7"}) PersonLists::Set(PersonLists::MayNotUse, id, true, {player, Net::Me()});
  EXPECT_EQ(Net::Info(player, "nouse"), "9,7");
  // A learner's device asks in the name of a script, and the scene has none.
  const std::string wish = R"({"list":"nouse","id":"9","on":false,"actors":[)" + std::to_string(player->actor) + "]}";
  lena.client->post.Raise(70, RoomList{"people.list", wish}, Protocol::To::Master);
  CatchUp();
  EXPECT_EQ(Net::Info(player, "nouse"), "9,7");
  // Lifted for the guest alone: this person was given the same two and still may not use "9".
  for (const char* id : {"7", "9"}) PersonLists::Set(PersonLists::MayNotUse, id, false, {player});
  EXPECT_EQ(Net::Info(player, "nouse"), "");
  EXPECT_TRUE(PersonLists::Has(PersonLists::MayNotUse, "9"));
  EXPECT_FALSE(PersonLists::Has(PersonLists::MayNotUse, "99"));
  // Said to all, it is done at once: a script may go on with an exception.
  PersonLists::Set(PersonLists::MayNotUse, "5", true, std::nullopt);
  EXPECT_EQ(Net::Info(player, "nouse"), "5");
  PersonLists::Set(PersonLists::MayNotUse, "5", false, {Net::Me()});
  CatchUp();
  EXPECT_FALSE(PersonLists::Has(PersonLists::MayNotUse, "5"));
}

TEST(CreatorFlowBlocks, KnowWhatMeansOff) {
  for (const char* off : {"Off", " off ", "No", "Block", "0", "false"})
    EXPECT_FALSE(CreatorFlowBlocks::IsOn(Choice(off))) << off;
  // An empty choice counts as on, so a block in which nothing was chosen isn't taken for off.
  for (const char* on : {"On", "Allow", "1", "true", ""}) EXPECT_TRUE(CreatorFlowBlocks::IsOn(Choice(on))) << on;
}

TEST(RecordLists, OfferIdsAndSayNames) {
  Stage stage{StartQuelt};
  // The record without an id is left out of the options. The one without a name stays and comes
  // first, before East and North, which gives "3", "1", "2".
  static std::vector<NamedRecord> gates{{"2", "North"}, {"1", "East"}, {"", "Lost"}, {"3", ""}};
  RecordLists::Add("test.gates", [] { return RecordLists::Sorted(gates); }, "flow.creator.pathGone");
  const DropdownList& list = *DynamicDropdownRegistry::Get("test.gates");
  EXPECT_EQ(list.options(), (std::vector<std::string>{"3", "1", "2"}));
  EXPECT_EQ(list.say("2", ""), "North");
  EXPECT_EQ(list.say("", ""), "");
  // An id that fits no record is told by a phrase instead of the id itself, and a record without a
  // name gets the same phrase.
  const std::string gone = list.say("9", "");
  EXPECT_NE(gone, "9");
  EXPECT_EQ(list.say("3", ""), gone);
  // The new name is read after a frame has passed, so the list may keep its names within one frame
  // but not beyond it.
  gates[0].name = "South";
  stage.Frame();
  EXPECT_EQ(list.say("2", ""), "South");
}

}  // namespace
