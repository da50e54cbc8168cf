/*
 * Keeps track of which scenes and documents show which PDFs, and decides from that who may read or
 * show one. ToNote picks out, before a write, the PDFs that a person may show in a place, and Note
 * stores them within the write in shownDocuments. Triggers keep a second table, namedPdfs, in step
 * with what the scenes name now. Reading goes through both: a place must have been noted by
 * somebody allowed to, and a scene that shows the PDF itself must still name it. Places from
 * before these tables are filled in once at the start.
 */
#include "service/spaces/ShownDocuments.h"

#include <set>

#include "base/data/GZip.h"
#include "service/routing/Backend.h"
#include "service/spaces/Rights.h"
#include "service/spaces/Spaces.h"
#include "service/storage/DocumentNames.h"

namespace {

// In namedPdfs, source is 0 for a row of elements and 1 for one of pages, whose ids may be equal.
// A change deletes what the old row named and inserts anew, so a PDF taken out of a thing leaves
// the table in the same write. The last step replaces the four triggers that insert; the two for
// deleted rows stay. Its CROSS JOIN makes SQLite go through the numbers first and look up each in
// library by id. A number that isn't in library when the row is written stays out until the row is
// written again.
constexpr const char* ShownDocumentTables[] = {
    R"(CREATE TABLE shownDocuments (  -- "scene:7" or "documents:doc_x" names a PDF that its author might read
         document INTEGER NOT NULL, place TEXT NOT NULL, PRIMARY KEY (document, place)) WITHOUT ROWID;
       CREATE TABLE shownBefore (what TEXT);  -- stands until the places from before this table are in it)",
    // Which PDFs a scene names right now, in its things and its pages of blocks: looking for a number in all of them
    // would take long.
    R"(CREATE TABLE namedPdfs (
         source INTEGER NOT NULL, row INTEGER NOT NULL, document INTEGER NOT NULL, scene INTEGER NOT NULL,
         PRIMARY KEY (source, row, document)) WITHOUT ROWID;
       CREATE INDEX namedPdfsByDocument ON namedPdfs (document, scene);
       CREATE TRIGGER namedPdfsNew0 AFTER INSERT ON elements BEGIN
         INSERT OR IGNORE INTO namedPdfs SELECT 0, new.id, value, new.scene FROM json_each(pdfsIn(new.content)); END;
       CREATE TRIGGER namedPdfsChanged0 AFTER UPDATE OF scene, content ON elements BEGIN
         DELETE FROM namedPdfs WHERE source = 0 AND row = old.id;
         INSERT OR IGNORE INTO namedPdfs SELECT 0, new.id, value, new.scene FROM json_each(pdfsIn(new.content)); END;
       CREATE TRIGGER namedPdfsGone0 AFTER DELETE ON elements BEGIN
         DELETE FROM namedPdfs WHERE source = 0 AND row = old.id; END;
       CREATE TRIGGER namedPdfsNew1 AFTER INSERT ON pages BEGIN
         INSERT OR IGNORE INTO namedPdfs SELECT 1, new.id, value, new.scene FROM json_each(pdfsIn(new.document)); END;
       CREATE TRIGGER namedPdfsChanged1 AFTER UPDATE OF scene, document ON pages BEGIN
         DELETE FROM namedPdfs WHERE source = 1 AND row = old.id;
         INSERT OR IGNORE INTO namedPdfs SELECT 1, new.id, value, new.scene FROM json_each(pdfsIn(new.document)); END;
       CREATE TRIGGER namedPdfsGone1 AFTER DELETE ON pages BEGIN
         DELETE FROM namedPdfs WHERE source = 1 AND row = old.id; END;
       INSERT OR IGNORE INTO namedPdfs SELECT 0, elements.id, value, scene FROM elements, json_each(pdfsIn(content));
       INSERT OR IGNORE INTO namedPdfs SELECT 1, pages.id, value, scene FROM pages, json_each(pdfsIn(document));)",
    // Anybody can write a million numbers into a thing: only those count that a library has.
    R"(DROP TRIGGER namedPdfsNew0; DROP TRIGGER namedPdfsChanged0; DROP TRIGGER namedPdfsNew1;
       DROP TRIGGER namedPdfsChanged1;
       DELETE FROM namedPdfs WHERE document NOT IN (SELECT id FROM library);
       CREATE INDEX namedPdfsOfScene ON namedPdfs (scene);
       CREATE TRIGGER namedPdfsNew0 AFTER INSERT ON elements BEGIN
         INSERT OR IGNORE INTO namedPdfs SELECT 0, new.id, library.id, new.scene FROM json_each(pdfsIn(new.content))
           CROSS JOIN library ON library.id = value; END;
       CREATE TRIGGER namedPdfsChanged0 AFTER UPDATE OF scene, content ON elements BEGIN
         DELETE FROM namedPdfs WHERE source = 0 AND row = old.id;
         INSERT OR IGNORE INTO namedPdfs SELECT 0, new.id, library.id, new.scene FROM json_each(pdfsIn(new.content))
           CROSS JOIN library ON library.id = value; END;
       CREATE TRIGGER namedPdfsNew1 AFTER INSERT ON pages BEGIN
         INSERT OR IGNORE INTO namedPdfs SELECT 1, new.id, library.id, new.scene FROM json_each(pdfsIn(new.document))
           CROSS JOIN library ON library.id = value; END;
       CREATE TRIGGER namedPdfsChanged1 AFTER UPDATE OF scene, document ON pages BEGIN
         DELETE FROM namedPdfs WHERE source = 1 AND row = old.id;
         INSERT OR IGNORE INTO namedPdfs SELECT 1, new.id, library.id, new.scene FROM json_each(pdfsIn(new.document))
           CROSS JOIN library ON library.id = value; END;)"};

// Whatever shows a document: scenes, other documents, and what uses these.
const std::string Places =
    "WITH RECURSIVE places (place, direct) AS (SELECT place, 1 FROM shownDocuments WHERE document = ?1"
    " UNION SELECT user, 0 FROM places JOIN uses ON reference = place) ";

// Turns the Refusal of SceneToEnter into an answer, so that a loop over scenes can go on to the
// next. Other exceptions pass through.
bool MayEnter(Database& database, const Person& person, int64_t scene) {
  try {
    SceneToEnter(database, person, scene);
    return true;
  } catch (const Refusal&) {
    return false;
  }
}

// Scenes name it themselves, or use a document that does. What was taken out of a scene is no longer shown there.
const std::string ShowingScenes = Places +
                                  "SELECT CAST(substr(place, 7) AS INTEGER) scene FROM places"
                                  " WHERE place LIKE 'scene:%' AND (NOT direct"
                                  " OR EXISTS (SELECT 1 FROM namedPdfs WHERE namedPdfs.document = ?1"
                                  " AND namedPdfs.scene = CAST(substr(place, 7) AS INTEGER)))";

// A document that was just placed or handed out isn't saved yet. But its owner has named it, or a thing that shows it,
// in the room.
bool WasShown(Call& call, Database& database, int64_t owner, int64_t document) {
  // The names under which the PDF may have been announced: its own number, and the documents
  // through which it is shown. Places that are scenes are left out, as MayRead looks at those
  // itself.
  std::set<std::string> names{std::to_string(document)};
  Rows places = database.Ask(Places + "SELECT place FROM places WHERE place NOT LIKE 'scene:%'", document);
  while (places.Next()) names.merge(DocumentsIn(places.Text(0)));
  return call.backend.shown(call.person.id, owner, names);
}

// The quick answers come first; the scenes are gone through one by one only if none of them holds,
// and the first that the person may enter is enough.
bool MayRead(Call& call, Database& database, int64_t owner, int64_t document) {
  if (call.person.id == owner || call.person.admin || WasShown(call, database, owner, document)) return true;
  // "scene:7" gives 7, as the number starts at the seventh character. A scene reached through
  // another document has direct = 0 and needs no entry in namedPdfs, since it names that document
  // and not the PDF. UNION drops rows that are there already, so documents that use each other in
  // a ring don't keep the recursion running.
  Rows scenes = database.Ask(ShowingScenes, document);
  while (scenes.Next()) {
    if (MayEnter(database, call.person, scenes.Number(0))) return true;
  }
  return false;
}

}  // namespace

std::set<int64_t> ShownDocuments::ToNote(Call& call, std::string_view where, const std::set<int64_t>& shown) {
  if (shown.empty()) return {};
  return call.backend.storage.Read([&](Database& database) {
    std::set<int64_t> allowed;
    for (const int64_t number : shown) {
      // Gives a row only for a PDF that a library has, with pages, and that isn't noted for this
      // place yet. So saving a scene again with the same PDFs skips the slow look at rights for
      // them.
      Rows unknown = database.Ask(
          "SELECT owner FROM library WHERE id = ?1 AND pages > 0"
          " AND NOT EXISTS (SELECT 1 FROM shownDocuments WHERE document = ?1 AND place = ?2)",
          number, where);
      if (unknown.Next() && MayRead(call, database, unknown.Number(0), number)) allowed.insert(number);
    }
    return allowed;
  });
}

// Checks no rights: `allowed` must come from ToNote for the same place. Another write may have
// noted the same pair since then, which OR IGNORE lets pass.
void ShownDocuments::Note(Database& database, std::string_view where, const std::set<int64_t>& allowed) {
  for (const int64_t number : allowed)
    database.Run("INSERT OR IGNORE INTO shownDocuments VALUES (?, ?)", number, where);
}

ShownDocuments::Document ShownDocuments::ToRead(Call& call, Database& database, int64_t number) {
  // The number is first taken as one of library. If there is none, or the person may not read it,
  // the same number is tried as the id of an element.
  Rows library = database.Ask("SELECT title, file, pages, owner FROM library WHERE id = ? AND pages > 0", number);
  if (library.Next() && MayRead(call, database, library.Number(3), number))
    return {std::string(library.Text(0)), std::string(library.Text(1)), library.Number(2)};
  // A scene's own file has no owner to ask: who may enter the scene may read it. Where the content
  // has no pages, json_array_length gives NULL or 0 and the row drops out.
  Rows own = database.Ask(
      "SELECT content ->> 'Titre', content ->> 'Fichier', json_array_length(content, '$.pages'), scene FROM elements"
      " WHERE id = ? AND json_array_length(content, '$.pages') > 0",
      number);
  if (own.Next() && MayEnter(database, call.person, own.Number(3)))
    return {std::string(own.Text(0)), std::string(own.Text(1)), own.Number(2)};
  // The same answer for a number that doesn't exist and for one that the person may not read, so
  // it doesn't tell which.
  throw Refusal{404, "not_found", "This document is gone."};
}

bool ShownDocuments::IsInScenes(Database& database, int64_t number) {
  // Asks about no person: one row is enough, whoever may enter that scene.
  return database.Ask(ShowingScenes, number).Next();
}

namespace {

// Scenes that were saved before this table existed: there, the owner of a scene or a document showed his own.
void NoteEarlier(Database& database) {
  // The table shownBefore serves as the mark that this work is still to do. It is dropped at the
  // end, so later starts return here.
  if (!database.Ask("SELECT 1 FROM sqlite_master WHERE name = 'shownBefore'").Next()) return;
  // Each query handed to this gives the place, the owner and the content, in this order.
  auto note = [&](Rows rows) {
    while (rows.Next()) {
      // 0x1f is the first byte of gzip data, so content is unpacked only where it starts with it.
      // What can't be unpacked counts as empty and names no PDFs, and the rest go on.
      const std::optional<std::string> unpacked =
          rows.Text(2).starts_with('\x1f') ? GZip::Unpack(rows.Text(2)) : std::string(rows.Text(2));
      for (int64_t number : PdfsIn(unpacked.value_or(""))) {
        // Nobody's rights were checked for these old places, so a PDF is noted only where its
        // owner in library also owns the scene or document. Somebody else's PDF found there gets
        // no row.
        database.Run(
            "INSERT OR IGNORE INTO shownDocuments SELECT id, ? FROM library WHERE id = ? AND owner = ? AND pages > 0",
            rows.Text(0), number, rows.Number(1));
      }
    }
  };
  // The instr conditions leave out rows without such text early, so that their content needn't be
  // read through for PDFs.
  note(
      database.Ask("SELECT 'scene:' || scene, owner, content FROM elements JOIN scenes ON scenes.id = scene"
                   " JOIN spaces ON spaces.id = space WHERE instr(content, 'doc') OR instr(content, 'pdf:')"));
  note(
      database.Ask("SELECT 'scene:' || scene, owner, document FROM pages JOIN scenes ON scenes.id = scene"
                   " JOIN spaces ON spaces.id = space WHERE instr(document, 'pdf:')"));
  // Only the current version of each document counts; what an older one showed isn't noted.
  note(
      database.Ask("SELECT kind || ':' || name, owner, content FROM documents JOIN documentVersions ON document = id"
                   " AND documentVersions.version = documents.version"));
  // Goes in the same write as the rows above, so the mark doesn't vanish without them.
  database.RunAll("DROP TABLE shownBefore");
}

}  // namespace

void AddShownDocuments(Backend& backend) {
  // The tables come first, as NoteEarlier fills them. The triggers and the filling also need
  // elements, pages, library and documents to be there by then.
  backend.storage.Keep("shownDocuments", ShownDocumentTables);
  backend.storage.Write(NoteEarlier);
}
