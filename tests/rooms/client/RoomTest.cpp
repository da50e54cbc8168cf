/*
 * Drives real room clients against a house with a server and checks what people in a room may rely
 * on: who is master, in which order events come, what is kept for latecomers, who owns an object,
 * and what happens when a line or the house goes down. Come puts a guest into a room, and Lamp
 * writes down the calls that reach it on one device. Tests act through one client, wait with Until
 * or Settle, and then compare the logs of the others. Nothing sent can be expected elsewhere
 * before such a wait.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "tests/rooms/House.h"

using testing::ElementsAre;
using testing::IsEmpty;
using State = RoomClient::State;

namespace {
// One device's copy of an object that can be called. Two lamps on different clients belong
// together because they carry the same view id, and log holds the calls in the order in which they
// ran.
struct Lamp final : Object {
  explicit Lamp(RoomClient& client, int32_t id) : view(Make<RoomView>(client)) {
    view->calls.Add("RPC_SetName", this, &Lamp::SetName);
    view->calls.Add("RPC_Move", this, &Lamp::Move);
    view->calls.Add("RPC_Fails", this, &Lamp::Fails);
    view->SetId(id);
  }
  // Callers send just the name. SentBy is filled in on arrival, with the time in milliseconds and
  // the sender, who may be null; that is noted as 0.
  void SetName(const std::string& name, const SentBy& by) {
    log.push_back(name);
    at = by.at;
    sender = by.sender ? by.sender->actor : 0;
  }
  void Move(Vector3 to, int32_t steps) {
    log.push_back("moved " + std::to_string(int(to.x)) + " " + std::to_string(steps));
  }
  // Throws on purpose: calls that come after it must still run.
  void Fails() { throw std::runtime_error("as it should"); }
  Own<RoomView> view;
  std::vector<std::string> log;
  uint64_t at = 0;
  int sender = 0;
};

class RoomTest : public HouseTest {
 protected:
  Guest& Come(const std::string& name, const std::string& room = "scene:42") {
    Guest& guest = guests_.Add(name);
    guest.patience = 0.05;
    guest.Meet(room, room + "-" + name);
    // The guest is already counted here, so the first one becomes user 101 and the second 102.
    // Tests below rely on these numbers.
    guest.Connect(house_->url(), "for " + std::to_string(100 + guests_.all.size()));
    EXPECT_TRUE(guests_.Until([&] { return guest.In(); }));
    return guest;
  }
  // What the lamp of somebody hears who comes only now.
  std::vector<std::string> HeardLate(size_t count) {
    Guest& cem = guests_.Add("Cem");
    Own<Lamp> late;
    // The lamp is made at the moment of joining, so it is there for the kept calls the room tells
    // a newcomer.
    cem.client->RoomJoined.Listen(&cem, [&] { late = Make<Lamp>(*cem.client, 5); });
    cem.Meet("scene:42", "x");
    cem.Connect(house_->url(), "for 7");
    EXPECT_TRUE(guests_.Until([&] { return late && late->log.size() == count; }));
    // Stays null if the room was never joined; an empty list then fails the caller's comparison
    // instead of crashing it.
    return late ? late->log : std::vector<std::string>();
  }
  void Settle() { EXPECT_TRUE(guests_.Settle()); }
  static std::vector<int> Codes(const Guest& guest) {
    std::vector<int> codes;
    for (auto& event : guest.heard) codes.push_back(event.code);
    return codes;
  }
};
}  // namespace

TEST_F(RoomTest, PeopleWithTheSameKeyMeetAndSeeEachOther) {
  Guest &ada = Come("Ada"), &ben = Come("Ben"), &eve = Come("Eve", "scene:7");
  ASSERT_TRUE(guests_.Until([&] { return ada.client->room()->players.size() == 2; }));
  // Ben offered a name of his own, but a room with his key was already open, so he is in Ada's.
  EXPECT_EQ("scene:42-Ada", ben.client->room()->name);
  EXPECT_EQ("scene:7-Eve", eve.client->room()->name);
  RoomPlayer* seen = ada.client->room()->Find(ben.actor());
  ASSERT_TRUE(seen);
  EXPECT_EQ("Ben", seen->nickname);
  EXPECT_EQ("102", seen->userId);
  EXPECT_FALSE(seen->local);
  EXPECT_TRUE(ada.client->IsMaster());
  EXPECT_FALSE(ben.client->IsMaster());
  EXPECT_EQ("scene:42", *ben.client->room()->properties.Get<std::string>("MatchKey"));
}

TEST_F(RoomTest, EventsReachWhomTheyAreForInOneOrder) {
  Guest &ada = Come("Ada"), &ben = Come("Ben"), &cem = Come("Cem");
  ben.client->Raise(1, "to others");
  ben.client->Raise(2, "to all", RoomClient::To::All);
  ben.client->Raise(3, "to the master", RoomClient::To::Master);
  ben.client->RaiseTo({cem.actor()}, 4, "to one");
  // Unlike a plain Raise, a list of receivers may include the sender, so Ben hears his own 5.
  ben.client->RaiseTo({cem.actor(), ben.actor()}, 5, RoomList{1, 1.5, "two"});
  Settle();
  // Ada is master and so gets 3, but not 4 and 5, which name others. Ben misses 1 because it goes
  // to others by default.
  EXPECT_THAT(Codes(ada), ElementsAre(1, 2, 3));
  EXPECT_THAT(Codes(ben), ElementsAre(2, 5));
  EXPECT_THAT(Codes(cem), ElementsAre(1, 2, 4, 5));
  EXPECT_EQ(ben.actor(), cem.heard[3].sender);
  EXPECT_EQ(RoomValue(RoomList{1, 1.5, "two"}), cem.heard[3].content);

  // However two people talk at once, everybody hears it in the same order.
  for (auto& guest : guests_) guest->heard.clear();
  for (int i = 0; i < 200; ++i) (i % 2 ? ada : ben).client->Raise(6, i, RoomClient::To::All);
  Settle();
  ASSERT_EQ(200u, cem.heard.size());
  for (size_t i = 0; i < 200; ++i) {
    // Which of the two was first doesn't matter, as long as position i holds the same event for
    // all three. The two speakers hear their own words at that place too, not at the moment of
    // sending.
    EXPECT_EQ(ada.heard[i].content, cem.heard[i].content);
    EXPECT_EQ(ben.heard[i].content, cem.heard[i].content);
  }
}

TEST_F(RoomTest, LatecomersGetWhatIsKeptBeforeWhatHappens) {
  using Keep = RoomClient::Keep;
  Guest& ada = Come("Ada");
  auto spawn = [](int32_t view) { return RoomTable{{"photonviewid", view}, {"prefabname", "Chair"}}; };
  for (int32_t view : {100001, 100002, 100003}) ada.client->Raise(22, spawn(view), RoomClient::To::Others, Keep::Yes);
  // The keys are single bytes here and not strings; the filter that clears this event must use the
  // same type of key.
  ada.client->Raise(80, RoomTable{{uint8_t{0}, 7}, {uint8_t{3}, Bytes{1}}}, RoomClient::To::Others, Keep::Yes);
  ada.client->SetRoomProperties({{"it.4", "open"}, {"ct.1", 1}});
  Guest& ben = Come("Ben");
  Settle();
  EXPECT_THAT(Codes(ben), ElementsAre(22, 22, 22, 80));
  EXPECT_EQ(ada.actor(), ben.heard[0].sender);
  // A filter needs to name only some of the fields. This one says nothing of prefabname and still
  // takes out the second chair.
  ada.client->ForgetEvents(22, RoomTable{{"photonviewid", 100002}});
  // Somebody else clears it: whoever sent it does not matter, only what the filter names.
  ben.client->ForgetEvents(80, RoomTable{{uint8_t{0}, 7}});
  // Setting a property to null removes it, so Cem doesn't find the key at all.
  ben.client->SetRoomProperties({{"ct.1", nullptr}});
  Settle();
  Guest& cem = Come("Cem");
  EXPECT_EQ(nullptr, cem.client->room()->properties.Find(RoomKey("ct.1")));
  EXPECT_EQ("open", *cem.client->room()->properties.Get<std::string>("it.4"));
  Settle();
  ASSERT_THAT(Codes(cem), ElementsAre(22, 22));
  // With 100002 gone, the second of the two chairs is 100003: what remains keeps its order.
  EXPECT_EQ(RoomValue(spawn(100003)), cem.heard[1].content);
}

TEST_F(RoomTest, CallsRunOnTheObjectWithTheirExactTypes) {
  Guest &ada = Come("Ada"), &ben = Come("Ben");
  auto here = Make<Lamp>(*ada.client, 5), there = Make<Lamp>(*ben.client, 5);
  here->view->Call(CallTo::Everyone, "RPC_SetName", "at once");
  // Everyone runs the call on the caller's device before it returns, without the room.
  EXPECT_THAT(here->log, ElementsAre("at once"));
  // Neither this failing call nor the next one, whose argument types don't fit, may leave a trace
  // or stop the one after them.
  here->view->Call(CallTo::Others, "RPC_Fails");
  here->view->Call(CallTo::Others, "RPC_Move", Vector3{3, 0, 0}, 4.0f);  // a float is no int32
  const double sent = ben.client->Seconds();
  here->view->Call(CallTo::EveryoneInOrder, "RPC_Move", Vector3{3, 0, 0}, 4);
  // In order means that the caller's own lamp waits as well until the call comes back from the
  // room.
  EXPECT_EQ(1u, here->log.size());
  Settle();
  EXPECT_THAT(here->log, ElementsAre("at once", "moved 3 4"));
  EXPECT_THAT(there->log, ElementsAre("at once", "moved 3 4"));
  EXPECT_EQ(ada.actor(), there->sender);
  EXPECT_NEAR(static_cast<double>(there->at) / 1000, sent, 2);

  // "Remove, then send" leaves the latest alone for those who come later, whoever sent the one before.
  here->view->Call(CallTo::EveryoneKept, "RPC_SetName", "first");
  here->view->Call(CallTo::EveryoneKept, "RPC_Move", Vector3{1, 0, 0}, 1);
  Settle();
  // Ben takes out a kept call that Ada made. Forgetting goes by the object and the name of the
  // call, so "moved 1 1" stays.
  there->view->ForgetCalls("RPC_SetName");
  there->view->Call(CallTo::EveryoneInOrderKept, "RPC_SetName", "second");
  Settle();
  // The earlier calls weren't kept, and "first" was forgotten. The people who were there have
  // still run all of them.
  EXPECT_THAT(HeardLate(2), ElementsAre("moved 1 1", "second"));
  EXPECT_THAT(here->log, ElementsAre("at once", "moved 3 4", "first", "moved 1 1", "second"));
}

TEST_F(RoomTest, HeldTrafficWaitsWhileTheLineLives) {
  Guest& ada = Come("Ada");
  auto lamp = Make<Lamp>(*ada.client, 5);
  lamp->view->Call(CallTo::EveryoneKept, "RPC_SetName", "kept");
  Settle();
  Guest& ben = guests_.Add("Ben");
  // Held from the moment of joining, so that neither the kept call nor the live event can slip
  // through before the test looks.
  ben.client->RoomJoined.Listen(&ben, [&] { ben.client->Hold(true); });
  ben.Meet("scene:42", "x");
  ben.Connect(house_->url(), "for 7");
  ASSERT_TRUE(guests_.Until([&] { return ben.In(); }));
  ada.client->Raise(1, "live");
  guests_.Run(0.2);
  EXPECT_THAT(ben.heard, IsEmpty());
  // The lamp is built while traffic is held, so the kept call has to wait for it instead of
  // running against nothing.
  auto late = Make<Lamp>(*ben.client, 5);
  // Holding stops only what comes in; Ben can still speak and is heard.
  ben.client->Raise(2, "still heard");
  ASSERT_TRUE(guests_.Until([&] { return Codes(ada) == std::vector{2}; }));
  ben.client->Hold(false);
  ASSERT_TRUE(guests_.Until([&] { return Codes(ben) == std::vector{1}; }));
  EXPECT_THAT(late->log, ElementsAre("kept"));
}

// Else it would be further and further behind, where others say more than it can hear.
TEST_F(RoomTest, ASlowDeviceHearsMoreInAFrameTheMoreThereIs) {
  Guest &ada = Come("Ada"), &ben = Come("Ben");
  ben.client->Hold(true);
  for (int i = 0; i < 120; ++i) ada.client->Raise(1, i);
  // When Ada's echo is back, the room has had all 120 events before it. The short run after it
  // gives them time to reach Ben's device.
  Guest::SayEcho(*ada.client);
  ASSERT_TRUE(guests_.Until([&] { return ada.echoes > 0; }));
  guests_.Run(0.2);
  ben.client->Happened.Listen(&ben, [](const RoomEvent&) { usleep(13'000); });
  ben.client->Hold(false);
  ben.client->Pump();
  // Each event costs 13 milliseconds, so four take about 52 in a single Pump, and all 120 would
  // take more than a second and a half.
  EXPECT_GE(ben.heard.size(), 4u);
}

TEST_F(RoomTest, WhatIsToldToAPartThatIsntBuiltYetWaitsForIt) {
  Guest& ada = Come("Ada");
  auto lamp = Make<Lamp>(*ada.client, 5);
  lamp->view->Call(CallTo::EveryoneInOrderKept, "RPC_SetName", "kept");
  Settle();
  Guest& ben = Come("Ben");
  lamp->view->Call(CallTo::Others, "RPC_SetName", "live");
  Settle();
  // His line drops, and the room tells him again what it keeps.
  ben.client->RoomJoined.Listen(&ben, [&] { ben.client->filter = [](const RoomEvent&) { return true; }; });
  ben.client->Disconnect(Cause::ClientTimeout);
  ASSERT_TRUE(guests_.Until([&] { return ben.returns == 1 && ben.In(); }));
  Settle();
  auto late = Make<Lamp>(*ben.client, 5);
  lamp->view->Call(CallTo::Others, "RPC_SetName", "later");
  ASSERT_TRUE(guests_.Until([&] { return late->log.size() == 3; }));
  Settle();
  // The room didn't keep "live", so after the drop it can only come from what Ben's client had put
  // aside. "kept" is there once although it was told twice, and "later" doesn't overtake them.
  EXPECT_THAT(late->log, ElementsAre("kept", "live", "later"));
}

TEST_F(RoomTest, OfTwoWhoExpectTheSameOneWins) {
  Guest &ada = Come("Ada"), &ben = Come("Ben");
  ada.client->SetRoomProperties({{"cobblenew_locks", "none"}});
  Settle();
  std::vector<std::string> reported;
  ben.client->RoomPropertiesChanged.Listen(
      &ben, [&](const RoomTable& changes) { reported.push_back(*changes.Get<std::string>("cobblenew_locks")); });
  // The second table is a condition: the change counts only if the property still has that value
  // when the request reaches the room. That is why Ada's own copy doesn't change before the
  // answer.
  ada.client->SetRoomProperties({{"cobblenew_locks", "Ada's"}}, {{"cobblenew_locks", "none"}});
  EXPECT_EQ("none", *ada.client->room()->properties.Get<std::string>("cobblenew_locks"));  // not before it is told
  // Sends Ada's request ahead of Ben's, so that it is certain who wins. Ben's condition no longer
  // holds then, and nobody is told of his change.
  ada.client->Flush();
  guests_.Run(0.05);
  ben.client->SetRoomProperties({{"cobblenew_locks", "Ben's"}}, {{"cobblenew_locks", "none"}});
  Settle();
  EXPECT_THAT(reported, ElementsAre("Ada's"));
  EXPECT_EQ("Ada's", *ben.client->room()->properties.Get<std::string>("cobblenew_locks"));
  // Properties of another player can be set too, and reach that player.
  ada.client->SetProperties(*ada.client->room()->Find(ben.actor()), {{"sc", 12}});
  Settle();
  EXPECT_EQ(12, *ben.client->me().properties.Get<int32_t>("sc"));
}

TEST_F(RoomTest, ADroppedPlayerComesBackToHisPlace) {
  Guest &ada = Come("Ada"), &ben = Come("Ben");
  std::vector<std::string> told;
  ben.client->PlayerAway.Listen(&ben, [&](RoomPlayer& player) { told.push_back(player.nickname + " away"); });
  ben.client->PlayerLeft.Listen(&ben, [&](RoomPlayer& player) { told.push_back(player.nickname + " gone"); });
  ben.client->PlayerBack.Listen(&ben, [&](RoomPlayer& player) { told.push_back(player.nickname + " back"); });
  ben.client->MasterChanged.Listen(&ben, [&](RoomPlayer* master) { told.push_back("master " + master->nickname); });
  ada.client->SetProperties(ada.client->me(), {{"sc", 5}});
  Settle();
  int32_t actor = ada.actor();
  // Holding on to the old room keeps its address from being used again. Otherwise the comparison
  // below could find two different rooms equal.
  Own<JoinedRoom> before(ada.client->room());
  ada.client->line()->Break();
  // The room's time goes on meanwhile, without a jump.
  double last = ada.client->Seconds(), largest = 0;
  ASSERT_TRUE(guests_.Until([&] {
    const double now = ada.client->Seconds();
    // Keeps the largest step between two looks at the clock, forwards or backwards: from 10.00 to
    // 10.02 it is 0.02. A clock that started anew on reconnecting would show as a big one.
    largest = std::max(largest, std::abs(now - std::exchange(last, now)));
    return ada.returns == 1;
  }));
  EXPECT_LT(largest, 1);
  EXPECT_THAT(ada.causes, ElementsAre(Cause::ReceiveException));
  EXPECT_EQ(actor, ada.actor());
  EXPECT_FALSE(before == ada.client->room());
  EXPECT_EQ(5, *ada.client->me().properties.Get<int32_t>("sc"));
  EXPECT_FALSE(ada.client->IsMaster());  // a return does not take it back
  Settle();
  // Others hear of a drop as being away and not as leaving, and the master changes at once without
  // waiting for a return.
  EXPECT_THAT(told, ElementsAre("Ada away", "master Ben", "Ada back"));
  Guest& cem = Come("Cem");
  cem.client->MasterChanged.Listen(&cem, [&](RoomPlayer* master) { told.push_back("master " + master->nickname); });
  cem.client->PlayerLeft.Listen(&cem, [&](RoomPlayer& player) { told.push_back(player.nickname + " gone"); });
  told.clear();
  ben.client->Leave();
  ada.client->Leave();
  ASSERT_TRUE(guests_.Until([&] { return told.size() == 4; }));
  // The new master is named before the old one is reported gone. Ada follows Ben, since she was
  // there before Cem.
  EXPECT_THAT(told, ElementsAre("master Ada", "Ben gone", "master Cem", "Ada gone"));
  ASSERT_TRUE(guests_.Until([&] { return !ben.In(); }));
  EXPECT_EQ(1u, cem.client->room()->players.size());
}

TEST_F(RoomTest, WhoIsAwayIsntThere) {
  Guest &ada = Come("Ada"), &ben = Come("Ben");
  const auto there = [&] { return house_->rooms.WhoIsIn("scene:42-Ada").people; };
  EXPECT_THAT(there(), ElementsAre(101, 102));
  // A longer absence, so that the test can see the list without her before she is back.
  ada.patience = 1;
  ada.client->line()->Break();
  // She still has her place in the room, but the list of people leaves her out while her line is
  // down.
  EXPECT_TRUE(guests_.Until([&] { return there() == std::vector<int64_t>{102}; }));
  EXPECT_TRUE(guests_.Until([&] { return there().size() == 2; })) << "she is back";
  ben.client->Leave();
  EXPECT_TRUE(guests_.Until([&] { return there() == std::vector<int64_t>{101}; }));
}

// Ada's line drops, and life goes on without her.
TEST_F(RoomTest, WhatOneMissedIsToldAfterwards) {
  Guest &ada = Come("Ada"), &ben = Come("Ben"), &cem = Come("Cem");
  ada.patience = 0.4;
  auto lamp = Make<RoomView>(*ada.client);
  // The number comes from Cem's range, so the lamp is his until he leaves.
  lamp->SetId(cem.client->AllocateViewId());
  ben.client->SetProperties(ben.client->me(), {{"av", "old"}, {"team", 1}});
  ASSERT_TRUE(guests_.Until([&] { return ada.client->room()->players.size() == 3; }));
  Settle();
  // Listeners may keep a player across a drop: after the return, changes must be reported on this
  // same object and not on a new one.
  Ref<RoomPlayer> seen(ada.client->room()->Find(ben.actor()));
  std::vector<std::string> told;
  ada.client->PlayerLeft.Listen(&ada, [&](RoomPlayer& player) { told.push_back(player.nickname + " left"); });
  ada.client->MasterChanged.Listen(&ada, [&](RoomPlayer* master) { told.push_back("master " + master->nickname); });
  ada.client->RoomPropertiesChanged.Listen(
      &ada, [&](const RoomTable& changes) { told.push_back("door " + *changes.Get<std::string>("door")); });
  ada.client->PropertiesChanged.Listen(&ada, [&](RoomPlayer& player, const RoomTable& changes) {
    if (player.local) return;
    EXPECT_EQ(&player, seen.Get());
    EXPECT_EQ(changes, (RoomTable{{"av", "new"}, {"team", nullptr}}));
    told.push_back(player.nickname + " changed");
  });
  // The former owner can be gone by the time the change is told, and is then null.
  lamp->Given.Listen(
      &ada, [&](RoomPlayer* from) { told.push_back("lamp from " + (from ? from->nickname : "somebody gone")); });

  ada.client->line()->Break();
  ASSERT_TRUE(guests_.Until([&] { return !ada.In(); }));
  // Said without a line. Her own property has to be told to the room after her return, as the wait
  // at the end checks.
  ada.client->SetProperties(ada.client->me(), {{"av", "hers"}});
  ada.client->SetProperties(*seen, {{"av", "his"}});  // which isn't hers to say again
  cem.client->Leave();
  ben.client->SetProperties(ben.client->me(), {{"av", "new"}, {"team", nullptr}});
  ben.client->SetRoomProperties({{"door", "open"}});
  ASSERT_TRUE(guests_.Until([&] { return ada.client->state() == State::Connecting; }));
  // The news must not get lost or be told twice when it takes two attempts to come back.
  ada.client->Disconnect(Cause::ClientTimeout);  // the first try fails as well
  ASSERT_TRUE(guests_.Until([&] { return ada.returns == 1; }));
  // The changes are told in a fixed order: the master, who left, what changed hands, the room's
  // properties, then the players'. Each is told once, as the difference between what Ada knew and
  // what holds now.
  EXPECT_THAT(told, ElementsAre("master Ben", "Cem left", "lamp from somebody gone", "door open", "Ben changed"));
  EXPECT_TRUE(guests_.Until([&] {
    const std::string* avatar = ben.client->room()->Find(ada.actor())->properties.Get<std::string>("av");
    return avatar && *avatar == "hers";
  }));
}

// Of what the room tells again, what ran already is marked; what it never heard is called again.
TEST_F(RoomTest, CallsRunOnceWhateverTheLineDoes) {
  Guest &ada = Come("Ada"), &ben = Come("Ben");
  ada.patience = 0.4;
  auto here = Make<Lamp>(*ada.client, 5), there = Make<Lamp>(*ben.client, 5);
  there->view->Call(CallTo::EveryoneInOrderKept, "RPC_SetName", "Ben's");
  Settle();
  here->view->Call(CallTo::EveryoneKept, "RPC_SetName", "hers at once");
  here->view->Call(CallTo::EveryoneInOrderKept, "RPC_Move", Vector3{1, 0, 0}, 1);
  Settle();
  // Takes in only what isn't marked as told again, so the log shows what she had really missed.
  ada.client->RoomJoined.Listen(&ada,
                                [&] { ada.client->filter = [](const RoomEvent& event) { return !event.again; }; });

  ada.client->line()->Break();
  // The line is dead, but she hasn't noticed. The forgetting is lost together with the call, so
  // both have to be made up for later.
  here->view->ForgetCalls("RPC_Move");
  here->view->Call(CallTo::EveryoneInOrderKept, "RPC_Move", Vector3{2, 0, 0}, 2);  // nobody hears it
  ASSERT_TRUE(guests_.Until([&] { return !ada.In(); }));
  there->view->Call(CallTo::EveryoneInOrderKept, "RPC_SetName", "meanwhile");
  here->log.clear();
  there->log.clear();
  ASSERT_TRUE(guests_.Until([&] { return ada.returns == 1; }));
  Settle();
  // Her own move is missing here too: a call in order runs nowhere until it has been through the
  // room.
  EXPECT_THAT(here->log, ElementsAre("meanwhile"));
  EXPECT_THAT(there->log, ElementsAre("meanwhile"));
  // Says again what never reached the room. The lost forgetting counts as well, or a latecomer
  // would hear "moved 1 1" too.
  here->view->CallAgain();
  Settle();
  EXPECT_THAT(here->log, ElementsAre("meanwhile", "moved 2 2"));
  EXPECT_THAT(there->log, ElementsAre("meanwhile", "moved 2 2"));

  // Who comes now hears the last move alone.
  EXPECT_THAT(HeardLate(4), ElementsAre("Ben's", "hers at once", "meanwhile", "moved 2 2"));
}

// Words come late from a line that was down or stood still. Whoever said an older one hears the newer one after it.
TEST_F(RoomTest, OfCallsThatTakeEachOthersPlaceTheNewestCounts) {
  Guest &ada = Come("Ada"), &ben = Come("Ben");
  auto here = Make<Lamp>(*ada.client, 5), there = Make<Lamp>(*ben.client, 5);
  Settle();
  // Gives the forgetting a time in the past, as if the words had been under way since then. The
  // call after it takes the place of the kept one only if nothing newer is there.
  const auto say = [&](const Lamp& lamp, const char* name, uint64_t saidAt) {
    lamp.view->ForgetCalls("RPC_SetName", saidAt);
    lamp.view->Call(CallTo::EveryoneInOrderKept, "RPC_SetName", name);
    Settle();
  };
  // Runs for 100 milliseconds first, so that times up to 30 back still lie after the lamps were
  // made.
  guests_.Run(0.1);
  const uint64_t now = ada.client->Now();
  say(*here, "second", now - 20);
  say(*there, "third", now - 10);
  say(*here, "first", now - 30);
  // "first" is older than "third", which the room already has. Ben never hears it. Ada, who said
  // it, hears it and then "third" again, so both lamps end on the same name.
  EXPECT_THAT(here->log, ElementsAre("second", "third", "first", "third"));
  EXPECT_THAT(there->log, ElementsAre("second", "third"));

  // A muted line stands still without breaking. Ada's words are older than Ben's but reach the
  // room after them.
  ada.client->line()->Mute(true);
  here->view->ForgetCalls("RPC_SetName");
  here->view->Call(CallTo::EveryoneInOrderKept, "RPC_SetName", "on its way");
  guests_.Run(0.1);
  there->view->ForgetCalls("RPC_SetName");
  there->view->Call(CallTo::EveryoneInOrderKept, "RPC_SetName", "last");
  guests_.Run(0.1);
  ada.client->line()->Mute(false);
  Settle();
  EXPECT_EQ(here->log.back(), "last");
  EXPECT_EQ(there->log.back(), "last");
  EXPECT_THAT(HeardLate(1), ElementsAre("last"));
}

TEST_F(RoomTest, ObjectsAreMovedByTheirOwnersAlone) {
  Guest &ada = Come("Ada"), &ben = Come("Ben");
  int32_t id = ada.client->AllocateViewId();
  // The creator can be read from the number itself, so ownership at the start needs no message.
  EXPECT_EQ(ada.actor(), Protocol::Creator(id));
  ada.client->Raise(22, RoomTable{{"photonviewid", id}}, RoomClient::To::Others, RoomClient::Keep::Yes);
  auto view = [&](Guest& guest, int32_t number) {
    auto made = Make<RoomView>(*guest.client);
    made->SetId(number);
    return made;
  };
  auto hers = view(ada, id), his = view(ben, id);
  int heard = 0;
  his->Reading.Listen(&ben, [&](StreamReader& in, const SentBy& by) {
    EXPECT_EQ(2.5f, in.Next<float>());
    EXPECT_EQ(ada.actor(), by.sender->actor);
    ++heard;
  });
  hers->Writing.Listen(&ada, [&](RoomList& out) { out.push_back(2.5f); });
  // An object whose values don't change stops streaming after the second time; the run that
  // follows shows that no third one comes.
  ASSERT_TRUE(guests_.Until([&] { return heard == 2; }));  // at rest it is said twice
  guests_.Run(0.15);
  EXPECT_EQ(2, heard);

  // A client that streams what it doesn't own is not heard.
  std::string forged;
  Protocol::Append(forged, Protocol::Say::Stream, [&](WireWriter& to) { to.Int(id).PutAsValue({2.5f}); });
  int astray = 0;
  hers->Reading.Listen(&ada, [&](StreamReader&, const SentBy&) { ++astray; });
  // Goes straight to the line, past the checks in Ben's own client, so it is the other side that
  // has to ignore it.
  ben.client->line()->Send(forged);
  Settle();
  EXPECT_EQ(0, astray);

  // The owner is asked; what she answers is told to all.
  std::vector<std::string> told;
  hers->Asked.Listen(&ada, [&](RoomPlayer& by) { hers->GiveTo(by.actor); });
  his->Given.Listen(&ben, [&](RoomPlayer* from) { told.push_back(from ? from->nickname : "nobody"); });
  EXPECT_FALSE(his->IsMine());
  his->AskForIt();
  // Waits for both devices, as for a moment the two can differ about the owner.
  ASSERT_TRUE(guests_.Until([&] { return his->IsMine() && !hers->IsMine(); }));
  EXPECT_THAT(told, ElementsAre("Ada"));

  // What is free for all changes hands without a word, also that of the scene.
  auto prop = view(ada, 999), same = view(ben, 999);
  prop->SetTaking(RoomView::Taking::Free);
  same->SetTaking(RoomView::Taking::Free);
  Settle();
  EXPECT_TRUE(prop->IsMine());
  same->AskForIt();
  // Taking a free thing counts at once on the taker's device; the former owner learns of it later.
  EXPECT_TRUE(same->IsMine());
  ASSERT_TRUE(guests_.Until([&] { return !prop->IsMine(); }));

  // Whoever leaves for good leaves what he owned to the master.
  ben.client->Leave();
  // Ben owned one thing by gift and one by taking, and both go to Ada, as she is the master.
  ASSERT_TRUE(guests_.Until([&] { return hers->IsMine() && prop->IsMine(); }));
}

// Whoever asks for a thing gets it from the room, unless it is in somebody's hands.
TEST_F(RoomTest, ThingsThatNobodyHoldsGoToWhoeverAsks) {
  Guest &ada = Come("Ada"), &ben = Come("Ben"), &cem = Come("Cem");
  const int32_t id = ben.client->AllocateViewId();
  ben.client->Raise(22, RoomTable{{"photonviewid", id}}, RoomClient::To::Others, RoomClient::Keep::Yes);
  // Each guest has a view of the same vase, so the test can ask what each device believes about
  // its owner.
  std::map<Guest*, Own<RoomView>> vase;
  // One count for all three guests, so a refusal that reached the wrong one as well would show.
  int refused = 0;
  for (Guest* guest : {&ada, &ben, &cem}) {
    vase[guest] = Make<RoomView>(*guest->client);
    vase[guest]->SetTaking(RoomView::Taking::RoomAnswers);
    vase[guest]->SetId(id);
    vase[guest]->Refused.Listen(guest, [&] { ++refused; });
  }
  auto owns = [&](Guest& guest) {
    // True once all three views name this guest, not just the guest's own.
    return guests_.Until(
        [&] { return std::ranges::all_of(vase, [&](auto& one) { return one.second->owner() == guest.actor(); }); });
  };
  Settle();
  vase[&cem]->AskForIt();
  EXPECT_FALSE(vase[&cem]->IsMine());  // not before the room says so
  ASSERT_TRUE(owns(cem));

  vase[&cem]->Hold(true);
  Settle();
  vase[&ben]->AskForIt();
  ASSERT_TRUE(guests_.Until([&] { return refused == 1; }));
  EXPECT_TRUE(vase[&cem]->IsMine());

  // Hands that are away hold nothing. Who comes back takes hold again of what is still theirs.
  const auto drop = [&](Guest& guest) {
    const int32_t actor = guest.actor();
    // With so much patience he doesn't come back by himself, and the test decides when he does.
    // Ada's view of him tells when the room has noticed.
    guest.patience = 1000;
    guest.client->line()->Break();
    return guests_.Until([&] { return ada.client->room()->Find(actor)->inactive && !guest.In(); });
  };
  ASSERT_TRUE(drop(cem));
  cem.client->ReconnectAndRejoin();
  ASSERT_TRUE(guests_.Until([&] { return cem.In(); }));
  Settle();
  vase[&ben]->AskForIt();
  // Cem still owned the vase on his return, so his hold is in force again and Ben is refused a
  // second time.
  ASSERT_TRUE(guests_.Until([&] { return refused == 2; }));
  ASSERT_TRUE(drop(cem));
  // While he is away his hold doesn't count. When he returns, the vase is Ben's, and his old hold
  // must not take it back.
  vase[&ben]->AskForIt();
  ASSERT_TRUE(guests_.Until([&] { return vase[&ben]->IsMine() && vase[&ada]->owner() == ben.actor(); }));
  cem.client->ReconnectAndRejoin();
  ASSERT_TRUE(owns(ben));
  EXPECT_EQ(refused, 2);
}

// A room that closes at once when it is empty, and somebody who comes at that very moment: they find it whole, or a new
// one.
TEST_F(RoomTest, TheLastOneMayLeaveAsTheNextOneComes) {
  Guest &ada = Come("Ada", "scene:1"), &ben = Come("Ben", "scene:2");
  // Joins a room with the key door, or else opens one under the given name. With emptyKept at 0
  // nothing keeps an empty room open.
  auto meet = [](Guest& guest, const std::string& name) {
    guest.client->JoinOrCreate({{"MatchKey", "door"}}, name,
                               {.emptyKept = 0, .properties = {{"MatchKey", "door"}}, .shown = {"MatchKey"}});
  };
  for (Guest* guest : {&ada, &ben}) guest->client->Leave();
  ASSERT_TRUE(guests_.Until([&] { return ada.client->ready() && ben.client->ready() && !ada.In() && !ben.In(); }));
  int together = 0;
  for (int round = 0; round < 60; ++round) {
    Guest &leaves = round % 2 ? ben : ada, &comes = round % 2 ? ada : ben;
    // The name is new in each round, so it tells whether the newcomer found this round's room or
    // opened one of his own.
    const std::string first = "door-" + std::to_string(2 * round);
    meet(leaves, first);
    ASSERT_TRUE(guests_.Until([&] { return leaves.In(); }));
    // A kept event marks the room. Whoever comes into it must hear the event, even if the sender
    // is already gone.
    leaves.client->Raise(1, round, RoomClient::To::Others, RoomClient::Keep::Yes);
    leaves.client->Flush();
    comes.heard.clear();
    // In two of three rounds the newcomer asks just before the other one leaves, in the third just
    // after, so that both orders are tried.
    if (round % 3) meet(comes, first + "b");
    leaves.client->Leave();
    if (round % 3 == 0) meet(comes, first + "b");
    ASSERT_TRUE(guests_.Until([&] { return comes.In() && leaves.client->ready() && comes.client->IsMaster(); }))
        << round;
    bool same = comes.client->room()->name == first;
    together += same;
    // The expected number is the bool itself: one event in the old room, none in a new one. An old
    // room without its event would be half closed.
    ASSERT_TRUE(guests_.Until([&] { return comes.heard.size() == size_t{same}; })) << round;
    EXPECT_EQ(comes.client->room()->players.size(), 1u);
    comes.client->Leave();
    ASSERT_TRUE(guests_.Until([&] { return comes.client->ready() && !comes.In(); }));
  }
  // At least one meeting has to succeed, or the test would only have seen new rooms.
  EXPECT_GT(together, 0);
}

TEST_F(RoomTest, EveryFailureHasItsNumber) {
  struct Case {
    std::string url, ticket;
    Cause cause;
  } cases[] = {{house_->url(), "forged", Cause::AuthenticationRefused},
               {"ws://127.0.0.1:1", "for 1", Cause::ExceptionOnConnect},
               {"ws://nowhere.invalid", "for 1", Cause::NameLookUp},
               {"nonsense", "for 1", Cause::BadServerAddress}};
  for (auto& [url, ticket, cause] : cases) {
    SCOPED_TRACE(url + " " + ticket);
    // A bare client and no Guest, so the loop has to pump it itself.
    auto client = Make<RoomClient>(guests_.web);
    std::vector<Cause> causes;
    std::string refusal;
    client->Disconnected.Listen([&](Cause why) { causes.push_back(why); });
    client->Refused.Listen([&](const std::string& message) { refusal = message; });
    client->Connect(url, {{"ticket", ticket}});
    // Even an address that makes no sense is reported later through Disconnected and not from
    // within Connect.
    EXPECT_EQ(State::Connecting, client->state());
    EXPECT_TRUE(guests_.Until([&] {
      client->Pump();
      return !causes.empty();
    }));
    EXPECT_THAT(causes, ElementsAre(cause));
    // Only the house can give a reason in words; the other cases never reach it.
    EXPECT_EQ(cause == Cause::AuthenticationRefused, !refusal.empty());
    EXPECT_EQ(State::Idle, client->state());
  }
  Guest& ada = Come("Ada");
  std::vector<int> codes;
  ada.client->JoinFailed.Listen(&ada, [&](RoomClient::How, int code, const std::string&) { codes.push_back(code); });
  ada.client->Leave();
  ASSERT_TRUE(guests_.Until([&] { return ada.client->ready() && !ada.In(); }));
  // No room of that name and no room that matches have different numbers, and neither costs Ada
  // her connection.
  ada.client->JoinByName("nowhere");
  ASSERT_TRUE(guests_.Until([&] { return codes.size() == 1; }));
  ada.client->JoinMatch({{"MatchKey", "scene:0"}});
  ASSERT_TRUE(guests_.Until([&] { return codes.size() == 2; }));
  EXPECT_THAT(codes, ElementsAre(Protocol::NoRoom, Protocol::NoMatch));
  ada.client->Disconnect();
  ASSERT_TRUE(guests_.Until([&] { return !ada.causes.empty(); }));
  // A parting she wanted is reported too, with a cause that tells it from a drop.
  EXPECT_EQ(Cause::ClientLogic, ada.causes.back());
}

TEST_F(RoomTest, TheRoomIsStillThereAfterARestart) {
  Guest &ada = Come("Ada"), &ben = Come("Ben");
  auto lamp = Make<Lamp>(*ada.client, 5);
  // From here on one thing of each kind is put into the room: a kept call, a kept event, a
  // property of the room, one of a player, and an owner who isn't the creator.
  lamp->view->Call(CallTo::EveryoneKept, "RPC_SetName", "kept");
  ben.client->Raise(22, RoomTable{{"photonviewid", 200001}}, RoomClient::To::Others, RoomClient::Keep::Yes);
  ada.client->SetRoomProperties({{"it.4", "open"}});
  ben.client->SetProperties(ben.client->me(), {{"sc", 3}});
  lamp->view->GiveTo(ben.actor());
  Settle();
  double time = ada.client->Seconds();
  // Read before the house is gone. The new one has to open on the same port, since the guests
  // return to the address they know.
  int port = house_->server.port();
  guests_.Run(0.15);
  // Destroyed before the next one is built. Assigning a new house directly would start it while
  // the old one still had the port and the folder.
  house_.reset();
  ASSERT_TRUE(guests_.Until([&] { return !ada.causes.empty() && !ben.causes.empty(); }));
  house_ = std::make_unique<House>(folder_, port);
  // Emptied so that only what the restarted house tells is compared.
  lamp->log.clear();
  ada.heard.clear();
  ASSERT_TRUE(guests_.Until([&] { return ada.returns == 1 && ben.returns == 1; }, 15));
  Settle();
  EXPECT_EQ("open", *ben.client->room()->properties.Get<std::string>("it.4"));
  EXPECT_EQ(3, *ada.client->room()->Find(ben.actor())->properties.Get<int32_t>("sc"));
  EXPECT_EQ(ben.actor(), lamp->view->owner());
  EXPECT_THAT(lamp->log, ElementsAre("kept"));
  EXPECT_THAT(Codes(ada), ElementsAre(22));
  // The room's clock goes on from where it was: not back to zero, and not far ahead.
  EXPECT_GE(ada.client->Seconds(), time);
  EXPECT_LT(ada.client->Seconds(), time + 30);
}
