/*
 * Drives the hub aliased as Net against simulated guests and checks who decides a request, who
 * hears a notice and whose written value counts. The fixture registers handlers that append to one
 * shared list, and the tests compare that list in order. Guests speak through their own clients
 * with raw events, so their words reach the hub by way of the room. What happens on this device
 * can be checked right after a call, while whatever crosses the room has to be awaited with Until.
 */
#include <gmock/gmock.h>
#include <gtest/gtest-spi.h>

#include "app/activity/flow/PersonLists.h"
#include "app/network/Multiplayer.h"
#include "app/network/VirtualWorldManager.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "app/space/nodes/QueltUsable.h"
#include "base/Log.h"
#include "tests/support/app/RoomsTest.h"

using Net = Quelt::Creator::QueltCreatorNet;
using Quelt::Creator::PersonLists;
using testing::ElementsAre;
using testing::Pair;

namespace {

// A request that leaves out count means one: {"item":"lamp"} is heard as "1 lamp".
struct Take {
  std::string item;
  int count = 1;
  FIELDS(item, count)
};

// The handlers are plain functions and can't capture the fixture, so they share this list; the
// constructor empties it for each test.
std::vector<std::string> heard;  // "who: what"

// Outside a room a call comes without a player, which is why null has a name here.
std::string NameOf(const RoomPlayer* by) { return by ? Net::NameOf(by) : "nobody"; }
void HearTake(RoomPlayer* by, const Take& wish) {
  heard.push_back(NameOf(by) + ": " + std::to_string(wish.count) + " " + wish.item);
}
void HearWords(RoomPlayer* by, const std::string& words) { heard.push_back(NameOf(by) + ": " + words); }

struct HubTest : RoomsTest {
  HubTest() {
    heard.clear();
    // The last argument says who may send that kind.
    Net::OnRequest("players.take", &HearTake, &Net::Anybody);
    Net::OnNotice("docs.words", &HearWords, &Net::Anybody);
    Net::OnNotice("ruling", &HearWords, &Net::IsDecider);
  }
  // Sends a raw event in the hub's form, a list of kind and text, without passing through Net.
  // Requests travel as 70 and go to the master alone; 71, used here for notices, goes to all.
  void Raise(Guest& guest, uint8_t code, const char* kind, const char* text) {
    guest.client->Raise(code, RoomList{kind, text}, code == 70 ? RoomClient::To::Master : RoomClient::To::All);
  }
  // Passes with more entries than asked for; only comparing the list itself shows one too many.
  bool Heard(size_t count) {
    return Until([&] { return heard.size() >= count; });
  }
};

}  // namespace

TEST_F(HubTest, OutsideARoomEverythingIsDecidedHere) {
  std::vector<std::string> log, changed;
  const auto ear = Make<Object>();  // ends before what it fills
  Log::heard().Listen(ear.Get(), [&](Log::Level, std::string_view line) { log.emplace_back(line); });
  Net::Request("players.take", Take{"key", 2});
  Net::Notice("docs.words", "hello");
  Net::Request("players.take", R"({"item":"lamp"})");
  Net::Request("players.take", R"({"item":[1]})");  // of the wrong sort: nobody is called with half of it
  Net::Request("players.lose");
  EXPECT_THAT(heard, ElementsAre("nobody: 2 key", "nobody: hello", "nobody: 1 lamp"));
  // One line is for the take that can't be read, the other for the kind without a handler.
  ASSERT_EQ(log.size(), 2u);
  EXPECT_EQ(log[1], "[QueltCreatorNet] Nothing handles 'players.lose'.");

  Net::RoomChanged->Listen(ear.Get(), [&](const RoomTable& changes) {
    for (const auto& [key, value] : changes) changed.push_back(*key.text());
  });
  Net::SetRoomInfo("ss", "2");
  Net::SetInfo(Net::Me(), "sc", 7);
  EXPECT_EQ(Net::RoomInfo("ss"), "2");
  EXPECT_EQ(Net::Info(nullptr, "sc"), "7");
  // "sc" belongs to a player, so setting it isn't a change of the room.
  EXPECT_THAT(changed, ElementsAre("ss"));
  // Adding 12 twice leaves one entry, and the expected text fixes the order as well.
  for (const char* id : {"12", "7", "12"}) PersonLists::Set(PersonLists::MayNotUse, id, true, {Net::Me()});
  EXPECT_EQ(Net::Info(nullptr, "nouse"), "7,12");
  EXPECT_FALSE(QueltUsable::Allowed("12"));
  // Ids are compared whole: "123" is allowed although it begins with the barred "12".
  EXPECT_TRUE(QueltUsable::Allowed("123") && QueltUsable::Allowed(""));
  Enter();
  // Values set outside a room don't come along into one.
  EXPECT_EQ(Net::RoomInfo("ss"), "");
  EXPECT_EQ(Net::Info(nullptr, "sc"), "");
}

TEST_F(HubTest, TheMasterDecidesAndAllHear) {
  Guest& lena = Come("lena");
  Enter();
  ASSERT_TRUE(Until([&] { return lena.client->room()->players.size() == 2; }));
  EXPECT_FALSE(Net::Decides());
  // Emptied so that the count of two below covers just the request and the notice to all; the
  // notice to Me must not reach her.
  lena.heard.clear();
  Net::Request("players.take", Take{"key"});
  Net::Notice("docs.words", "to all");
  Net::Notice("docs.words", "to me", Net::Me());
  EXPECT_THAT(heard, ElementsAre("tester: to me"));  // the others' copy comes in the room's order
  ASSERT_TRUE(Until([&] { return lena.heard.size() == 2; }));
  EXPECT_EQ(lena.heard[0].content, RoomValue(RoomList{"players.take", R"({"item":"key","count":1})"}));
  ASSERT_TRUE(Heard(2));
  EXPECT_EQ(heard[1], "tester: to all");

  // What only the one who decides may say.
  Raise(lena, 71, "ruling", "hers");
  EXPECT_NONFATAL_FAILURE(Net::Notice("ruling", "mine"), "'ruling' is sent by somebody who may not");
  // A last notice from the same sender serves as a marker: once it is heard, "hers" must be there
  // too, and the refused "mine" must not.
  Raise(lena, 71, "docs.words", "the end");
  ASSERT_TRUE(Until([&] { return heard.back() == "lena: the end"; }));
  EXPECT_THAT(heard, ElementsAre("tester: to me", "tester: to all", "lena: hers", "lena: the end"));

  // She goes, and from then on this device is asked.
  Guest& ben = Come("ben");
  lena.client->Leave();
  // Ben is in the room too, but came later than this device.
  ASSERT_TRUE(Until([] { return Net::Decides(); }));
  heard.clear();
  Raise(ben, 70, "players.take", R"({"item":"lamp"})");
  ASSERT_TRUE(Heard(1));
  EXPECT_EQ(heard[0], "ben: 1 lamp");
}

TEST_F(HubTest, WhatIsDecidedOnADeadLineIsDecidedAnewByTheNextMaster) {
  Net::OnRequest(
      "players.add",
      [](RoomPlayer*, const std::string&) {
        // A missing sum reads as empty, which atoi turns into 0, so the first request writes "1".
        Net::SetRoomInfo("wd.sum", std::to_string(std::atoi(std::string(Net::RoomInfo("wd.sum")).c_str()) + 1));
      },
      &Net::Anybody);
  Enter();
  Guest& lena = Come("lena");
  ASSERT_TRUE(Net::Decides());
  Multiplayer::Client().line()->Break();
  Net::Request("players.add");
  // The break hasn't been noticed yet, so this device still decides and sees its own result at
  // once.
  EXPECT_EQ(Net::RoomInfo("wd.sum"), "1");
  ASSERT_TRUE(Until([] { return !Multiplayer::InRoom(); }));
  EXPECT_TRUE(Net::Online());
  EXPECT_FALSE(Net::Decides());
  EXPECT_EQ(Net::RoomInfo("wd.sum"), "1");
  // Asked while nobody here may decide, so it has to wait for a master.
  Net::Request("players.add");
  ASSERT_TRUE(Until([&] { return lena.client->IsMaster(); }));
  lena.client->SetRoomProperties({{"wd.sum", "10"}});
  auto asked = [&] {
    return std::ranges::count_if(lena.heard, [](const RoomEvent& event) { return event.code == 70; });
  };
  // Both requests reach her: the one made while the line was down and also the first, whose
  // decision here never got to the room.
  ASSERT_TRUE(Until([&] { return asked() == 2; }));
  // Her 10 replaces the 1 that was decided here.
  EXPECT_TRUE(Until([] { return Net::RoomInfo("wd.sum") == "10"; }));
}

TEST_F(HubTest, WhatOneWritesCountsAtOnce) {
  Guest& lena = Come("lena");
  lena.client->SetRoomProperties({{"mv.1", "off"}, {"mv.2", "off"}, {"it.1", "x"}});
  Enter();
  ASSERT_TRUE(Until([] { return Net::RoomInfo("mv.2") == "off"; }));
  std::string_view before = Net::RoomInfo("mv.1");
  // Writing null removes the key, as the listing below shows.
  Net::SetRoomInfo("mv.1", nullptr);
  Net::SetRoomInfo("mv.3", "on");
  EXPECT_EQ(before, "off");  // what was read in this frame stays readable
  EXPECT_THAT(Net::RoomInfoStartingWith("mv."), ElementsAre(Pair("mv.2", "off"), Pair("mv.3", "on")));
  Net::SetInfo(Net::Me(), "kt", "camera");
  EXPECT_EQ(Net::Info(Net::Me(), "kt"), "camera");

  // While nothing is heard, the seconds don't count.
  Multiplayer::Client().Hold(true);
  stage.Run(5);
  EXPECT_EQ(Net::RoomInfo("mv.3"), "on");
  Multiplayer::Client().Hold(false);
  // Seen from her side, the value was really sent once the hold ended.
  ASSERT_TRUE(Until([&] { return lena.client->room()->properties.Find("mv.3"); }));

  // What somebody else writes later is theirs.
  lena.client->SetRoomProperties({{"mv.3", "hers"}});
  EXPECT_TRUE(Until([] { return Net::RoomInfo("mv.3") == "hers"; }));
  EXPECT_EQ(Net::EveryoneNow().size(), 2u);
  // Two calls in a row give the same list, not a fresh copy.
  EXPECT_EQ(&Net::EveryoneNow(), &Net::EveryoneNow());
}

TEST_F(HubTest, OnlyWhatBelongsToThePersonGoesAlongToTheNextRoom) {
  Enter();
  std::vector<std::string> told;
  const auto ear = Make<Object>();
  // A return to the room after a lost line is told as "back", a first entry as "in".
  Net::InRoomChanged->Listen(ear.Get(), [&](bool in) { told.push_back(in ? Net::Rejoined ? "back" : "in" : "out"); });
  Net::SetInfo(Net::Me(), "sc", "5");
  Net::SetInfo(Net::Me(), "av", "link");
  ASSERT_TRUE(Until([] { return Multiplayer::Client().me().properties.Find("av"); }));
  Multiplayer::Client().Disconnect(Cause::ClientTimeout);
  ASSERT_TRUE(Until([] { return !Multiplayer::InRoom(); }));
  EXPECT_EQ(Net::Info(Net::Me(), "sc"), "5");
  // The lost line itself isn't told as "out"; the first thing heard is the return.
  ASSERT_TRUE(Until([&] { return told.size() == 1; }, 20));
  VirtualWorldManager::LeaveRoomAndLoadHomeScene();
  ASSERT_TRUE(Until([&] { return told.size() == 2; }));
  EXPECT_THAT(told, ElementsAre("back", "out"));
  // Leaving on purpose drops "sc" and keeps "av", though both were set the same way.
  EXPECT_FALSE(Multiplayer::Client().me().properties.Find("sc"));
  EXPECT_EQ(*Multiplayer::Client().me().properties.Get<std::string>("av"), "link");
}
