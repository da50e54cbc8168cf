/*
 * Finds out which stored files are still named somewhere, and removes those that nothing has named
 * for a while. Watch puts triggers on the database's tables, which note in fileUses each file that
 * a row names. Begin starts a thread that calls Clear at once and then an hour after each round.
 * Clear compares the folder with those notes, with `others` and with what used JSON files name,
 * and keeps in unusedFiles since when a file has been unused. Watch has to come before Begin, and
 * after the tables it is to see have been made.
 */
#include "service/content/FileUses.h"

#include <fstream>

#include "base/Log.h"
#include "base/data/Files.h"
#include "base/words/Dates.h"
#include "service/content/Uploads.h"
#include "service/storage/FileNames.h"

namespace {

constexpr const char* FileTables[] = {
    R"(CREATE TABLE fileUses (
         place TEXT NOT NULL, row TEXT NOT NULL, file TEXT NOT NULL, PRIMARY KEY (place, row, file)) WITHOUT ROWID;
       CREATE INDEX fileUsesByFile ON fileUses (file);
       CREATE TABLE unusedFiles (file TEXT PRIMARY KEY, since INTEGER NOT NULL) WITHOUT ROWID;)"};

// Tables that keep no file alive.
constexpr std::string_view Unwatched[] = {"fileUses", "unusedFiles", "uses", "sceneUses",
                                          "features", "answers",     "keys", "uploads"};

struct Watched {
  std::string name, row, texts;  // how a trigger names its row, and what may name files in it: "new.id", "new.content"
};

// Describes each watched table in terms a trigger can use. A table with a rowid names its row by
// that; one without joins its key columns, so a key of a and b gives new."a" || '/' || new."b".
std::vector<Watched> TablesOf(Database& database) {
  std::vector<Watched> tables;
  Rows rows = database.Ask("SELECT name, sql LIKE '%WITHOUT ROWID%' FROM sqlite_master WHERE type = 'table'");
  while (rows.Next()) {
    Watched table{std::string(rows.Text(0))};
    // The notes must not be watched themselves: a file listed in unusedFiles would count as named,
    // and never go.
    if (table.name.starts_with("sqlite_") || std::ranges::find(Unwatched, table.name) != std::end(Unwatched)) continue;
    if (!rows.Number(1)) table.row = "new.rowid";
    Rows columns = database.Ask("SELECT name, type, pk FROM pragma_table_info(?)", table.name);
    while (columns.Next()) {
      const std::string column = "new.\"" + std::string(columns.Text(0)) + "\"";
      if (rows.Number(1) && columns.Number(2)) table.row += (table.row.empty() ? "" : " || '/' || ") + column;
      // The declared type has to be exactly one of these. A table without such a column can name
      // no file and is left out.
      if (columns.Text(1) == "TEXT" || columns.Text(1) == "BLOB")
        table.texts += (table.texts.empty() ? "" : ", ") + column;
    }
    if (!table.texts.empty()) tables.push_back(std::move(table));
  }
  return tables;
}

std::string OfOld(std::string expression) {
  // `at` needn't move on, since the text put in doesn't contain "new." again.
  for (size_t at = 0; (at = expression.find("new.", at)) != std::string::npos;) expression.replace(at, 4, "old.");
  return expression;
}

}  // namespace

FileUses::FileUses(Storage& storage, std::filesystem::path folder) : storage_(storage), folder_(std::move(folder)) {}

FileUses::~FileUses() {
  {
    // Set under the lock, so that the thread can't miss the call between its look at ended_ and
    // its sleep. A round that is under way is finished before join returns.
    std::lock_guard hold(lock_);
    ended_ = true;
  }
  ending_.notify_all();
  if (thread_.joinable()) thread_.join();
}

void FileUses::Watch() {
  storage_.Keep("fileUses", FileTables);
  storage_.Write([](Database& database) {
    for (const Watched& table : TablesOf(database)) {
      const std::string forget = "DELETE FROM fileUses WHERE place = '" + table.name + "' AND row = ";
      const std::string note = "INSERT OR IGNORE INTO fileUses SELECT '" + table.name + "', " + table.row +
                               ", value FROM json_each(filesIn(" + table.texts + "))";
      // A row that is replaced has no trigger for its end.
      const std::pair<const char*, std::string> triggers[] = {{"INSERT", forget + table.row + "; " + note},
                                                              {"UPDATE", forget + OfOld(table.row) + "; " + note},
                                                              {"DELETE", forget + OfOld(table.row)}};
      bool isNew = false;
      for (const auto& [event, work] : triggers) {
        const std::string name = "fileUses" + std::string(event) + "_" + table.name,
                          sql = "CREATE TRIGGER \"" + name + "\" AFTER " + event + " ON \"" + table.name + "\" BEGIN " +
                                work + "; END";
        // SQLite keeps the text of a trigger. If it is the same, nothing has changed; a new text
        // column changes it, and then the trigger is replaced and the table read in again below.
        if (database.Ask("SELECT 1 FROM sqlite_master WHERE type = 'trigger' AND sql = ?", sql).Next()) continue;
        database.RunAll("DROP TRIGGER IF EXISTS \"" + name + "\"; " + sql);
        isNew = true;
      }
      if (!isNew) continue;
      // Reads all rows of a table that is new here, or has a new column.
      std::string row = table.row, texts = table.texts;
      for (std::string* names : {&row, &texts}) {
        // Outside a trigger there is no "new", so the same expressions are turned to the alias
        // "was" that the query gives the table.
        for (size_t at = 0; (at = names->find("new.", at)) != std::string::npos;) names->replace(at, 4, "was.");
      }
      database.RunAll("DELETE FROM fileUses WHERE place = '" + table.name +
                      "'; INSERT OR IGNORE INTO fileUses SELECT '" + table.name + "', " + row + ", value FROM \"" +
                      table.name + "\" AS was, json_each(filesIn(" + texts + "))");
    }
  });
}

void FileUses::Begin() {
  thread_ = std::thread([this] {
    std::unique_lock hold(lock_);
    while (!ended_) {
      // Clear runs without the lock, or the destructor couldn't even set ended_ until the round is
      // over.
      hold.unlock();
      try {
        if (const int gone = Clear()) Log::Info("[Files] " + std::to_string(gone) + " that nothing names are gone");
      } catch (const std::exception& failure) {
        Log::Error(std::string("[Files] Could not clear away what nothing names: ") + failure.what());
      }
      hold.lock();
      ending_.wait_for(hold, std::chrono::hours(1), [this] { return ended_; });
    }
  });
}

std::set<std::string> FileUses::Used(Database& database, const std::set<std::string>& there,
                                     std::set<std::string> used) {
  for (Rows rows = database.Ask("SELECT DISTINCT file FROM fileUses"); rows.Next();) used.emplace(rows.Text(0));
  // A file that a used file names is used as well.
  std::vector<std::string> open(used.begin(), used.end());
  while (!open.empty()) {
    const std::string file = std::move(open.back());
    open.pop_back();
    // A name without a folder has nothing to read, and InFile would remember an empty answer for
    // it.
    if (!there.contains(file)) continue;
    for (const uint32_t place : InFile(file, there)) {
      // Only a name that is new to the set is opened, so two files that name each other don't go
      // round forever.
      if (used.insert(known_[place]).second) open.push_back(known_[place]);
    }
  }
  return used;
}

const std::vector<uint32_t>& FileUses::InFile(const std::string& name, const std::set<std::string>& there) {
  // Each file is read once and its answer kept, which holds only as long as its text doesn't
  // change. Names are kept as numbers: the first one found gets 0 and stands in known_[0], and
  // places_ leads from name to number.
  const auto [known, isNew] = inFiles_.try_emplace(name);
  if (!isNew) return known->second;
  std::set<uint32_t> named;
  std::error_code ignored;
  for (const auto& file : std::filesystem::directory_iterator(folder_ / name, ignored)) {
    if (file.path().extension() != ".json") continue;
    // A piece at a time, since it may be large. A name may lie across two of them.
    std::ifstream text(file.path(), std::ios::binary);
    constexpr size_t Piece = 8 << 20, Name = 64;
    std::string part;
    while (text) {
      // The last 64 characters stay in front of the next piece. A name found twice that way does
      // no harm, since `named` is a set.
      part.erase(0, part.size() - std::min(part.size(), Name));
      const size_t before = part.size();
      part.resize(before + Piece);
      text.read(part.data() + before, Piece);
      // The last piece is mostly shorter. A file of 10 MiB gives 8, then 2 with the 64 characters
      // before them; that read hits the end, and the loop stops after its names are taken.
      part.resize(before + static_cast<size_t>(text.gcount()));
      for (const std::string& one : FileNamesIn(part)) {
        if (!there.contains(one)) continue;
        const auto [place, isFirst] = places_.try_emplace(one, static_cast<uint32_t>(known_.size()));
        if (isFirst) known_.push_back(one);
        named.insert(place->second);
      }
    }
  }
  known->second.assign(named.begin(), named.end());
  return known->second;
}

int FileUses::Clear() {
  // Before anything is listed, so that whatever these change already counts in this round.
  for (const auto& one : forget) one();
  std::set<std::string> there;
  std::error_code missing;
  // A file that arrives after this listing is in none of the lists below and waits for the next
  // round.
  for (const auto& file : std::filesystem::directory_iterator(folder_, missing)) there.insert(file.path().filename());
  const std::set<std::string> elsewhere = others();
  const int64_t now = Dates::WholeSeconds(Dates::Now());
  // All that takes long comes before the writes: everybody waits for them.
  std::vector<std::string> gone, back, fresh;
  storage_.Read([&](Database& database) {
    const std::set<std::string> used = Used(database, there, elsewhere);
    std::set<std::string> unused;
    for (Rows rows = database.Ask("SELECT file, since FROM unusedFiles"); rows.Next();) {
      const std::string& file = *unused.emplace(rows.Text(0)).first;
      if (used.contains(file))
        back.push_back(file);
      else if (rows.Number(1) <= now - Patience || !there.contains(file))
        gone.push_back(file);
    }
    for (const std::string& file : there) {
      if (!used.contains(file) && !unused.contains(file)) fresh.push_back(file);
    }
  });
  // Its time is forgotten: should it fall out of use again, the wait starts anew.
  InParts(back, [](Database& database, const std::string& file) {
    database.Run("DELETE FROM unusedFiles WHERE file = ?", file);
    return true;
  });
  InParts(fresh, [&](Database& database, const std::string& file) {
    database.Run("INSERT OR IGNORE INTO unusedFiles VALUES (?, ?)", file, now);
    return true;
  });
  int removed = 0;
  InParts(
      gone,
      [](Database& database, const std::string& file) {
        // Somebody may have named it a moment ago, and with it others: then the next time decides.
        if (database.Ask("SELECT 1 FROM fileUses WHERE file = ?", file).Next()) return false;
        database.Run("DELETE FROM unusedFiles WHERE file = ?", file);
        Uploads::Forget(database, file);
        return true;
      },
      [&](const std::string& file) { removed += there.contains(file) && Files::Remove(folder_ / file); });
  return removed;
}

// Some at a time, each part in a write of its own. Ends where `work` answers false.
void FileUses::InParts(const std::vector<std::string>& files,
                       const std::function<bool(Database&, const std::string&)>& work,
                       const std::function<void(const std::string&)>& after) {
  constexpr size_t Part = 300;
  // 700 files make writes of 300, 300 and 100; an empty list makes none.
  for (size_t from = 0, to; from < files.size(); from = to) {
    to = std::min(from + Part, files.size());
    const bool goesOn = storage_.Write([&](Database& database) {
      for (size_t i = from; i < to; ++i) {
        if (work(database, files[i])) continue;
        // The part now ends before the refused file. `after` still runs for those done before it,
        // and nothing behind it is touched.
        to = i;
        return false;
      }
      return true;
    });
    for (size_t i = from; after && i < to; ++i) after(files[i]);
    if (!goesOn) return;
  }
}
