#include "base/Json.h"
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

  const Json locks{{"main", {{"actorNumber", ben.actor()}, {"heartbeat", ben.client->Milliseconds()}}},
                   {"old", {{"actorNumber", ben.actor()}, {"heartbeat", ben.client->Milliseconds() - 60'000}}}};
  ben.client->SetRoomProperties({{"cobblenew_locks", WriteJson(locks)}});
  ASSERT_TRUE(guests_.Until([&] { return house_->rooms.WhoEdits(42, "main") == 2; }));
  EXPECT_EQ(house_->rooms.WhoEdits(42, "old"), 0);  // he has gone without giving it back
  EXPECT_EQ(house_->rooms.WhoEdits(7, "main"), 0);
  ben.client->Leave();
  ASSERT_TRUE(guests_.Until([&] { return house_->rooms.SeatsOf(2).empty(); }));
  EXPECT_EQ(house_->rooms.WhoEdits(42, "main"), 0);
}
