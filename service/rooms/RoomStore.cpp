/*
 * Keeps the rooms' rows in an SQLite file without making callers wait for the disk. Changes are
 * only gathered in `waiting_` under `lock_`; the thread in Work takes the whole batch, writes it
 * in one transaction and then raises `written_`, which callers can compare with the number they
 * were given. A batch that fails is put back beneath what came in meanwhile, unless the store is
 * closing. Open has to come first, as it reads the stored rooms and starts this thread and the one
 * that syncs; Close ends both.
 */
#include "service/rooms/RoomStore.h"

#include <fcntl.h>
#include <unistd.h>

#include "base/Log.h"
#include "rooms/net/NetLoop.h"
#include "service/rooms/RoomClock.h"
#include "service/storage/Database.h"

RoomStore::RoomStore() = default;

RoomStore::~RoomStore() { Close(); }

void RoomStore::Prepare(const std::filesystem::path& file) {
  database_ = std::make_unique<Database>(file, Database::Use::Write);
  // A write survives the end of this program at once, and a power cut after the next sync. The thread that syncs
  // empties the log; it is emptied here only if it has become enormous, as that takes its time.
  database_->RunAll(
      "PRAGMA synchronous = NORMAL; PRAGMA wal_autocheckpoint = 32000;"
      "CREATE TABLE IF NOT EXISTS state (room INTEGER, part INTEGER, key BLOB, value BLOB,"
      " PRIMARY KEY (room, part, key)) WITHOUT ROWID;"
      "CREATE TABLE IF NOT EXISTS epoch (began INTEGER);"
      "CREATE TABLE IF NOT EXISTS clock (shown INTEGER);");
  // A table created just now lacks the column as well, so it is added last in either case; the
  // INSERT in Write names no columns and relies on that order. Rows from before it count as
  // version 1.
  if (!database_->Ask("SELECT 1 FROM pragma_table_info('state') WHERE name = 'version'").Next())
    database_->RunAll("ALTER TABLE state ADD COLUMN version INTEGER NOT NULL DEFAULT 1");
  // Rooms that this version can't read.
  database_->RunAll(
      "CREATE TABLE IF NOT EXISTS unreadable (room INTEGER, part INTEGER, key BLOB, value BLOB, version INTEGER,"
      " found TEXT NOT NULL DEFAULT CURRENT_TIMESTAMP)");
  database_->RunAll("DELETE FROM unreadable WHERE found < datetime('now', '-90 days')");
  Rows rows = database_->Ask("PRAGMA quick_check(1)");
  if (!rows.Next() || rows.Text(0) != "ok") throw DatabaseFailure(file.string() + " is damaged", 0);
}

std::map<uint64_t, RoomState::Rows> RoomStore::Open(const std::filesystem::path& file) {
  file_ = file;
  try {
    Prepare(file);
  } catch (const DatabaseFailure& failure) {
    if (!failure.Damaged()) throw;
    Log::Error("[RoomStore] " + file.string() + " can't be read (" + failure.what() +
               "); it is put aside and the rooms begin anew.");
    database_.reset();
    std::error_code ignored;
    // The log has to move along with its file, or SQLite would find an old `-wal` beside the new
    // one. Either of the two may be missing, so errors don't count here.
    for (const char* end : {"", "-wal", "-shm"}) {
      std::filesystem::path part = file.string() + end;
      rename(part, part.string() + ".damaged", ignored);
    }
    Prepare(file);
  }
  std::map<uint64_t, RoomState::Rows> rooms = Read();
  closing_ = false;
  synced_ = std::make_unique<Database>(file, Database::Use::Write);
  synced_->RunAll("PRAGMA synchronous = NORMAL");
  thread_ = std::thread([this] { Work(); });
  syncing_ = std::thread([this] { KeepSynced(); });
  return rooms;
}

std::map<uint64_t, RoomState::Rows> RoomStore::Read() {
  // It would put them aside, and they would be lost for the newer one.
  if (database_->Ask("SELECT 1 FROM state WHERE version > ?", int64_t{RoomState::Format}).Next())
    throw std::runtime_error(file_.string() + " was written by a newer version");
  std::map<uint64_t, RoomState::Rows> rooms;
  Rows all = database_->Ask("SELECT room, part, key, value, version FROM state ORDER BY room, part, key");
  while (all.Next()) {
    // Room numbers are stored signed and cast back here: one of 2^63 or more is negative in the
    // table but comes out as it went in. A room's rows arrive ordered by part, Head (0) first.
    rooms[static_cast<uint64_t>(all.Number(0))].push_back({static_cast<Part>(all.Number(1)), std::string(all.Text(2)),
                                                           std::string(all.Text(3)),
                                                           static_cast<uint32_t>(all.Number(4))});
  }
  Rows epoch = database_->Ask("SELECT began, (SELECT shown FROM clock) FROM epoch");
  if (epoch.Next() && !rooms.empty()) {
    epoch_ = static_cast<uint64_t>(epoch.Number(0));
    time_ = static_cast<uint64_t>(epoch.Number(1));
  } else {
    // Without rooms or a stored epoch a new one begins. No thread runs yet, so this needs no lock;
    // the epoch makes `waiting_` count as not empty, and Work writes it with its first batch.
    waiting_.epoch = epoch_ = RoomClock::SystemNow() - 1000;
    time_ = 0;
  }
  return rooms;
}

void RoomStore::Close() {
  if (!thread_.joinable()) return;
  {
    std::lock_guard hold(lock_);
    closing_ = true;
  }
  more_.notify_all();
  closes_.notify_all();
  thread_.join();
  syncing_.join();
  synced_.reset();
  database_.reset();
}

uint64_t RoomStore::Change(uint64_t room, Part part, std::string key, std::optional<std::string> value) {
  std::lock_guard hold(lock_);
  // Work sleeps for long only while nothing waits, so the first change alone has to wake it. It
  // can't look before the lock is free, and by then the row is in.
  if (waiting_.empty()) more_.notify_one();
  waiting_.rows[{room, part, std::move(key)}] = std::move(value);
  return ++asked_;
}

uint64_t RoomStore::Put(uint64_t room, Part part, std::string key, std::string value) {
  return Change(room, part, std::move(key), std::move(value));
}

uint64_t RoomStore::Drop(uint64_t room, Part part, std::string key) {
  return Change(room, part, std::move(key), std::nullopt);
}

void RoomStore::DropRoom(uint64_t room) {
  std::lock_guard hold(lock_);
  if (waiting_.empty()) more_.notify_one();
  // What still waits for the room needn't be written. Rows put after this stay, as Write deletes
  // closed rooms before it writes rows.
  Erase(waiting_.rows, room);
  waiting_.closed.push_back(room);
}

void RoomStore::PutAside(uint64_t room) {
  std::lock_guard hold(lock_);
  if (waiting_.empty()) more_.notify_one();
  waiting_.aside.push_back(room);
  waiting_.closed.push_back(room);
}

void RoomStore::NoteTime(uint64_t now) {
  std::lock_guard hold(lock_);
  if (waiting_.empty()) more_.notify_one();
  waiting_.time = now;
}

void RoomStore::Erase(std::map<Place, std::optional<std::string>>& rows, uint64_t room) {
  // For room 7 this takes everything from the start of 7 to just before the start of 8, as a Place
  // sorts by room first and Head is the lowest part.
  rows.erase(rows.lower_bound({room, Part::Head, ""}), rows.lower_bound({room + 1, Part::Head, ""}));
}

void RoomStore::Work() {
  std::unique_lock hold(lock_);
  while (!closing_ || !waiting_.empty()) {
    more_.wait(hold, [this] { return closing_ || !waiting_.empty(); });
    more_.wait_for(hold, Pause, [this] { return closing_; });
    Changes changes = std::exchange(waiting_, {});
    // Read under the same lock as the batch: if it is 12, changes 1 to 12 are in this batch or
    // were taken earlier, and none that comes during the write is counted.
    uint64_t last = asked_;
    hold.unlock();
    std::string problem;
    try {
      Write(changes);
      if (database_->Gone()) problem = "their file was deleted or replaced";
    } catch (const DatabaseFailure& failure) {
      problem = failure.what();
    }
    if (problem.empty() && failing_.exchange(false)) Log::Warning("[RoomStore] The rooms are written again.");
    // Rooms go on when nothing can be written; they would stand still otherwise.
    written_ = last;
    hold.lock();
    // Once closing, a failed batch isn't put back: on a full disk `waiting_` would never become
    // empty, and Close would wait forever.
    if (problem.empty() || closing_) continue;
    if (!failing_.exchange(true)) {
      Log::Error("[RoomStore] The rooms can't be written: " + problem +
                 ". They go on, but what changes there now is lost if the service ends before there is room again.");
    }
    // Older rows of a room that was closed meanwhile must go before the merge; Write would
    // otherwise insert them after deleting the room, and it would be back.
    for (uint64_t room : waiting_.closed) Erase(changes.rows, room);
    waiting_.rows.merge(changes.rows);  // what is newer stays
    if (!waiting_.epoch) waiting_.epoch = changes.epoch;
    waiting_.closed.insert(waiting_.closed.begin(), changes.closed.begin(), changes.closed.end());
    waiting_.aside.insert(waiting_.aside.begin(), changes.aside.begin(), changes.aside.end());
    more_.wait_for(hold, std::chrono::seconds(1), [this] { return closing_; });
  }
}

void RoomStore::Write(const Changes& changes) {
  database_->Run("BEGIN IMMEDIATE");
  try {
    for (uint64_t room : changes.aside) {
      database_->Run(
          "INSERT INTO unreadable (room, part, key, value, version) SELECT room, part, key, value, version FROM state"
          " WHERE room = ?",
          static_cast<int64_t>(room));
    }
    for (uint64_t room : changes.closed) {
      database_->Run("DELETE FROM state WHERE room = ?", static_cast<int64_t>(room));
    }
    for (auto& [place, value] : changes.rows) {
      auto& [room, part, key] = place;
      auto number = static_cast<int64_t>(room);
      if (value) {
        database_->Run("INSERT OR REPLACE INTO state VALUES (?, ?, ?, ?, ?)", number, static_cast<int>(part), Blob{key},
                       Blob{*value}, static_cast<int64_t>(RoomState::Format));
      } else {
        database_->Run("DELETE FROM state WHERE room = ? AND part = ? AND key = ?", number, static_cast<int>(part),
                       Blob{key});
      }
    }
    if (changes.epoch) {
      // The clock gets its one row here; without it the UPDATE below would change nothing.
      database_->RunAll("DELETE FROM epoch; DELETE FROM clock; INSERT INTO clock VALUES (0);");
      database_->Run("INSERT INTO epoch VALUES (?)", static_cast<int64_t>(changes.epoch));
    }
    if (changes.time) database_->Run("UPDATE clock SET shown = ?", static_cast<int64_t>(changes.time));
    database_->Run("COMMIT");
  } catch (...) {
    // SQLite ends the transaction by itself on some errors, such as a full disk. A ROLLBACK would
    // then fail and hide the first error.
    if (database_->InTransaction()) database_->RunAll("ROLLBACK");
    throw;
  }
}

// Once a second, as long as something is written.
void RoomStore::KeepSynced() {
  uint64_t synced = 0;
  std::unique_lock hold(lock_);
  while (!closes_.wait_for(hold, std::chrono::seconds(1), [this] { return closing_; })) {
    if (written_ == synced) continue;
    // Noted before the checkpoint, so that what is written during it leaves a difference and gets
    // another one a second later.
    synced = written_;
    hold.unlock();
    try {
      synced_->Run("PRAGMA wal_checkpoint(PASSIVE)");  // syncs the log, and moves it into the file
    } catch (const DatabaseFailure& failure) {
      Log::Warning(std::string("[RoomStore] What was written isn't safe from a power cut yet: ") + failure.what());
    }
    hold.lock();
  }
}
