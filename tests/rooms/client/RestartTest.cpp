/*
 * Runs the service as a process of its own, kills it while twenty guests are building, and starts
 * it again. Before the kill each guest raises kept events and sets room properties under numbers
 * that nobody else uses. What any guest has heard or seen by then is collected, and after the
 * restart each guest must have all of it, exactly once, and the same set of player numbers must be
 * in use.
 */
#include <gtest/gtest.h>

#include "tests/support/rooms/Guest.h"
#include "tests/support/rooms/ServiceProcess.h"

// The whole way: accounts, tickets, TLS, a room full of people, and a service that dies in the middle of it.
TEST(Restart, TwentyPeopleFindEveryoneAndEverythingInPlace) {
  ServiceProcess service;
  Guests guests;
  guests.web.Trust(service.address(), service.Certificate());
  // Twenty guests share two accounts, so the account can't tell them apart when they return.
  const std::string tickets[] = {service.Ticket(guests.web, "teacher"), service.Ticket(guests.web, "assistant")};
  for (int i = 0; i < 20; ++i) {
    Guest& guest = guests.Add("Guest " + std::to_string(i));
    guest.patience = 0.2;
    guest.Stream(40);
    guest.Meet("room", "the room");
    guest.Connect(service.RoomAddress(), tickets[i % 2]);
  }
  auto all = [&](auto holds) {
    return std::all_of(guests.begin(), guests.end(), [&](auto& guest) { return holds(*guest); });
  };
  auto seen = [](Guest& guest) { return guest.In() && guest.client->room()->players.size() == 20; };
  ASSERT_TRUE(guests.Until([&] { return all(seen); }, 30));
  // Each guest has to receive the streams of the 19 others.
  ASSERT_TRUE(guests.Until([&] { return all([](Guest& guest) { return guest.streams.size() == 19; }); }, 30));

  // Everybody builds, until the moment at which the service dies. What anybody has heard of by then must be there
  // afterwards.
  std::map<int32_t, int32_t> actors;
  for (auto& guest : guests) actors[guest->actor()] = 0;
  std::vector<int32_t> built;
  for (int round = 0; round < 40; ++round) {
    for (auto& guest : guests) {
      // The actor's range plus the round makes the number unique: round 0 gives 2 above the start
      // of the range, round 39 gives 41.
      const int32_t number = built.emplace_back(guest->actor() * Protocol::ViewsPerPlayer + round + 2);
      guest->client->Raise(22, RoomTable{{"photonviewid", number}}, RoomClient::To::All, RoomClient::Keep::Yes);
      if (round % 4 == 0) guest->client->SetRoomProperties({{"mv." + std::to_string(number), number}});
    }
    guests.Run(0.03);
  }
  // At most 800 events and, from every fourth round, 200 properties are on their way. The checks
  // for 600 and 100 leave room for what dies with the service but make sure that enough was told
  // to test anything.
  service.Kill();
  std::set<int32_t> told, shown;
  for (auto& guest : guests) {
    for (int32_t number : built) {
      if (guest->client->room()->properties.Find(RoomKey("mv." + std::to_string(number)))) shown.insert(number);
    }
  }
  ASSERT_TRUE(guests.Until([&] { return all([](Guest& guest) { return !guest.In(); }); }));
  // Collected only after everybody is out, so that what was still arriving counts as told.
  // Clearing the lists means that later only the retelling is counted.
  for (auto& guest : guests) {
    for (auto& event : guest->heard) told.insert(*event.content.As<RoomTable>()->Get<int32_t>("photonviewid"));
    guest->heard.clear();
  }
  EXPECT_GT(told.size(), 600u);
  EXPECT_GT(shown.size(), 100u);
  service.Start();
  ASSERT_TRUE(guests.Until(
      [&] {
        return all([&](Guest& guest) {
          return guest.returns == 1 && seen(guest) &&
                 std::none_of(guest.client->room()->players.begin(), guest.client->room()->players.end(),
                              [](auto& player) { return player.second->inactive; });
        });
      },
      40));
  guests.Run(0.3);
  for (auto& guest : guests) {
    EXPECT_TRUE(actors.contains(guest->actor()));
    ++actors[guest->actor()];
    std::map<int32_t, int> here;
    for (auto& event : guest->heard) ++here[*event.content.As<RoomTable>()->Get<int32_t>("photonviewid")];
    // A number that is missing counts as 0 and one told twice as 2, so both fail here.
    for (int32_t number : told) ASSERT_EQ(1, here[number]) << number;
    for (int32_t number : shown) {
      auto* value = guest->client->room()->properties.Get<int32_t>("mv." + std::to_string(number));
      ASSERT_TRUE(value && *value == number) << number;
    }
  }
  for (auto [actor, times] : actors) EXPECT_EQ(1, times) << "Two came back as player " << actor;
}
