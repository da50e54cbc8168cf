/*
 * Keeps people's uploaded files in the table `library` and answers the requests that list, add,
 * change, delete and read them. Adding and changing share one path: the request is checked and its
 * files are kept first, then a single write updates the row and answers with it. Deleting takes
 * two steps, a search through the scenes and then the write that acts on its result. A document
 * with pages that scenes still show only changes to a negative owner, and a later clean-up removes
 * it.
 */
#include "base/Text.h"
#include "service/content/Uploads.h"
#include "service/library/Library.h"
#include "service/routing/Backend.h"
#include "service/routing/ListPage.h"
#include "service/spaces/ShownDocuments.h"
#include "service/storage/NewNumber.h"

namespace {

// Each entry builds on the columns that the earlier ones left, so their order matters. Rows from
// before `place` take their id for it, which keeps their old order.
constexpr const char* MediaTables[] = {
    R"(CREATE TABLE library (
         id INTEGER PRIMARY KEY AUTOINCREMENT, owner INTEGER NOT NULL, title TEXT NOT NULL, description TEXT NOT NULL,
         type TEXT NOT NULL, file TEXT NOT NULL, pages INTEGER NOT NULL, folder TEXT NOT NULL DEFAULT '',
         image TEXT NOT NULL DEFAULT '', meta TEXT NOT NULL DEFAULT '');
       CREATE INDEX libraryOfOwner ON library (owner, id);)",
    R"(ALTER TABLE library ADD COLUMN number TEXT;
       CREATE UNIQUE INDEX libraryByNumber ON library (owner, number) WHERE number IS NOT NULL;)",
    // Numbers are random; `place` says which was added last.
    R"(ALTER TABLE library ADD COLUMN place INTEGER NOT NULL DEFAULT 0;
       UPDATE library SET place = id;
       CREATE INDEX libraryByPlace ON library (owner, place);)",
    // Of all that its owner wrote about it.
    R"(ALTER TABLE library ADD COLUMN bytes INTEGER NOT NULL DEFAULT 0;
       UPDATE library SET bytes = length(title) + length(description) + length(folder) + length(meta);
       CREATE INDEX librarySizes ON library (owner, bytes);)"};

// Item() reads these columns by position, so both must change together. The space at the end lets
// a WHERE follow directly.
const std::string ItemRows = "SELECT id, title, description, type, file, folder, image, pages, meta FROM library ";

Json Item(const Rows& rows) {
  Json item{{"id", rows.Number(0)},
            {"idScene", nullptr},
            {"titre", rows.Text(1)},
            {"description", rows.Text(2)},
            {"type", rows.Text(3)},
            {"fichier", rows.Text(4)},
            {"folder", rows.Text(5)},
            {"image", rows.Text(6)},
            {"pages", Uploads::ListPages(std::string(rows.Text(4)), rows.Number(7))}};
  if (!rows.Text(8).empty()) item["meta"] = rows.Text(8);
  return item;
}

std::string Folder(std::string_view path) {
  std::vector<std::string> parts;
  for (const std::string& part : Text::Split(Text::Replace(path, "\\", "/"), "/")) {
    if (!Text::IsBlank(part)) parts.push_back(Text::Trim(part));
  }
  return Text::Join(parts, "/");
}

// Features keep files of their own among those of people, and find them by asking for exactly those.
bool AsksForInternal(std::string_view type, std::string_view folder) {
  // Must match the condition that ListMedia adds for everybody else. The slash is part of the
  // test: "Quelt/Maps" is internal, a folder called just "quelt" is not.
  return Text::EqualIgnoringCase(type, "DATA") || Text::Lower(folder).starts_with("quelt/");
}

HttpResponse ListMedia(Call& call, Database& database) {
  const ListPage page(call.Query("page", 1), call.Query("limit", 24), 500);
  std::string type = call.Query("type"), query = Text::Trim(call.Query("query")), folder = Folder(call.Query("folder"));
  // An empty type or query switches its condition off. The count and the page below both use this
  // text with the same first five values, so the total fits the list.
  std::string where =
      "WHERE owner = ?1 AND (?2 = '' OR type = ?2 COLLATE NOCASE)"
      " AND (?3 = '' OR instr(folded(title || ' ' || description), folded(?3)))"
      " AND (?4 = 0 OR folder = ?5 COLLATE NOCASE)";
  if (!AsksForInternal(type, folder)) where += " AND type <> 'DATA' COLLATE NOCASE AND folder NOT LIKE 'quelt/%'";
  // A folder that was sent empty differs from none: "folder=" lists only files outside folders,
  // while without it files from all folders come.
  bool inFolder = call.request.query.contains("folder");
  Rows counted = database.Ask("SELECT count(*) FROM library " + where, call.person.id, type, query, inFolder, folder);
  counted.Next();
  int64_t total = counted.Number(0);
  // The id decides between equal places, so that the order stays fixed from one page to the next.
  Rows rows = database.Ask(ItemRows + where + " ORDER BY place DESC, id DESC LIMIT ?6 OFFSET ?7", call.person.id, type,
                           query, inFolder, folder, page.limit, page.Before());
  Json items = Json::array();
  while (rows.Next()) items.push_back(Item(rows));
  return Reply::Whole(
      {{"success", true}, {"data", std::move(items)}, {"pagination", page.About(total)}, {"error", nullptr}});
}

// Expects the row to exist: Save calls it in the same write that has just added or checked it.
HttpResponse Stored(Database& database, int64_t id) {
  Rows rows = database.Ask(ItemRows + "WHERE id = ?", id);
  rows.Next();
  Json item = Item(rows);
  item["success"] = true;
  return Reply::Whole(item);
}

// Adds a file, or changes the one that the path names: then only what was sent.
HttpResponse Save(Call& call) {
  const Form& form = call.form;
  // 0 stands for a new entry, since only the route for changes has a number in its path.
  int64_t id = call.parts.empty() ? 0 : call.Number(0);
  // Runs twice for a change: first to refuse before any file is kept, then inside the write,
  // because the entry may have been deleted in between.
  auto mine = [&](Database& database) {
    if (!database.Ask("SELECT 1 FROM library WHERE id = ? AND owner = ?", id, call.person.id).Next()) {
      throw Refusal{404, "not_found", "This file is not in your library."};
    }
  };
  if (id) call.backend.storage.Read(mine);
  const Form::File *file = form.FileIn("file"), *picture = form.FileIn("image");
  if (file && file->bytes.empty()) throw Refusal{400, "file_required", "The file is empty."};
  if (!id && !file) throw Refusal{400, "file_required", "There is no file."};
  constexpr size_t LongestMeta = 64 << 10;
  for (const auto& [field, value] : form.fields) {
    if (value.size() > (field == "meta" ? LongestMeta : 3 * LongestDescription))
      throw Refusal{400, "too_long", "This text is too long: " + field + "."};
  }
  // Keeping the files and counting pages comes before the write, which then only has to update
  // rows.
  std::string link, image;
  if (file) link = call.Keep(*file);
  if (picture) image = call.Keep(*picture);
  int pages = file ? call.backend.files.Pages(link) : 0;
  // No pages is an error only for what was sent as a PDF; other types may well have none.
  if (file && pages == 0 && Text::EqualIgnoringCase(form.Field("Type"), "PDF"))
    throw Refusal{400, "unreadable", "This PDF is broken or locked: its pages can't be read."};

  const std::string replaced = form.Field("replaces");
  return call.Write([&](Database& database) {
    if (id) {
      mine(database);
      // A program that shares a file with other devices says which version it has read, so that it replaces no newer
      // one.
      if (!replaced.empty() && !database.Ask("SELECT 1 FROM library WHERE id = ? AND file = ?", id, replaced).Next()) {
        throw Refusal{409, "stale_version", "Somebody replaced this file in the meantime."};
      }
    } else {
      // max() without GROUP BY gives one row even for somebody with no files, so the first gets
      // place 1; after a highest place of 7 comes 8. The file's name serves as title unless
      // "Titre" replaces it below.
      id = database.Add(
          "INSERT INTO library (id, place, owner, title, description, type, file, pages)"
          " SELECT ?1, coalesce(max(place), 0) + 1, ?2, ?3, '', '', '', 0 FROM library WHERE owner = ?2",
          NewNumber(database, "library"), call.person.id, Text::Cut(file->name, LongestTitle));
    }
    if (file) {
      database.Run("UPDATE library SET file = ?, pages = ? WHERE id = ?", link, pages, id);
      Uploads::NotePages(database, link, pages);
    }
    if (picture) database.Run("UPDATE library SET image = ? WHERE id = ?", image, id);
    // Column names can't be bound as values, so they come from this fixed list, and only the value
    // is the sender's. A field that wasn't sent leaves its column alone; one sent empty clears it.
    for (auto [field, column] : {std::pair("Titre", "title"),
                                 {"Description", "description"},
                                 {"Type", "type"},
                                 {"folder", "folder"},
                                 {"meta", "meta"}}) {
      auto found = form.fields.find(field);
      if (found == form.fields.end()) continue;
      std::string value = std::string(column) == "folder" ? Folder(found->second) : found->second;
      database.Run("UPDATE library SET " + std::string(column) + " = ? WHERE id = ?", value, id);
    }
    // Has to follow the updates above, as it measures what they stored. length() counts characters
    // in text but bytes in a blob: "é" counts as 2 in UTF-8.
    database.Run("UPDATE library SET bytes = length(CAST(title || description || folder || meta AS BLOB)) WHERE id = ?",
                 id);
    return Stored(database, id);
  });
}

// Documents with pages that were deleted while scenes showed them. They belong to nobody any more: their owner's number
// is negative. They go once no scene shows them.
void ForgetUnshown(Storage& storage) {
  // Collects the numbers in a read first, then deletes each in a write of its own.
  std::vector<int64_t> unshown;
  storage.Read([&](Database& database) {
    for (Rows rows = database.Ask("SELECT id FROM library WHERE owner < 0"); rows.Next();) {
      if (!ShownDocuments::IsInScenes(database, rows.Number(0))) unshown.push_back(rows.Number(0));
    }
  });
  for (const int64_t number : unshown)
    storage.Write([&](Database& database) { database.Run("DELETE FROM library WHERE id = ?", number); });
}

// Who shows it may take long to find.
void FindScenes(Call& call) {
  // Runs ahead of DeleteMedia, which expects exactly a bool in `prepared`.
  call.prepared = call.backend.storage.Read(
      [&](Database& database) { return ShownDocuments::IsInScenes(database, call.Number(0)); });
}

// The file itself stays: scenes may show it. Who asks again, since the first answer was lost, hears the same.
HttpResponse DeleteMedia(Call& call, Database& database) {
  const int64_t number = call.Number(0);
  Rows rows = database.Ask("SELECT owner, pages FROM library WHERE id = ?", number);
  // For person 7, a row of owner 7 is deleted, a missing one or one of owner -7 counts as done
  // already, and any other owner leads to 404.
  const bool isThere = rows.Next() && rows.Number(0) != -call.person.id;
  if (isThere && rows.Number(0) != call.person.id) throw Refusal{404, "not_found", "This file is not in your library."};
  // Turning owner 7 into -7 takes the row out of lists and sums that ask for owner 7, while its
  // id, file and pages remain for the scenes.
  if (isThere && rows.Number(1) > 0 && std::any_cast<bool>(call.prepared))
    database.Run("UPDATE library SET owner = -owner, number = NULL WHERE id = ?", number);
  else if (isThere)
    database.Run("DELETE FROM library WHERE id = ?", number);
  return Reply::Done();
}

HttpResponse Document(Call& call, Database& database) {
  const ShownDocuments::Document document = ShownDocuments::ToRead(call, database, WholeOf(call.body, "Id"));
  return Reply::Whole({{"title", document.title}, {"pages", Uploads::ListPages(document.file, document.pages)}});
}

// The words on a document's pages, for searching.
HttpResponse MediaWords(Call& call) {
  // The read ends here, so the storage isn't held while the words are gathered.
  const ShownDocuments::Document document = call.backend.storage.Read(
      [&](Database& database) { return ShownDocuments::ToRead(call, database, call.Number(0)); });
  Json pages = Json::array();
  bool any = false;
  for (const std::string& text : call.backend.files.Words(document.file, document.pages)) {
    any = any || !text.empty();
    // The size before adding gives the number: the first page finds 0 and becomes 1. Pages without
    // words are listed too, or later numbers would shift.
    pages.push_back({{"n", pages.size() + 1}, {"text", text}});
  }
  return Reply::Data({{"hasText", any}, {"pages", std::move(pages)}});
}

}  // namespace

void AddMedia(Backend& backend) {
  backend.storage.Keep("library", MediaTables);
  backend.routes.Reads("GET /libraries", ListMedia);
  backend.routes.Reads("POST /documents/get", Document);
  // What is registered with Works gets no database and opens its own reads and writes.
  backend.routes.Works("GET /Documents/text/{}", MediaWords, Routes::Documents);
  backend.routes.Works("POST /libraries", Save, Routes::Documents);
  backend.routes.Works("PUT /libraries/{}", Save, Routes::Documents);
  backend.routes.Writes("DELETE /libraries/{}", DeleteMedia, FindScenes);
  // Counts the texts about the files, as `bytes` holds them, not the files themselves.
  backend.storageUse.Count("SELECT sum(bytes) FROM library WHERE owner = ?");
  backend.fileUses.forget.push_back([&backend] { ForgetUnshown(backend.storage); });
}
