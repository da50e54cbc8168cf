/*
 * Checks that requests to the master, his rulings and changed properties survive lines that break
 * at awkward moments. Guests come into one room of the house, and those given to Decide answer
 * each Request they hear as master with a Ruling for everybody. The tests send numbers through
 * client->post, break lines while they run, and then compare what Rulings finds in a guest's heard
 * events with what was sent. The order in which guests come matters, since the first one starts as
 * master.
 */
#include <gmock/gmock.h>

#include <random>

#include "tests/rooms/House.h"

using testing::ElementsAre;
using testing::ElementsAreArray;
using To = Protocol::To;

namespace {
constexpr uint8_t Request = 70, Ruling = 71;

struct PostTest : HouseTest {
  // Returns only when the guest is in, so the order of the calls is the order in the room.
  // Everybody offers a room name of their own but the same key, and so they meet. The short
  // patience brings a dropped guest back soon, which leaves time for many breaks in one test.
  Guest& Come(const std::string& name) {
    Guest& guest = guests_.Add(name);
    guest.patience = 0.03;
    guest.Meet("scene:42", "room of " + name);
    guest.Connect(house_->url(), "for " + name);
    EXPECT_TRUE(guests_.Until([&] { return guest.In(); }));
    return guest;
  }
  // As master, answers each request with a ruling for everybody.
  static void Decide(Guest& guest) {
    RoomClient* client = guest.client.Get();
    client->Happened.Listen(&guest, [client](const RoomEvent& event) {
      // Mastership is asked for at each event and not when the listener is added. So several
      // guests can be given to Decide, and whoever is master at that moment answers.
      if (event.code == Request && client->IsMaster()) client->post.Raise(Ruling, event.content, To::All);
    });
  }
  // Keeps the order in which the guest heard them. Content that is no int32 becomes -1, which no
  // test sends, so it shows up in the comparison.
  static std::vector<int> Rulings(const Guest& guest) {
    std::vector<int> all;
    for (const RoomEvent& event : guest.heard) {
      if (event.code == Ruling) all.push_back(event.content.Or<int32_t>(-1));
    }
    return all;
  }
  void Settle() {
    // Somebody who is still away may have things left to hear, so all have to be back before the
    // traffic is settled.
    EXPECT_TRUE(guests_.Until([&] { return std::ranges::all_of(guests_, [](auto& guest) { return guest->In(); }); }));
    EXPECT_TRUE(guests_.Settle());
  }
  // The fixed seed makes each run draw the same numbers, though what the lines are doing at those
  // moments still varies.
  std::mt19937 random_{7};
};
}  // namespace

TEST_F(PostTest, HoweverOftenTheLineDropsEverythingArrivesOnce) {
  Guest &ada = Come("Ada"), &ben = Come("Ben");
  std::vector<int> sent;
  for (int i = 0; i < 300; ++i) {
    sent.push_back(i);
    ben.client->post.Raise(Ruling, i, To::Others);
    if (random_() % 3 == 0) guests_.Run(0.004);
    // The number is drawn before In() is asked. The other way round, the timing of the line would
    // decide how many numbers are used up, and the later choices would shift with it.
    if (random_() % 25 == 0 && ben.In()) ben.client->line()->Break();
  }
  // Waits for at least as many as were sent and leaves it to the exact comparison to find a
  // duplicate or a wrong order.
  ASSERT_TRUE(guests_.Until([&] { return Rulings(ada).size() >= sent.size(); }));
  EXPECT_THAT(Rulings(ada), ElementsAreArray(sent));
  // Without enough returns the test would pass on a line that hardly ever broke.
  EXPECT_GT(ben.returns, 3);
}

TEST_F(PostTest, WhatOneMasterLeavesTheNextDecides) {
  Guest &ada = Come("Ada"), &ben = Come("Ben"), &cem = Come("Cem");
  Decide(ada);
  Decide(ben);
  std::vector<int> asked;
  for (int i = 0; i < 200; ++i) {
    asked.push_back(i);
    cem.client->post.Raise(Request, i, To::Master);
    if (random_() % 3 == 0) guests_.Run(0.004);
    Guest& master = ada.client->IsMaster() ? ada : ben;
    // Breaks the master's line only while both are in, so that there is somebody to take over.
    // Cem's own line stays whole, which is why his requests must come out in the order he made
    // them.
    if (random_() % 20 == 0 && ada.In() && ben.In()) master.client->line()->Break();
  }
  ASSERT_TRUE(guests_.Until([&] { return Rulings(cem).size() >= asked.size(); }));
  // Settles before comparing, so that a ruling given twice has the time to arrive and be noticed.
  Settle();
  EXPECT_THAT(Rulings(cem), ElementsAreArray(asked));
  EXPECT_GT(ada.returns + ben.returns, 2);
}

TEST_F(PostTest, WhatAMasterAsksHimselfIsDecidedOnceAsWell) {
  Guest &ada = Come("Ada"), &ben = Come("Ben"), &cem = Come("Cem");
  Decide(ada);
  Decide(ben);
  // A master doesn't send himself a request. He gives Decide the request together with the ruling,
  // so that the request can still go to another master if his own word no longer counts.
  auto ask = [](Guest& by, int what) {
    RoomPost& post = by.client->post;
    if (!by.client->IsMaster()) return post.Raise(Request, what, To::Master);
    post.Decide(Request, what, [&] { post.Raise(Ruling, what, To::All); });
  };
  // Her line is dead, but she doesn't know yet. What she decides now is no longer hers to decide.
  ada.client->line()->Break();
  ask(ada, 0);
  ASSERT_TRUE(guests_.Until([&] { return !Rulings(cem).empty(); }));
  // The first ruling that Cem hears comes from Ben: Ada's request went on to the new master, and
  // her own ruling was dropped.
  EXPECT_EQ(std::ranges::find(cem.heard, Ruling, &RoomEvent::code)->sender, ben.actor());

  std::vector<int> asked{0};
  for (int i = 1; i < 200; ++i) {
    asked.push_back(i);
    ask(random_() % 2 ? ada : ben, i);
    if (random_() % 3 == 0) guests_.Run(0.004);
    Guest& master = ada.client->IsMaster() ? ada : ben;
    if (random_() % 20 == 0 && ada.In() && ben.In()) master.client->line()->Break();
  }
  ASSERT_TRUE(guests_.Until([&] { return Rulings(cem).size() >= asked.size(); }));
  Settle();
  // Two people ask, and rulings also come straight from the master, so only the set of numbers is
  // certain and not their order.
  EXPECT_THAT(Rulings(cem), testing::UnorderedElementsAreArray(asked));
}

// Cem's line is down, or dead without his knowing: what must not be lost to him waits, in order, and comes once.
TEST_F(PostTest, EventsWaitForWhoIsAway) {
  Guest &ada = Come("Ada"), &ben = Come("Ben"), &cem = Come("Cem");
  std::vector<int> sent;
  cem.patience = 0.1;
  for (int i = 0; i < 200; ++i) {
    sent.push_back(i);
    // Odd numbers go to Cem alone, even ones to all. Cem must hear both kinds as one sequence of
    // 200, while Ben hears 0, 2, 4 and so on up to 198, which makes 100.
    if (i % 2)
      ada.client->post.RaiseTo(cem.actor(), Ruling, i, Protocol::Keep::UntilHeard);
    else
      ada.client->post.Raise(Ruling, i, To::All, Protocol::Keep::UntilHeard);
    if (random_() % 3 == 0) guests_.Run(0.004);
    if (random_() % 20 == 0 && cem.In()) cem.client->line()->Break();
  }
  ASSERT_TRUE(guests_.Until([&] { return Rulings(cem).size() >= sent.size(); }));
  Settle();
  EXPECT_THAT(Rulings(cem), ElementsAreArray(sent));
  EXPECT_EQ(Rulings(ben).size(), sent.size() / 2);
  EXPECT_GT(cem.returns, 0);
}

TEST_F(PostTest, WhoCannotDecideYetLeavesItToTheNext) {
  Guest &ada = Come("Ada"), &ben = Come("Ben");
  Decide(ada);
  Decide(ben);
  bool loading = true;
  // While this answers true, Ada stays master but decides nothing. A request that comes meanwhile
  // is kept, and needs no second sending once she is ready.
  ada.client->notReady = [&] { return loading; };
  ben.client->post.Raise(Request, 1, To::Master);
  Settle();
  EXPECT_TRUE(Rulings(ben).empty());
  loading = false;
  ASSERT_TRUE(guests_.Until([&] { return Rulings(ben).size() == 1; }));
  loading = true;
  ben.client->post.Raise(Request, 2, To::Master);
  Settle();
  // Request 2 is still undecided when she goes for good. Ben becomes master and decides what he
  // had asked himself.
  ada.client->Leave();
  ASSERT_TRUE(guests_.Until([&] { return Rulings(ben).size() == 2; }));
  EXPECT_THAT(Rulings(ben), ElementsAre(1, 2));
}

TEST_F(PostTest, RequestsWaitForAMasterWhoReturnsAlone) {
  Guest &ada = Come("Ada"), &ben = Come("Ben");
  Decide(ada);
  ada.client->Hold(true);  // his line is well, but he is loading a world
  ben.client->post.Raise(Request, 5, To::Master);
  Settle();
  // With Ben gone for good, nobody is left who could ask again. Ada's line then breaks while the
  // request is still held back from her, so it has to survive her return as well.
  ben.client->Leave();
  ada.client->line()->Break();
  ASSERT_TRUE(guests_.Until([&] { return ada.returns == 1; }));
  ada.client->Hold(false);
  ASSERT_TRUE(guests_.Until([&] { return !Rulings(ada).empty(); }));
  EXPECT_THAT(Rulings(ada), ElementsAre(5));
}

TEST_F(PostTest, AValueThatOthersChangedMeanwhileStaysTheirs) {
  Guest &ada = Come("Ada"), &ben = Come("Ben");
  ada.client->SetRoomProperties({{"door", "shut"}, {"lamp", "off"}});
  ASSERT_TRUE(guests_.Until([&] { return ben.client->room()->properties.Find("lamp"); }));
  ben.patience = 0.3;
  ben.client->line()->Break();
  ASSERT_TRUE(guests_.Until([&] { return !ben.In(); }));
  // Actor 0 stands for the room, any other number for that player's own properties. Ben is out by
  // now, so these changes wait in his post.
  ben.client->post.Set(0, {{"door", "open"}});
  ben.client->SetRoomProperties({{"lamp", "red"}});
  ben.client->post.Set(0, {{"lamp", "on"}});
  ben.client->post.Set(ben.actor(), {{"sc", "7"}});
  ada.client->SetRoomProperties({{"door", "locked"}});
  ASSERT_TRUE(guests_.Until([&] { return ben.In(); }));
  int left = 0;
  // The three changes made through the post are all still waiting when he is back: door, lamp and
  // sc. The "red" that was set past the post isn't among them.
  ben.client->post.EachChange([&](int32_t, const RoomTable&) { ++left; });
  EXPECT_EQ(left, 3);
  // The property sc was set last. Once Ada sees it, the outcome for door and lamp can be read.
  ASSERT_TRUE(guests_.Until([&] { return ada.client->room()->Find(ben.actor())->properties.Find("sc"); }));
  EXPECT_EQ(*ada.client->room()->properties.Get<std::string>("door"), "locked");
  EXPECT_EQ(*ada.client->room()->properties.Get<std::string>("lamp"), "on");
}

// Everybody may switch zones. Ben and Cem do so without a line, and Cem is back last.
TEST_F(PostTest, TheNewestWordCountsHoweverLateItComes) {
  Guest &ada = Come("Ada"), &ben = Come("Ben"), &cem = Come("Cem");
  ada.client->SetRoomProperties({{"zo.5", "0"}});
  ASSERT_TRUE(guests_.Settle());
  // The nine words below take about 0.18 seconds, so both are still away when the last one is
  // said. Ben then returns before Cem.
  ben.patience = 0.5;
  cem.patience = 1;
  for (Guest* guest : {&ben, &cem}) guest->client->line()->Break();
  ASSERT_TRUE(guests_.Until([&] { return !ben.In() && !cem.In(); }));
  const std::vector<std::pair<Guest*, const char*>> words{
      {&ada, "zo.1"}, {&ben, "zo.1"}, {&ben, "zo.2"}, {&ada, "zo.2"}, {&cem, "zo.3"},
      {&ben, "zo.3"}, {&ben, "zo.4"}, {&cem, "zo.4"}, {&ben, "zo.5"},
  };
  for (const auto& [by, zone] : words) {
    by->client->SetRoomProperties({{zone, by->name}});
    // The pause gives each word a time of its own, since the later one has to win.
    guests_.Run(0.02);
  }
  ada.client->SetRoomProperties({{"zo.5", "0"}});  // as it was, but newer than Ben's
  Settle();
  for (const Guest* guest : {&ada, &ben, &cem}) {
    std::string all;
    for (const char* zone : {"zo.1", "zo.2", "zo.3", "zo.4", "zo.5"})
      all += *guest->client->room()->properties.Get<std::string>(zone) + " ";
    // Each zone shows who spoke last, whoever returned last. For zo.3 Cem speaks before Ben, so
    // Ben stays although Cem's word reaches the room later. For zo.5 Ada's "0" beats Ben's earlier
    // word.
    EXPECT_EQ(all, "Ben Ada Ben Cem 0 ") << "for " << guest->name;
  }
}

// A learner who came first decides until somebody comes who leads. Nothing is lost or decided twice meanwhile. After a
// drop the learner goes on: on a bad line it would change hands all the time.
TEST_F(PostTest, WhoLeadsTakesOver) {
  house_->rights = [](const std::string& user, int64_t) {
    const bool leads = user == "Ben";
    return RoomRights{.keepsOrder = leads, .writes = leads, .edits = leads, .hosts = leads, .admin = false};
  };
  Guest &ada = Come("Ada"), &ben = Come("Ben"), &cem = Come("Cem");
  Decide(ada);
  Decide(ben);
  guests_.Run(1.2);
  EXPECT_TRUE(ada.client->IsMaster()) << "his world still loads";
  // Ben's own player, with a number from his own range, is the sign that he is really there. Until
  // then he leads by his rights but doesn't take over.
  ben.client->Raise(
      Protocol::Spawned,
      RoomTable{{"photonviewid", ben.actor() * Protocol::ViewsPerPlayer + 1}, {"prefabname", "PC/Player"}}, To::Others,
      RoomClient::Keep::Yes);
  std::vector<int> asked;
  // The count grows only in rounds in which Ben is master, so requests go on through the change
  // and for 50 rounds after it. The limit of 5000 ends the loop if he never takes over.
  for (int after = 0; after < 50 && asked.size() < 5000; after += ben.client->IsMaster()) {
    const int what = static_cast<int>(asked.size());
    RoomPost& post = (what % 2 ? ada : cem).client->post;
    if (what % 2 && ada.client->IsMaster())
      post.Decide(Request, what, [&] { post.Raise(Ruling, what, To::All); });
    else
      post.Raise(Request, what, To::Master);
    asked.push_back(what);
    guests_.Run(0.002);
  }
  ASSERT_TRUE(guests_.Until([&] { return Rulings(cem).size() >= asked.size(); }));
  Settle();
  EXPECT_THAT(Rulings(cem), testing::UnorderedElementsAreArray(asked));

  ben.client->line()->Break();
  ASSERT_TRUE(guests_.Until([&] { return ada.client->IsMaster() && ben.In(); }));
  guests_.Run(1.5);
  EXPECT_TRUE(ada.client->IsMaster());
}
