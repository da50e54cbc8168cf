/*
 * Keeps one row per uploaded file, keyed by the file's name, with its owner, size and page count.
 * Callers mostly pass links, from which NameOf takes the name; Forget gets the name itself. Note
 * has to come before NotePages, which only updates a row that is there.
 */
#include "service/content/Uploads.h"

#include "service/content/FileStore.h"
#include "service/storage/FileNames.h"
#include "service/storage/Storage.h"

namespace {

constexpr const char* UploadTables[] = {
    R"(CREATE TABLE uploads (
         name TEXT PRIMARY KEY, person INTEGER NOT NULL DEFAULT 0, bytes INTEGER NOT NULL DEFAULT 0,
         pages INTEGER NOT NULL DEFAULT 0) WITHOUT ROWID;
       CREATE INDEX uploadsOfPerson ON uploads (person, bytes);
       INSERT OR IGNORE INTO uploads (name, pages)
         SELECT substr(file, instr(file, 'files/') + 6, 32), pages FROM library WHERE pages > 0;
       INSERT OR IGNORE INTO uploads (name, pages)
         SELECT substr(content ->> 'Fichier', instr(content ->> 'Fichier', 'files/') + 6, 32),
           json_array_length(content, '$.pages')
         FROM elements WHERE kind = 0 AND json_array_length(content, '$.pages') > 0;)"};

// A link with no name, or with more than one, gives an empty string.
std::string NameOf(const std::string& link) {
  const std::set<std::string> names = FileNamesIn(link);
  return names.size() == 1 ? *names.begin() : std::string();
}

}  // namespace

void Uploads::AddTable(Storage& storage) { storage.Keep("uploads", UploadTables); }

int64_t Uploads::BytesOf(Database& database, int64_t person) {
  Rows rows = database.Ask("SELECT coalesce(sum(bytes), 0) FROM uploads WHERE person = ?", person);
  return rows.Next() ? rows.Number(0) : 0;
}

// Small files count as LeastOfFile: 100 bytes become 8192, so a person at 10000 bytes needs a
// limit of at least 18192. Reaching the limit exactly is allowed. REPLACE writes the whole row
// anew, which sets its pages back to 0.
bool Uploads::Note(Database& database, const std::string& link, int64_t person, size_t bytes, int64_t most) {
  const auto size = std::max(static_cast<int64_t>(bytes), LeastOfFile);
  if (BytesOf(database, person) + size > most) return false;
  database.Run("REPLACE INTO uploads (name, person, bytes) VALUES (?, ?, ?)", NameOf(link), person, size);
  return true;
}

void Uploads::Forget(Database& database, const std::string& name) {
  database.Run("DELETE FROM uploads WHERE name = ?", name);
}

void Uploads::NotePages(Database& database, const std::string& link, int pages) {
  if (pages > 0) database.Run("UPDATE uploads SET pages = ? WHERE name = ?", pages, NameOf(link));
}

int64_t Uploads::Pages(Database& database, const std::string& link) {
  const std::string name = NameOf(link);
  Rows rows = database.Ask("SELECT pages FROM uploads WHERE name = ?", name);
  return rows.Next() ? rows.Number(0) : 0;
}

Json Uploads::ListPages(const std::string& link, int64_t count) {
  Json pages = Json::array();
  // Indexes start at 0 but pictures at 1: a count of 2 gives index 0 with page 1 and index 1 with
  // page 2.
  for (int page = 0; page < count; ++page) pages.push_back({{"index", page}, {"url", FileStore::Page(link, page + 1)}});
  return pages;
}
