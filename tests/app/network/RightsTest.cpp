// Who may do what in a room. Whoever asks for more gets an answer.
#include <gtest/gtest-spi.h>

#include "app/activity/dialogues/SharedRun.h"
#include "app/activity/players/QueltPlayers.h"
#include "app/activity/players/RoleDesk.h"
#include "app/blocks/language/ScriptEffects.h"
#include "app/blocks/pages/SceneBlocks.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/network/FixedViews.h"
#include "app/network/Multiplayer.h"
#include "app/network/hub/HubRights.h"
#include "app/network/hub/HubRoom.h"
#include "app/network/hub/QueltSessions.h"
#include "service/rooms/Rights.h"
#include "tests/support/app/Blocks.h"
#include "tests/support/app/ElementsTest.h"
#include "tests/support/app/ScriptsTest.h"

using namespace Quelt::Creator;
using Net = QueltCreatorNet;

namespace {

// In every test, the program knows what the service would drop.
const bool knows = [] {
  // Requests and notices have separate rights, so the code picks the table before the kind is
  // looked up. True means that during play only the master may send it. This runs while the
  // program starts, before the first test.
  HubRights::OnlyDecidersMay = [](uint8_t code, std::string_view kind) {
    const auto what = code == HubRoom::RequestCode ? Rights::Request : Rights::Notice;
    return Rights::Standard().Find(what, kind).inPlay == Rights::Master;
  };
  return true;
}();

// Events with another code, without a list or with an empty one don't count. The kind is the first
// entry of the list, and an entry that isn't text is read as empty.
bool Heard(const Guest& guest, std::string_view kind) {
  return std::ranges::any_of(guest.heard, [&](const RoomEvent& event) {
    const RoomList* list = event.code == 71 ? event.content.As<RoomList>() : nullptr;
    return list && !list->empty() && (*list)[0].Or<std::string>("") == kind;
  });
}

TEST_F(ElementsTest, HostsByRoleAndCoMakersMayWhatItsOwnerMay) {
  PlainWorld::LetOnlyPlay(backend.service);
  TP level = Level();
  level.Textes[0].properties = R"({"players":{"roles":[{"id":"boss","host":true},{"id":"cook"}]}})";
  Enter();
  Furnish(level);
  // The roles must have been read from the scene before one is handed out below.
  ASSERT_TRUE(Until([&] { return maker->IsSceneFullyLoaded && !QueltPlayers::Setup().roles.empty(); }));
  Guest &eve = Meet("eve"), &jonas = Meet("jonas"), &lena = Meet("lena");
  // Four people are the three guests and ourselves.
  ASSERT_TRUE(Until([&] { return eve.In() && jonas.In() && lena.In() && People() == 4; }));
  // From here on the three differ: jonas may write, lena has the role that hosts, and eve has
  // neither.
  PlainWorld::LetWrite(backend.service, 42, "jonas");
  Net::SetInfo(Net::Find(lena.actor()), RoleDesk::Role, "boss");
  ASSERT_TRUE(Until([&] { return QueltPlayers::MayEdit(Net::Find(jonas.actor())); })) << "while he is there";

  // Most of these wishes name nothing that exists, since only the answer matters: whether
  // "hub.refused" comes back or not.
  const char* const requests[][2]{{"players.shuffle", ""},      {"players.balance", ""},
                                  {"quiz.launch", "{}"},        {"present.music", R"({"action":"stop"})"},
                                  {"present.play", "none"},     {"present.stop", ""},
                                  {"present.skip", "none"},     {"lab.restore", R"({"name":"none"})"},
                                  {"gate.set", R"({"id":""})"}, {"docs.show", R"({"id":"none"})"}};
  for (const auto& [kind, wish] : requests) {
    for (Guest* guest : {&eve, &jonas, &lena}) {
      // What was heard is emptied before each kind, so a refusal can't be left over from the one
      // before.
      guest->heard.clear();
      guest->client->post.Raise(70, RoomList{kind, wish}, Protocol::To::Master);
    }
    CatchUp();
    EXPECT_TRUE(Heard(eve, "hub.refused")) << kind;
    EXPECT_FALSE(Heard(jonas, "hub.refused")) << kind;
    EXPECT_FALSE(Heard(lena, "hub.refused")) << kind;
  }

  // Whoever makes the scene also leads there.
  struct Ear : Object {
    int heard = 0;
    void Hands(bool) { ++heard; }
  };
  // The ear only counts. It is attached to lena's view, while eve and jonas call through views of
  // their own with the same fixed id.
  const auto ear = Make<Ear>();
  const auto hands = [](Guest& guest) {
    auto view = Make<RoomView>(*guest.client);
    view->SetId(FixedViews::RaisedHands);
    return view;
  };
  const auto heard = hands(lena);
  heard->calls.Add("RPC_AllowHandRasing", ear.Get(), &Ear::Hands);
  for (Guest* guest : {&eve, &jonas}) {
    hands(*guest)->Call(CallTo::Others, "RPC_AllowHandRasing", false);
    CatchUp();
    // Taking the count also sets it back to 0 for the next guest. Compared with a truth value, it
    // must be exactly 1 for jonas and 0 for eve.
    EXPECT_EQ(std::exchange(ear->heard, 0), guest == &jonas) << guest->name;
  }

  // The session's log keeps what she decides about answers.
  Json boss;
  (*QueltSessions::DescribePlayer)(Net::Find(lena.actor()), boss);
  EXPECT_TRUE(FlagOf(boss, "host"));

  // What hosts tell others reaches them, and a learner's word isn't taken for a host's.
  using Quelt::UI::QueltToasts;
  for (Guest* guest : {&eve, &jonas, &lena}) {
    // The last guest's toast has to be gone first, or it would pass for an answer to the next
    // message.
    QueltToasts::DismissAll();
    stage.Run(1);
    guest->client->post.RaiseTo(Net::Me()->actor, 71, RoomList{"score.message", "Look behind you"});
    CatchUp();
    // Whether there is a toast at all is asked before it is looked up. It must show for jonas and
    // lena, but not for eve.
    EXPECT_EQ(stage.Has("Toast") && stage.Find("Toast").shown(), guest != &eve) << guest->name;
  }
}

TEST_F(RoomsTest, ALearnerIsToldThatTheyMayNot) {
  PlainWorld::LetOnlyPlay(backend.service, "");
  // She is in the room before us, so the decision lies with her and we are the learner here.
  Come("lena");
  Enter();
  ASSERT_FALSE(Net::Decides());
  // Each such mistake shows in whatever test it happens.
  EXPECT_NONFATAL_FAILURE(Net::Request("players.shuffle"), "'players.shuffle' is sent by somebody who may not");
  // What the room itself refuses is answered, too.
  Net::Request("older.delete", std::string("none"));
  EXPECT_TRUE(Until([&] { return stage.Has("Toast") && stage.Find("Toast").shown(); }));
}

// What a learner's device does in the name of a script: the scene must have a block that does so.
TEST_F(ScriptsTest, BlocksMayCauseTheDeedsOfOthers) {
  // The handlers registered below can outlast this test, so what they write to must do so too. It
  // is emptied because it keeps its content between runs.
  static std::vector<std::string> done;
  done.clear();
  for (const char* block : {"characters_do", "characters_say", "paths_go_to", "sound_play_effect"})
    ScriptEffects::Register(block, [](const std::string& what, const ScriptRun&) { done.push_back(what); }, {block});
  PlainWorld::LetOnlyPlay(backend.service);
  UnifiedPageDocument page;
  page.PageId = page.PageName = "Page";
  page.SceneId = SceneNumber;
  page.Version = 2;
  // The page starts with nothing but a wait, which causes none of the four deeds.
  page.Roots = {AtStart({Block("control_wait_seconds", {{"seconds", 1}})})};
  Keep(page);
  EnterScripts();
  Guest& eve = Come("eve");
  // Each effect carries its own kind as payload, and the handler notes the payload. The result is
  // therefore the list of kinds that were let through, in the order they were sent.
  const auto does = [&] {
    done.clear();
    for (const char* kind : {"characters_do", "characters_say", "paths_go_to", "sound_play_effect"}) {
      const Json effect{{"kind", kind}, {"payload", kind}};
      eve.client->post.Raise(71, RoomList{"effects.told", WriteJson(effect)}, Protocol::To::Others);
    }
    CatchUp();
    return done;
  };
  EXPECT_EQ(does(), std::vector<std::string>{});
  // A dialogue of several people that her device drives.
  const std::string key = std::string(SharedRun::Prefix) + "talk";
  // While the room says that eve runs this dialogue, her device may move characters, but nothing
  // more. Setting the property to null takes that right away again.
  eve.client->SetRoomProperties({{key, Record::Write(SharedState{.dialogue = "none", .runner = eve.actor()})}});
  CatchUp();
  EXPECT_EQ(does(), std::vector<std::string>{"characters_do"});
  eve.client->SetRoomProperties({{key, nullptr}});
  CatchUp();
  EXPECT_EQ(does(), std::vector<std::string>{});
  // A cutscene covers three of the four; the sound stays out.
  page.Roots = {AtStart({Block("present_cutscene")})};
  page.Version = 3;
  PageManager::Instance->Take(page);
  EXPECT_EQ(does(), (std::vector<std::string>{"characters_do", "characters_say", "paths_go_to"}));
  // Rights follow the page as it is now. With the cutscene gone, only the walking that following
  // needs is left.
  page.Roots = {AtStart({Block("characters_follow")})};
  page.Version = 4;
  PageManager::Instance->Take(page);
  EXPECT_EQ(does(), std::vector<std::string>{"paths_go_to"});
}

TEST_F(ScriptsTest, WhatALearnersDeviceDoesForItselfNeedsNoRight) {
  // It is static so that the handler can count without capturing anything.
  static int done;
  done = 0;
  ScriptEffects::Register("wave", [](const std::string&, const ScriptRun&) { ++done; }, {"wave"});
  PlainWorld::LetOnlyPlay(backend.service, "");
  const int32_t lena = Come("lena").actor();
  Enter();
  // Also if her line drops, and this device has to decide: that one may do everything.
  SceneBlocks::mayDecide = [](const RoomPlayer*) { return false; };
  const Ref<SceneMaker> maker = PlainWorld::Open(stage);
  maker->UseDetails({});
  maker->node().Need<PageManager>();
  ASSERT_TRUE(Until([&] { return ScriptEffects::Transport.Get() && Net::Find(lena); }));
  // The audience is the player who triggered the script, so the actor put into the run settles
  // whom the effect is for.
  const auto send = [&](const RoomPlayer& about) {
    const ScriptRun run{.TriggerActor = about.actor};
    ScriptEffects::Send("wave", "", Audience::TriggeringPlayer, &run);
  };
  send(*Net::Me());
  // The count is checked without any waiting: an effect for ourselves is done within the call.
  EXPECT_EQ(done, 1);
  // The same effect for somebody else needs a right that we lack, and the attempt is reported as a
  // test failure, which is expected here.
  EXPECT_NONFATAL_FAILURE(send(*Net::Find(lena)), "'wave' is sent by somebody who may not");
}

}  // namespace
