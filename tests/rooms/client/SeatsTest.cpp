/*
 * Runs the room service and its clients side by side and checks what the service can tell about
 * people: where they sit, who edits a page, who has shown a document to whom, and which newcomer
 * it knows already. A guest connects with "for N", where N is the account, and the questions go
 * straight to house_->rooms. Tests wait with Until or Settle, since word travels between the two.
 * house_ can be torn down and built anew on folder_, which carries the rooms over a restart.
 */
#include "base/data/Json.h"
#include "tests/rooms/House.h"

using SeatsTest = HouseTest;

TEST_F(SeatsTest, TheServiceKnowsWhoIsWhereAndWhoEditsAPage) {
  Guest &ada = guests_.Add("Ada"), &ben = guests_.Add("Ben");
  int number = 0;
  for (Guest* guest : {&ada, &ben}) {
    guest->Meet("scene:42", "room");
    guest->Connect(house_->url(), "for " + std::to_string(++number));
    ASSERT_TRUE(guests_.Until([&] { return guest->In(); }));
  }
  const std::vector<RoomSeat> seats = house_->rooms.SeatsOf(2);
  ASSERT_EQ(seats.size(), 1u);
  EXPECT_EQ(seats[0].room, ben.client->room()->name);
  EXPECT_EQ(seats[0].actor, ben.actor());
  EXPECT_EQ(seats[0].scene, 42);
  EXPECT_TRUE(house_->rooms.SeatsOf(3).empty());

  // Both claims name Ben's actor number and differ in the heartbeat alone, now against 60,000
  // milliseconds ago. The fresh one is answered with his account, 2, the stale one with 0 for
  // nobody.
  const Json locks{{"main", {{"actorNumber", ben.actor()}, {"heartbeat", ben.client->Milliseconds()}}},
                   {"old", {{"actorNumber", ben.actor()}, {"heartbeat", ben.client->Milliseconds() - 60'000}}}};
  ben.client->SetRoomProperties({{"cobblenew_locks", WriteJson(locks)}});
  ASSERT_TRUE(guests_.Until([&] { return house_->rooms.WhoEdits(42, "main") == 2; }));
  EXPECT_EQ(house_->rooms.WhoEdits(42, "old"), 0);  // he has gone without giving it back
  EXPECT_EQ(house_->rooms.WhoEdits(7, "main"), 0);
  // Nobody takes the claim out of the room's properties, and Ada is still in the room: his leaving
  // alone has to end it.
  ben.client->Leave();
  ASSERT_TRUE(guests_.Until([&] { return house_->rooms.SeatsOf(2).empty(); }));
  EXPECT_EQ(house_->rooms.WhoEdits(42, "main"), 0);
}

// Others may read a document that isn't saved anywhere once its owner has shown it to them, and only then.
TEST_F(SeatsTest, TheServiceKnowsWhichDocumentsSomebodyHasShown) {
  int number = 0;
  for (const char* room : {"class", "class", "elsewhere"}) {
    Guest& guest = guests_.Add(std::to_string(++number));
    guest.Meet(room, room);
    guest.Connect(house_->url(), "for " + guest.name);
    ASSERT_TRUE(guests_.Until([&] { return guest.In(); }));
  }
  RoomClient& ada = *guests_.all[0]->client;
  // Asks whether account 1 has shown the document to this person. The id goes without the "pdf:"
  // or "doc_" that precedes it in what is said.
  const auto shown = [&](int64_t person, const char* document) {
    return house_->rooms.WasShown(person, 1, {document});
  };
  ada.Raise(71, RoomList{"docs.give", R"("pdf:1234567890")"});
  ada.SetRoomProperties({{"sc.1", R"({"doc":"doc_abcdefghijkmnpqr"})"}});
  // The number sits in JSON that is itself a text within JSON, so the inner text has to be read as
  // well. This event is kept, and it is the one asked about after the restart.
  ada.Raise(78, std::string(R"({"properties":"{\"doc\":77}"})"), RoomClient::To::Others, RoomClient::Keep::Yes);
  ada.SetProperties(ada.me(), {{"docs", R"(["pdf:6"])"}});
  guests_.all[1]->client->Raise(71, RoomList{"docs.give", R"("pdf:5")"});
  // The refusals below would also hold if the service hadn't heard any of this yet, so things have
  // to settle first.
  ASSERT_TRUE(guests_.Settle());
  for (const char* document : {"1234567890", "abcdefghijkmnpqr", "77"}) {
    EXPECT_TRUE(shown(2, document)) << document;
    EXPECT_FALSE(shown(3, document)) << document;
  }
  EXPECT_FALSE(shown(2, "5")) << "it was somebody else who named it";
  EXPECT_FALSE(shown(2, "6")) << "others may have given it to her";
  // This is the beginning of 1234567890: an id has to match as a whole.
  EXPECT_FALSE(shown(2, "123456789"));
  // A plain assignment would build the second house on the folder while the first still stands.
  house_.reset();
  house_ = std::make_unique<House>(folder_);
  EXPECT_TRUE(guests_.Until([&] { return shown(2, "77"); })) << "what stands there was named before the restart";
}

// Whoever begins anew after a crash, comes back after they have left, or goes on at another device is the same person,
// also after a restart of the service: in a scene, and in a ready-made space. Two devices at a time are two.
struct SamePerson : SeatsTest, testing::WithParamInterface<const char*> {};
TEST_P(SamePerson, ComesBack) {
  house_->rights = [](const std::string& user, int64_t) { return RoomRights{.name = user == "1" ? "Ada" : "Ben"}; };
  const auto come = [&](const char* name, const char* person, bool isForShow = false) -> Guest& {
    Guest& guest = guests_.Add(name);
    if (isForShow) guest.client->SetProperties(guest.client->me(), {{Protocol::ForShow, true}});
    guest.Meet(GetParam(), "room");
    guest.Connect(house_->url(), std::string("for ") + person);
    EXPECT_TRUE(guests_.Until([&] { return guest.In(); }));
    return guest;
  };
  // Destroys the newest guest without a Leave, so references to that guest are dead afterwards.
  // Guests added earlier stay valid.
  const auto crash = [&] { guests_.all.pop_back(); };
  const Guest& ben = come("Ben", "2");
  const int32_t was = come("Ada", "1").actor();
  const auto isAway = [&](int32_t actor) {
    const RoomPlayer* player = ben.client->room()->Find(actor);
    return !player || player->inactive;
  };
  crash();
  ASSERT_TRUE(guests_.Until([&] { return isAway(was); }));
  // The account is Ada's, but a guest for show must not take over the person she left behind.
  const Guest& walker = come("Walker", "1", true);
  EXPECT_EQ(walker.client->me().person, walker.actor()) << "came with her program";
  EXPECT_EQ(ben.client->room()->Find(walker.actor())->nickname, "Walker (Ada)");
  Guest* ada = &come("Ada", "1");
  EXPECT_EQ(ada->client->me().person, was);
  ASSERT_TRUE(guests_.Settle());
  EXPECT_FALSE(ben.client->room()->Find(was)) << "she stands there once";
  EXPECT_EQ(ben.client->room()->WhoIs(was), ben.client->room()->Find(ada->actor()));

  // Said to her old number by somebody who hasn't heard of it yet.
  ben.client->post.RaiseTo(was, 71, RoomList{"for", "her"}, Protocol::Keep::UntilHeard);
  EXPECT_TRUE(guests_.Until([&] { return ada->heard.size() == 1; }));
  // Ada is still in, so her second device counts as a person of its own.
  EXPECT_NE(come("Ada too", "1").client->me().person, was);
  crash();
  ada->client->Leave();
  ASSERT_TRUE(guests_.Until([&] { return !ben.client->room()->Find(ada->actor()); }));
  // Ben's client comes back by itself to the address it knows, so the new house needs the old
  // port.
  const int port = house_->server.port();
  house_.reset();
  house_ = std::make_unique<House>(folder_, port);
  ASSERT_TRUE(guests_.Until([&] { return ben.In(); }, 20));
  EXPECT_EQ(come("Ada", "1").client->me().person, was);
}
INSTANTIATE_TEST_SUITE_P(Rooms, SamePerson, testing::Values("scene:42", "space:7"));

// She has come with her phone before she closed her tablet: what she had goes on there.
TEST_F(SeatsTest, WhoeverLeavesOneOfTwoDevicesGoesOnAtTheOther) {
  house_->rights = [](const std::string&, int64_t) { return RoomRights{.name = "Ada"}; };
  const auto come = [&]() -> Guest& {
    Guest& guest = guests_.Add("Ada");
    guest.Meet("scene:42", "room");
    guest.Connect(house_->url(), "for 1");
    EXPECT_TRUE(guests_.Until([&] { return guest.In(); }));
    return guest;
  };
  RoomClient& tablet = *come().client;
  tablet.SetProperties(tablet.me(), {{"kt", "camera"}, {"lw", "coat"}, {"seat", "12:0"}});
  ASSERT_TRUE(guests_.Settle());
  RoomClient& phone = *come().client;
  phone.SetProperties(phone.me(), {{"lw", "goggles"}});
  ASSERT_TRUE(guests_.Settle());
  const auto has = [&](const char* key) {
    const std::string* text = phone.me().properties.Get<std::string>(key);
    return text ? *text : "";
  };
  EXPECT_EQ(has("kt"), "");
  // Of the tablet's three values the camera alone moves over: the phone has its own "lw", and a
  // seat is not handed on.
  tablet.Leave();
  EXPECT_TRUE(guests_.Until([&] { return has("kt") == "camera"; }));
  EXPECT_EQ(has("lw"), "goggles") << "as she has put it on since";
  EXPECT_EQ(has("seat"), "") << "she sits nowhere";
}
