/*
 * Tries the storage with a small table of notes: many threads writing at once, steps added to a
 * database that exists already, and a database that may grow no further. Each test has a folder of
 * its own and calls Keep before it reads or writes, as that makes the table.
 */
#include "service/storage/Storage.h"
#include "tests/service/Visitor.h"

namespace {

constexpr const char* First[] = {"CREATE TABLE notes (id INTEGER PRIMARY KEY, text TEXT)"};
// Begins with the very step of `First`, so a database kept with that one lacks only the second.
constexpr const char* Both[] = {First[0], "ALTER TABLE notes ADD COLUMN length INTEGER NOT NULL DEFAULT 7"};

int64_t Count(Storage& storage) {
  return storage.Read([](Database& database) {
    Rows rows = database.Ask("SELECT count(*) FROM notes");
    rows.Next();
    return rows.Number(0);
  });
}

}  // namespace

TEST(Storage, KeepsWhatManyWriteAtOnceAndUndoesWhatFails) {
  Place place;
  Storage storage(place.folder / "test.db");
  storage.Keep("notes", First);
  std::atomic<int> refused = 0;
  std::vector<std::thread> writers;
  for (int writer = 0; writer < 8; ++writer) {
    writers.emplace_back([&storage, &refused, writer] {
      for (int i = 0; i < 50; ++i) {
        try {
          storage.Write([&](Database& database) {
            database.Run("INSERT INTO notes (text) VALUES (?)", "one of " + std::to_string(writer));
            database.Run("INSERT INTO notes (text) VALUES ('its other half')");
            // Thrown after both inserts, so undoing has to take back two rows. Of 50 rounds, 10
            // fail for each of 8 writers: 80 refusals, and 320 rounds with two rows each leave
            // 640.
            if (i % 5 == 0) throw std::runtime_error("changed my mind");
          });
        } catch (const std::runtime_error& failure) {
          refused += failure.what() == std::string("changed my mind");
        }
      }
    });
  }
  for (auto& writer : writers) writer.join();
  EXPECT_EQ(refused, 80);
  EXPECT_EQ(Count(storage), 640);
}

TEST(Storage, TakesOnlyTheStepsThatItLacksAndNoDatabaseOfTheFuture) {
  Place place;
  {
    Storage storage(place.folder / "test.db");
    storage.Keep("notes", First);
    storage.Write([](Database& database) { database.Run("INSERT INTO notes (text) VALUES ('old')"); });
  }
  Storage storage(place.folder / "test.db");
  storage.Keep("notes", Both);
  // Nothing is left to do the second time; adding the column again would fail.
  storage.Keep("notes", Both);
  storage.Read([](Database& database) {
    Rows rows = database.Ask("SELECT text, length FROM notes");
    ASSERT_TRUE(rows.Next());
    EXPECT_EQ(rows.Text(0), "old");
    EXPECT_EQ(rows.Number(1), 7);
  });
  // The database has taken two steps by now, and a list of one doesn't know the second.
  EXPECT_THROW(storage.Keep("notes", First), std::runtime_error);
}

TEST(Storage, AFullDiskFailsOnlyWhatNoLongerFitsAndSaysSo) {
  Place place;
  Storage storage(place.folder / "test.db");
  storage.Keep("notes", First);
  // At 4096 bytes a page, 60 pages hold 245760 bytes, while 160 rows of 7000 want 1120000: some
  // fit, many don't.
  storage.Write([](Database& database) { database.RunAll("PRAGMA max_page_count = 60"); });
  std::atomic<int64_t> kept = 0, failed = 0;
  std::vector<std::thread> writers;
  for (int writer = 0; writer < 8; ++writer) {
    writers.emplace_back([&] {
      for (int i = 0; i < 20; ++i) {
        try {
          storage.Write(
              [](Database& database) { database.Run("INSERT INTO notes (text) VALUES (?)", std::string(7000, 'x')); });
          ++kept;
        } catch (const DatabaseFailure&) {
          ++failed;
        }
      }
    });
  }
  for (auto& writer : writers) writer.join();
  EXPECT_GT(kept, 20);
  EXPECT_GT(failed, 20);
  // A write that returned is in the table, and one that threw left no row.
  EXPECT_EQ(Count(storage), kept);
  storage.Write([](Database& database) { database.RunAll("PRAGMA max_page_count = 1000"); });
  storage.Write([](Database& database) { database.Run("INSERT INTO notes (text) VALUES ('fits again')"); });
  EXPECT_EQ(Count(storage), kept + 1);
}
