/*
 * Runs SQL on one SQLite connection and turns its errors into DatabaseFailure. Rows borrows a
 * prepared statement from idle_, which is keyed by the SQL, or prepares one; it gives the
 * statement back when it ends, so it must end before its Database. SQL can call filesIn,
 * documentsIn and pdfsIn, which list what a text names and draw on the allowance that BeginWrite
 * sets. Sync brings commits to the disk.
 */
#include "service/storage/Database.h"

#include <sqlite3.h>
#include <sys/stat.h>
#include <unistd.h>

#include <array>
#include <cstring>
#include <memory>

#include "base/Log.h"
#include "base/Text.h"
#include "service/storage/DocumentNames.h"
#include "service/storage/FileNames.h"

namespace {

// Reads the error from the connection, so it has to come before another call there replaces it.
[[noreturn]] void Fail(sqlite3* connection, std::string_view doing) {
  int code = sqlite3_extended_errcode(connection);
  throw DatabaseFailure(std::string(sqlite3_errmsg(connection)) + ", at: " + std::string(doing.substr(0, 200)), code);
}

}  // namespace

// The second: of the memory that its readers share, which is a file as well.
bool DatabaseFailure::Full() const { return (code & 0xff) == SQLITE_FULL || code == SQLITE_IOERR_SHMSIZE; }

// List reports this code when the allowance of BeginWrite is used up; SQLite also gives it for a
// text or blob above its own size limit.
bool DatabaseFailure::TooMuch() const { return code == SQLITE_TOOBIG; }

bool DatabaseFailure::Damaged() const {
  // The low byte of an extended code is its general kind: SQLITE_IOERR_SHORT_READ is 522, and 522
  // & 0xff is 10, any I/O error. So the read errors are compared whole below.
  const int kind = code & 0xff;
  return code == 0 || kind == SQLITE_CORRUPT || kind == SQLITE_NOTADB || code == SQLITE_IOERR_READ ||
         code == SQLITE_IOERR_SHORT_READ || code == SQLITE_IOERR_CORRUPTFS;
}

namespace {
// folded(text): as people search it, without case and accents. SQLite's own lower() knows English letters alone.
void Folded(sqlite3_context* to, int, sqlite3_value** values) {
  auto text = reinterpret_cast<const char*>(sqlite3_value_text(values[0]));
  const std::string folded =
      text ? Text::Folded({text, static_cast<size_t>(sqlite3_value_bytes(values[0]))}) : std::string();
  sqlite3_result_text(to, folded.data(), static_cast<int>(folded.size()), SQLITE_TRANSIENT);
}

}  // namespace

// For triggers: what texts name, as a list of JSON.
struct Database::Names {
  // filesIn(text, ...): uploaded files that are there.
  static void Files(sqlite3_context* to, int count, sqlite3_value** values) {
    List(to, count, values, &FileNamesIn, [](Database& database, std::string& list, const std::string& name) {
      if (database.HasFile(name)) list += "\"" + name + "\",";
    });
  }
  // documentsIn(text, ...): documents of the library.
  static void Documents(sqlite3_context* to, int count, sqlite3_value** values) {
    // These names hold only small letters, digits and "_", so they need no escapes in JSON.
    List(to, count, values, &LibraryNamesIn,
         [](Database&, std::string& list, const std::string& name) { list += "\"" + name + "\","; });
  }
  // pdfsIn(text): the numbers of PDFs.
  static void Pdfs(sqlite3_context* to, int count, sqlite3_value** values) {
    List(to, count, values, &PdfsIn,
         [](Database&, std::string& list, int64_t number) { list += std::to_string(number) + ","; });
  }

 private:
  // Gathers the names from all arguments in one array. A name counts once within an argument, but
  // appears twice if two arguments have it.
  template <class Search, class Add>
  static void List(sqlite3_context* to, int count, sqlite3_value** values, Search search, Add add) {
    auto& database = *static_cast<Database*>(sqlite3_user_data(to));
    std::string list = "[";
    for (int at = 0; at < count; ++at) {
      // Read as a blob, since a text may be packed bytes. NULL and empty values both give a null
      // pointer here.
      auto bytes = static_cast<const char*>(sqlite3_value_blob(values[at]));
      if (!bytes) continue;
      const auto names = search({bytes, static_cast<size_t>(sqlite3_value_bytes(values[at]))});
      // The allowance shrinks over all calls in one write: of 100, a text with 70 names leaves 30,
      // and one with 40 then fails. Comparing first keeps the unsigned subtraction from wrapping.
      if (names.size() > database.mayName_) return sqlite3_result_error_toobig(to);
      database.mayName_ -= names.size();
      for (const auto& name : names) add(database, list, name);
    }
    // Takes off the last comma: "[12,15," becomes "[12,15]", while a lone "[" stays and becomes
    // "[]".
    if (list.size() > 1) list.pop_back();
    list += "]";
    sqlite3_result_text(to, list.data(), static_cast<int>(list.size()), SQLITE_TRANSIENT);
  }
};

void Database::BeginWrite(size_t mostNamed) {
  mayName_ = mostNamed;
  // Files may come and go between writes, so what was seen on the disk counts for one write only.
  files_.clear();
}

bool Database::HasFile(const std::string& name) {
  const auto [known, isNew] = files_.try_emplace(name);
  if (isNew) known->second = access((file_.parent_path() / "files" / name).c_str(), F_OK) == 0;
  return known->second;
}

Rows::Rows(Database& database, std::string_view sql, Nothing) {
  auto found = database.idle_.find(sql);
  if (found == database.idle_.end()) found = database.idle_.emplace(sql, std::vector<sqlite3_stmt*>()).first;
  // The pointer stays good while idle_ grows, as an unordered_map does not move its elements. If
  // the same SQL is asked while its statement is in use, the list is empty and a second statement
  // is prepared.
  home_ = &found->second;
  if (!home_->empty()) {
    statement_ = home_->back();
    home_->pop_back();
  } else if (sqlite3_prepare_v3(database.connection_, sql.data(), static_cast<int>(sql.size()),
                                SQLITE_PREPARE_PERSISTENT, &statement_, nullptr) != SQLITE_OK) {
    Fail(database.connection_, sql);
  }
}

Rows::~Rows() {
  // The reset ends the statement's hold on the database, and clearing drops pointers to the
  // caller's texts, which were bound without a copy.
  sqlite3_reset(statement_);
  sqlite3_clear_bindings(statement_);
  home_->push_back(statement_);
}

// Stop at false: another step would run the statement again from its start.
bool Rows::Next() {
  int outcome = sqlite3_step(statement_);
  if (outcome == SQLITE_ROW) return true;
  if (outcome != SQLITE_DONE) Fail(sqlite3_db_handle(statement_), sqlite3_sql(statement_));
  return false;
}

int64_t Rows::Number(int column) const { return sqlite3_column_int64(statement_, column); }

double Rows::Real(int column) const { return sqlite3_column_double(statement_, column); }

std::string_view Rows::Text(int column) const {
  // The text comes before its length, because SQLite may convert the value first and the length is
  // that of the result. NULL gives an empty view; Empty tells the two apart.
  auto text = reinterpret_cast<const char*>(sqlite3_column_text(statement_, column));
  return text ? std::string_view(text, static_cast<size_t>(sqlite3_column_bytes(statement_, column)))
              : std::string_view();
}

bool Rows::Empty(int column) const { return sqlite3_column_type(statement_, column) == SQLITE_NULL; }

void Rows::Bind(int at, std::nullptr_t) { sqlite3_bind_null(statement_, at); }

void Rows::Bind(int at, int64_t value) { sqlite3_bind_int64(statement_, at, value); }

void Rows::Bind(int at, double value) { sqlite3_bind_double(statement_, at, value); }

void Rows::Bind(int at, std::string_view value) {
  const char* text = value.data() ? value.data() : "";  // no text at all would be stored as nothing
  if (sqlite3_bind_text64(statement_, at, text, value.size(), SQLITE_STATIC, SQLITE_UTF8) != SQLITE_OK) {
    Fail(sqlite3_db_handle(statement_), sqlite3_sql(statement_));
  }
}

void Rows::Bind(int at, Blob value) {
  const char* bytes = value.bytes.data() ? value.bytes.data() : "";
  if (sqlite3_bind_blob64(statement_, at, bytes, value.bytes.size(), SQLITE_STATIC) != SQLITE_OK) {
    Fail(sqlite3_db_handle(statement_), sqlite3_sql(statement_));
  }
}

Database::Database(const std::filesystem::path& file, Use use) : file_(file) {
  // Counting every allocation would make all threads wait for one lock.
  static const int quick = sqlite3_config(SQLITE_CONFIG_MEMSTATUS, 0);
  (void)quick;
  // Without SQLite's mutex, only one thread at a time may use a connection. Use::Read does not
  // create a missing file.
  int flags = SQLITE_OPEN_NOMUTEX | SQLITE_OPEN_READWRITE | (use == Use::Write ? SQLITE_OPEN_CREATE : 0);
  if (sqlite3_open_v2(file.c_str(), &connection_, flags, nullptr) != SQLITE_OK) {
    std::string why = connection_ ? sqlite3_errmsg(connection_) : "out of memory";
    // SQLite usually hands out a connection even when opening fails, and it must be closed all the
    // same.
    sqlite3_close(connection_);
    throw DatabaseFailure(file.string() + ": " + why, SQLITE_CANTOPEN);
  }
  sqlite3_busy_timeout(connection_, 10'000);
  sqlite3_extended_result_codes(connection_, 1);
  sqlite3_create_function_v2(connection_, "folded", 1, SQLITE_UTF8 | SQLITE_DETERMINISTIC, nullptr, &Folded, nullptr,
                             nullptr, nullptr);
  // Not marked deterministic, unlike folded: the answer depends on the disk and on the allowance
  // left. SQLite keeps "this", so a Database must stay where it is.
  sqlite3_create_function_v2(connection_, "filesIn", -1, SQLITE_UTF8, this, &Names::Files, nullptr, nullptr, nullptr);
  sqlite3_create_function_v2(connection_, "documentsIn", -1, SQLITE_UTF8, this, &Names::Documents, nullptr, nullptr,
                             nullptr);
  sqlite3_create_function_v2(connection_, "pdfsIn", 1, SQLITE_UTF8, this, &Names::Pdfs, nullptr, nullptr, nullptr);
  try {
    // The page size comes before WAL, as it cannot change afterwards. Foreign keys are switched on
    // for each connection, so here only writing ones enforce them.
    if (use == Use::Write) {
      RunAll(
          "PRAGMA page_size = 8192; PRAGMA journal_mode = WAL; PRAGMA synchronous = FULL;"
          "PRAGMA foreign_keys = ON; PRAGMA wal_autocheckpoint = 4000;");
    }
    RunAll("PRAGMA cache_size = -16000; PRAGMA mmap_size = 1073741824; PRAGMA temp_store = MEMORY;");
  } catch (...) {
    // No destructor runs for a constructor that throws.
    sqlite3_close(connection_);
    throw;
  }
  if (struct stat about; stat(file_.c_str(), &about) == 0) inode_ = about.st_ino;
}

Database::~Database() {
  // sqlite3_close refuses while statements exist, so they go first.
  for (auto& [sql, statements] : idle_) {
    for (sqlite3_stmt* statement : statements) sqlite3_finalize(statement);
  }
  sqlite3_close(connection_);
}

void Database::RunAll(const std::string& script) {
  if (sqlite3_exec(connection_, script.c_str(), nullptr, nullptr, nullptr) != SQLITE_OK) Fail(connection_, script);
}

bool Database::Holds(const char* table, const char* column, int64_t row, std::string_view text) {
  sqlite3_blob* opened = nullptr;
  const int outcome = sqlite3_blob_open(connection_, "main", table, column, row, 0, &opened);
  const std::unique_ptr<sqlite3_blob, int (*)(sqlite3_blob*)> blob(opened, sqlite3_blob_close);
  if (outcome != SQLITE_OK) Fail(connection_, "reading " + std::string(table));
  // A different length settles it without reading. Otherwise pieces of 64 KiB are compared up to
  // the first difference: 150,000 bytes take reads of 65,536, 65,536 and 18,928.
  if (static_cast<size_t>(sqlite3_blob_bytes(opened)) != text.size()) return false;
  std::array<char, 64 << 10> part;
  for (size_t at = 0; at < text.size(); at += part.size()) {
    const std::string_view wanted = text.substr(at, part.size());
    if (sqlite3_blob_read(opened, part.data(), static_cast<int>(wanted.size()), static_cast<int>(at)) != SQLITE_OK)
      Fail(connection_, "reading " + std::string(table));
    if (std::memcmp(part.data(), wanted.data(), wanted.size()) != 0) return false;
  }
  return true;
}

// SQLite may have rolled back by itself after some errors, so Storage asks this before its own
// ROLLBACK.
bool Database::InTransaction() const { return !sqlite3_get_autocommit(connection_); }

void Database::Sync() {
  sqlite3_file* log = nullptr;
  // With WAL this is the log file. Syncing it directly covers all commits written to it so far, so
  // several can share one sync.
  sqlite3_file_control(connection_, "main", SQLITE_FCNTL_JOURNAL_POINTER, &log);
  if (!isUnsure_ && log && log->pMethods && log->pMethods->xSync(log, SQLITE_SYNC_NORMAL) == SQLITE_OK) return;
  // What the log has lost it would lose again, and all that follows with it. So everything moves out of it.
  isUnsure_ = true;
  if (sqlite3_wal_checkpoint_v2(connection_, nullptr, SQLITE_CHECKPOINT_RESTART, nullptr, nullptr) != SQLITE_OK)
    Fail(connection_, "sync");
  // Reached only when the checkpoint succeeded. After a failure the flag stays set, and the next
  // Sync goes straight to the checkpoint again.
  isUnsure_ = false;
}

bool Database::Gone() const {
  struct stat about;
  // A replaced file has the same path but another inode. Only members that are fixed after
  // construction are read, so no lock is needed.
  return stat(file_.c_str(), &about) != 0 || about.st_ino != inode_;
}

// Counts the rows of the last INSERT, UPDATE or DELETE itself, without those that its triggers
// changed.
int Database::Changed() const { return sqlite3_changes(connection_); }

int64_t Database::LastId() const { return sqlite3_last_insert_rowid(connection_); }
