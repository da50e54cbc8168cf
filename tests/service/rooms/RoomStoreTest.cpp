/*
 * Tests how RoomStore copes with a lost, unwritable or damaged file, and how its budget shares out
 * space among accounts. The later tests fill RoomState objects that all draw on one store until
 * something is refused, then check who may still keep something. The store is declared before the
 * rooms, because they use it until they are destroyed.
 */
#include <signal.h>
#include <sys/resource.h>

#include <fstream>

#include "service/rooms/RoomStore.h"
#include "service/storage/Database.h"
#include "tests/service/Visitor.h"
#include "tests/support/Patience.h"

namespace {

struct RoomStoreTest : testing::Test {
  Place place;
  const std::filesystem::path file = place.folder / "data/rooms.db";

  void SetUp() override { std::filesystem::create_directories(file.parent_path()); }
  static bool Becomes(const RoomStore& store, bool failing) {
    // The store notices trouble and recovery some time after the Put, so the state has to be
    // polled.
    for (Patience patience(30); store.Failing() != failing && patience.Lasts();) {
      std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    return store.Failing() == failing;
  }
};

}  // namespace

TEST_F(RoomStoreTest, NoticesThatItsFileWasDeleted) {
  RoomStore store;
  store.Open(file);
  const std::filesystem::path folder = file.parent_path(), away = place.folder / "away";
  // Moving the folder takes the file away while the store still has it open.
  std::filesystem::rename(folder, away);
  const uint64_t change = store.Put(1, RoomRecorder::Part::Head, "", "a room");
  EXPECT_TRUE(Becomes(store, true));
  // The change counts as written even while the store is failing, so nobody who waits for that
  // number is held up.
  EXPECT_GE(store.Written(), change);  // the rooms go on
  std::filesystem::rename(away, folder);
  EXPECT_TRUE(Becomes(store, false));
  store.Close();
  EXPECT_EQ(RoomStore().Open(file).size(), 1u);
}

TEST_F(RoomStoreTest, PutsAsideOnlyWhatIsDamaged) {
  {
    RoomStore store;
    store.Open(file);
    store.Put(1, RoomRecorder::Part::Head, "", "a room");
  }
  // As if the disk took nothing more.
  rlimit room;
  getrlimit(RLIMIT_FSIZE, &room);
  // Only the soft limit drops to zero. The hard one stays, so that the old limit can be put back
  // without special rights.
  const rlimit none{0, room.rlim_max};
  // Unless ignored, this signal would end the process at the first write past the limit; this way
  // the write merely fails.
  const auto before = signal(SIGXFSZ, SIG_IGN);
  setrlimit(RLIMIT_FSIZE, &none);
  // The limit holds for the whole process, even for a test log written to a file, so the result is
  // kept and checked only after the limit is lifted.
  bool opened = true;
  try {
    RoomStore().Open(file);
  } catch (const DatabaseFailure&) {
    opened = false;
  }
  setrlimit(RLIMIT_FSIZE, &room);
  signal(SIGXFSZ, before);
  EXPECT_FALSE(opened);
  // A disk that takes nothing is no damage: the file must still be in place with its room.
  EXPECT_EQ(RoomStore().Open(file).size(), 1u);

  std::ofstream(file)
      << "This is no database, but it is as long as the head of one, which has a hundred bytes at least.";
  EXPECT_EQ(RoomStore().Open(file).size(), 0u);
  EXPECT_TRUE(std::filesystem::exists(file.string() + ".damaged"));
}

TEST_F(RoomStoreTest, RequestsThatNobodyDecidesTakeNoMoreThanTheirShare) {
  RoomStore store;
  store.Open(file);
  RoomState state(1, "room", {}, store);
  int asked = 0;
  while (asked < 100 && state.Ask(std::string(1 << 20, 'x'))) ++asked;
  EXPECT_LT(asked, 20);
  // Settling one request gives its space back, which is enough for another of the same size.
  state.Handled(1);
  EXPECT_TRUE(state.Ask(std::string(1 << 20, 'x')));
}

TEST_F(RoomStoreTest, OneAccountHasOneShareHoweverManyRoomsItOpens) {
  RoomStore store;
  store.Open(file);
  std::vector<std::unique_ptr<RoomState>> rooms;
  // Keeps an event of 1 MiB in the name of whoever has that place in the room.
  const auto keep = [](RoomState& room, int32_t sender) {
    std::string record;
    Protocol::Append(record, Protocol::Tell::Event,
                     [&](WireWriter& to) { to.Int(sender).Byte(78).Put(RoomValue(std::string(1 << 20, 'x'))); });
    return room.KeepEvent(78, std::move(record));
  };
  size_t kept = 0;
  for (uint64_t number = 1; number <= 6; ++number) {
    rooms.push_back(
        std::make_unique<RoomState>(number, "room " + std::to_string(number), Protocol::RoomOptions(), store));
    const int32_t eve = rooms.back()->AddPlace("7", "Eve", "", {});
    while (keep(*rooms.back(), eve)) ++kept;
  }
  // Each event counts as 1 MiB here, so 5 kept would be 5 << 20 = 5,242,880 bytes. The sum over
  // six rooms has to stay within what a single account may have.
  EXPECT_GT(kept << 20, RoomBudget::MostOfOne / 2);
  EXPECT_LE(kept << 20, RoomBudget::MostOfOne);
  // Somebody else still fits into the same room, so it was the account that was full.
  EXPECT_TRUE(keep(*rooms.back(), rooms.back()->AddPlace("8", "Ada", "", {})));
}

// Their values come back with them.
TEST_F(RoomStoreTest, WhatPeopleLeftBehindCountsForThem) {
  RoomStore store;
  store.Open(file);
  std::vector<std::unique_ptr<RoomState>> rooms;
  const RoomTable values{{"sc", std::string(3 << 20, 'x')}};
  for (uint64_t number = 1; number <= 30; ++number) {
    rooms.push_back(
        std::make_unique<RoomState>(number, "room " + std::to_string(number), Protocol::RoomOptions(), store));
    rooms.back()->LeaveBehind("7", values);
    // Leaving twice must not count for ever: at the end the whole share has to be free again.
    rooms.back()->LeaveBehind("7", values);
  }
  EXPECT_FALSE(store.budget.HasRoomFor("7", 1));
  EXPECT_TRUE(store.budget.HasRoomFor("8", 1));
  // Of 30 rooms 10 keep their 3 MiB, so 30 MiB remain counted and another 30 must fit.
  for (size_t i = 0; i < 20; ++i) EXPECT_EQ(rooms[i]->PickUp("7"), values);
  EXPECT_TRUE(store.budget.HasRoomFor("7", 30 << 20));
  rooms.clear();
  EXPECT_TRUE(store.budget.HasRoomFor("7", RoomBudget::MostOfOne));
}

// Somebody with many accounts has filled other rooms.
TEST_F(RoomStoreTest, ALessonGoesOnWhenAllElseIsTaken) {
  RoomStore store;
  store.Open(file);
  RoomState lesson(1, "lesson", {}, store), late(2, "late", {}, store);
  lesson.SetAside(true);
  const auto keeps = [&](RoomState& room, const std::string& user, const std::string& name) {
    // A new name each time adds 100 KiB; the same name would replace the value.
    const RoomTable value{{name, std::string(100 << 10, 'x')}};
    return room.ChangeProperties(0, value, {}, user) == RoomState::Outcome::Done;
  };
  late.SetNew("1", true);
  // Charges the budget directly, which fills the share of new accounts without any rooms.
  store.budget.Change("new ones", true, 0, RoomBudget::OfNew);
  EXPECT_FALSE(keeps(late, "1", "a")) << "new accounts have one share together";
  EXPECT_TRUE(keeps(late, "2", "a"));
  store.budget.Change("older ones", false, 0, RoomBudget::Common);
  EXPECT_FALSE(keeps(late, "2", "b"));
  int kept = 0;
  while (kept < 100 && keeps(lesson, "3", std::to_string(kept))) ++kept;
  EXPECT_GT(kept, 5);
  // The new accounts' share and the common one are full and user 3 has taken what it could, yet
  // user 1 still finds space here.
  EXPECT_TRUE(keeps(lesson, "1", "a")) << "one account can't take the lesson's own part";
}

TEST_F(RoomStoreTest, WhatPeopleBringAlongCountsAndKeepsNobodyOut) {
  RoomStore store;
  store.Open(file);
  const RoomTable brought{{"uid", "7"}, {"av", std::string(3 << 20, 'x')}};
  std::vector<std::unique_ptr<RoomState>> rooms;
  int whole = 0;
  for (uint64_t number = 1; number <= 30; ++number) {
    rooms.push_back(
        std::make_unique<RoomState>(number, "room " + std::to_string(number), Protocol::RoomOptions(), store));
    RoomState& room = *rooms.back();
    // Entry is granted even when the share is used up, but then the large value is left out and
    // the small uid stays. Only rooms that kept everything count as whole; 11 of them hold 33 MiB.
    const RoomTable& has = room.places().at(room.AddPlace("7", "Eve", "", brought)).properties;
    whole += has == brought;
    EXPECT_TRUE(has.Find("uid"));
  }
  EXPECT_LE(static_cast<size_t>(whole) * (3 << 20), RoomBudget::MostOfOne);
  EXPECT_GT(whole, 10);
}
