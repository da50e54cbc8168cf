// What goes with a session that has ended.
#include "app/activity/results/NewSession.h"
#include "app/network/Multiplayer.h"
#include "tests/support/app/ElementsTest.h"

// Thirty people who have each done fifty things for the first time: more than the room takes in one message.
TEST_F(ElementsTest, AlsoALongSessionEnds) {
  Enter();
  Furnish();
  ASSERT_TRUE(Until([&] { return maker->IsSceneFullyLoaded; }));
  constexpr int Deeds = 1500, AtOnce = 500;
  for (int from = 0; from < Deeds; from += AtOnce) {
    RoomTable deeds;
    for (int i = from; i < from + AtOnce; ++i) deeds["had." + std::to_string(i)] = "1";
    Multiplayer::Client().SetRoomProperties(deeds);
  }
  const auto left = [] {
    return std::ranges::count_if(Multiplayer::Client().room()->properties,
                                 [](const auto& one) { return one.key.text() && one.key.text()->starts_with("had."); });
  };
  ASSERT_TRUE(Until([&] { return left() == Deeds; }));
  Quelt::Creator::NewSession::ForAll();
  EXPECT_TRUE(Until([&] { return left() == 0; }, 10)) << left();
}
