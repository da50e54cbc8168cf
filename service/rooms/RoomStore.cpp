#include "service/rooms/RoomStore.h"

#include <sqlite3.h>

#include "base/Log.h"
#include "service/rooms/RoomClock.h"

namespace {
class Statement {
 public:
  Statement(sqlite3* database, const char* sql) { sqlite3_prepare_v2(database, sql, -1, &statement_, nullptr); }
  Statement(const Statement&) = delete;
  ~Statement() { sqlite3_finalize(statement_); }
  Statement& Bind(int at, uint64_t value) {
    sqlite3_bind_int64(statement_, at, static_cast<int64_t>(value));
    return *this;
  }
  Statement& Bind(int at, std::string_view value) {
    sqlite3_bind_blob64(statement_, at, value.data() ? value.data() : "", value.size(), SQLITE_STATIC);
    return *this;
  }
  bool Next() { return sqlite3_step(statement_) == SQLITE_ROW; }
  bool Run() {
    bool done = sqlite3_step(statement_) == SQLITE_DONE;
    sqlite3_reset(statement_);
    return done;
  }
  std::string Text() { return Next() ? Bytes(0) : std::string(); }
  uint64_t Number(int at) { return static_cast<uint64_t>(sqlite3_column_int64(statement_, at)); }
  std::string Bytes(int at) {
    auto bytes = static_cast<const char*>(sqlite3_column_blob(statement_, at));
    return {bytes ? bytes : "", static_cast<size_t>(sqlite3_column_bytes(statement_, at))};
  }

 private:
  sqlite3_stmt* statement_ = nullptr;
};
}  // namespace

bool RoomStore::Prepare(const std::filesystem::path& file) {
  if (sqlite3_open(file.c_str(), &database_) != SQLITE_OK) return false;
  return sqlite3_exec(database_,
                      "PRAGMA journal_mode = WAL; PRAGMA synchronous = FULL;"
                      "CREATE TABLE IF NOT EXISTS state (room INTEGER, part INTEGER, key BLOB, value BLOB,"
                      " PRIMARY KEY (room, part, key)) WITHOUT ROWID;"
                      "CREATE TABLE IF NOT EXISTS epoch (began INTEGER);",
                      nullptr, nullptr, nullptr) == SQLITE_OK &&
         Statement(database_, "PRAGMA quick_check(1)").Text() == "ok";
}

std::map<uint64_t, RoomState::Rows> RoomStore::Open(const std::filesystem::path& file) {
  if (!Prepare(file)) {
    Log::Error("[RoomStore] " + file.string() + " can't be read; it is put aside and the rooms begin anew.");
    sqlite3_close(std::exchange(database_, nullptr));
    std::error_code ignored;
    for (const char* end : {"", "-wal", "-shm"}) {
      std::filesystem::path part = file.string() + end;
      rename(part, part.string() + ".damaged", ignored);
    }
    Prepare(file);
  }
  std::map<uint64_t, RoomState::Rows> rooms;
  Statement all(database_, "SELECT room, part, key, value FROM state ORDER BY room, part, key");
  while (all.Next()) rooms[all.Number(0)].emplace_back(static_cast<Part>(all.Number(1)), all.Bytes(2), all.Bytes(3));
  Statement epoch(database_, "SELECT began FROM epoch");
  if (epoch.Next() && !rooms.empty()) {
    epoch_ = epoch.Number(0);
  } else {
    epoch_ = RoomClock::SystemNow() - 1000;
    Statement(database_, "DELETE FROM epoch").Run();
    Statement(database_, "INSERT INTO epoch VALUES (?)").Bind(1, epoch_).Run();
  }
  closing_ = false;
  thread_ = std::thread([this] { Work(); });
  return rooms;
}

void RoomStore::Close() {
  if (!thread_.joinable()) return;
  {
    std::lock_guard hold(lock_);
    closing_ = true;
  }
  more_.notify_all();
  thread_.join();
  sqlite3_close(std::exchange(database_, nullptr));
}

void RoomStore::Put(uint64_t room, Part part, std::string key, std::string value) {
  std::lock_guard hold(lock_);
  if (waiting_.empty()) more_.notify_one();
  waiting_.rows[{room, part, std::move(key)}] = std::move(value);
}

void RoomStore::Drop(uint64_t room, Part part, std::string key) {
  std::lock_guard hold(lock_);
  if (waiting_.empty()) more_.notify_one();
  waiting_.rows[{room, part, std::move(key)}] = std::nullopt;
}

void RoomStore::DropRoom(uint64_t room) {
  std::lock_guard hold(lock_);
  if (waiting_.empty()) more_.notify_one();
  Erase(waiting_.rows, room);
  waiting_.closed.push_back(room);
}

void RoomStore::Erase(std::map<Place, std::optional<std::string>>& rows, uint64_t room) {
  rows.erase(rows.lower_bound({room, Part::Head, ""}), rows.lower_bound({room + 1, Part::Head, ""}));
}

void RoomStore::Work() {
  std::unique_lock hold(lock_);
  while (!closing_ || !waiting_.empty()) {
    more_.wait(hold, [this] { return closing_ || !waiting_.empty(); });
    more_.wait_for(hold, Pause, [this] { return closing_; });
    Changes changes = std::exchange(waiting_, {});
    hold.unlock();
    bool written = Write(changes);
    hold.lock();
    if (written || closing_) continue;
    Log::Error("[RoomStore] The rooms could not be written; trying again in a second.");
    for (uint64_t room : waiting_.closed) Erase(changes.rows, room);
    waiting_.rows.merge(changes.rows);  // what is newer stays
    waiting_.closed.insert(waiting_.closed.begin(), changes.closed.begin(), changes.closed.end());
    more_.wait_for(hold, std::chrono::seconds(1), [this] { return closing_; });
  }
}

bool RoomStore::Write(const Changes& changes) {
  Statement close(database_, "DELETE FROM state WHERE room = ?");
  Statement put(database_, "INSERT OR REPLACE INTO state VALUES (?, ?, ?, ?)");
  Statement drop(database_, "DELETE FROM state WHERE room = ? AND part = ? AND key = ?");
  bool good = Statement(database_, "BEGIN IMMEDIATE").Run();
  for (uint64_t room : changes.closed) good = good && close.Bind(1, room).Run();
  for (auto& [place, value] : changes.rows) {
    auto& [room, part, key] = place;
    Statement& change = value ? put : drop;
    change.Bind(1, room).Bind(2, static_cast<uint64_t>(part)).Bind(3, key);
    if (value) change.Bind(4, *value);
    good = good && change.Run();
  }
  if (good) return Statement(database_, "COMMIT").Run();
  Statement(database_, "ROLLBACK").Run();
  return false;
}
