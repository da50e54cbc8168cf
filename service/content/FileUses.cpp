#include "service/content/FileUses.h"

#include "base/Dates.h"
#include "base/Files.h"
#include "base/Log.h"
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

constexpr size_t LargestText = 32 << 20;  // of an uploaded document that may name other files

struct Watched {
  std::string name, row, texts;  // how a trigger names its row, and what may name files in it: "new.id", "new.content"
};

std::vector<Watched> TablesOf(Database& database) {
  std::vector<Watched> tables;
  Rows rows = database.Ask("SELECT name, sql LIKE '%WITHOUT ROWID%' FROM sqlite_master WHERE type = 'table'");
  while (rows.Next()) {
    Watched table{std::string(rows.Text(0))};
    if (table.name.starts_with("sqlite_") || std::ranges::find(Unwatched, table.name) != std::end(Unwatched)) continue;
    if (!rows.Number(1)) table.row = "new.rowid";
    Rows columns = database.Ask("SELECT name, type, pk FROM pragma_table_info(?)", table.name);
    while (columns.Next()) {
      const std::string column = "new.\"" + std::string(columns.Text(0)) + "\"";
      if (rows.Number(1) && columns.Number(2)) table.row += (table.row.empty() ? "" : " || '/' || ") + column;
      if (columns.Text(1) == "TEXT" || columns.Text(1) == "BLOB")
        table.texts += (table.texts.empty() ? "" : ", ") + column;
    }
    if (!table.texts.empty()) tables.push_back(std::move(table));
  }
  return tables;
}

std::string OfOld(std::string expression) {
  for (size_t at = 0; (at = expression.find("new.", at)) != std::string::npos;) expression.replace(at, 4, "old.");
  return expression;
}

}  // namespace

FileUses::FileUses(Storage& storage, std::filesystem::path folder) : storage_(storage), folder_(std::move(folder)) {}

FileUses::~FileUses() {
  {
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
        if (database.Ask("SELECT 1 FROM sqlite_master WHERE type = 'trigger' AND sql = ?", sql).Next()) continue;
        database.RunAll("DROP TRIGGER IF EXISTS \"" + name + "\"; " + sql);
        isNew = true;
      }
      if (!isNew) continue;
      // Reads all rows of a table that is new here, or has a new column.
      std::string row = table.row, texts = table.texts;
      for (std::string* names : {&row, &texts}) {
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
    if (!there.contains(file)) continue;
    for (const std::string& named : InFile(file)) {
      if (used.insert(named).second) open.push_back(named);
    }
  }
  return used;
}

const std::set<std::string>& FileUses::InFile(const std::string& name) {
  const auto [known, isNew] = inFiles_.try_emplace(name);
  if (!isNew) return known->second;
  std::error_code ignored;
  for (const auto& file : std::filesystem::directory_iterator(folder_ / name, ignored)) {
    if (file.path().extension() != ".json" || file.file_size(ignored) > LargestText) continue;
    known->second.merge(FileNamesIn(Files::Read(file.path()).value_or("")));
  }
  return known->second;
}

int FileUses::Clear() {
  std::set<std::string> there;
  std::error_code missing;
  for (const auto& file : std::filesystem::directory_iterator(folder_, missing)) there.insert(file.path().filename());
  const std::set<std::string> elsewhere = others();  // not in the transaction: nobody could write meanwhile
  storage_.Read([&](Database& database) { return Used(database, there, elsewhere).size(); });  // reads the documents
  // In one transaction: nobody names a file while it goes.
  return storage_.Write([&](Database& database) {
    const std::set<std::string> used = Used(database, there, elsewhere);
    const int64_t now = Dates::WholeSeconds(Dates::Now());
    std::map<std::string, int64_t> unused;
    for (Rows rows = database.Ask("SELECT file, since FROM unusedFiles"); rows.Next();) {
      unused.emplace(rows.Text(0), rows.Number(1));
    }
    int gone = 0;
    for (const auto& [file, since] : unused) {
      const bool isNeeded = used.contains(file), isOver = since <= now - Patience;
      if (!isNeeded && !isOver && there.contains(file)) continue;
      if (!isNeeded && there.contains(file)) gone += Files::Remove(folder_ / file);
      database.Run("DELETE FROM unusedFiles WHERE file = ?", file);
      if (!isNeeded) Uploads::Forget(database, file);
    }
    for (const std::string& file : there) {
      if (!used.contains(file) && !unused.contains(file))
        database.Run("INSERT INTO unusedFiles VALUES (?, ?)", file, now);
    }
    return gone;
  });
}
