#include "service/spaces/ShownDocuments.h"

#include <set>

#include "base/GZip.h"
#include "service/routing/Backend.h"
#include "service/spaces/Rights.h"
#include "service/spaces/Spaces.h"
#include "service/storage/DocumentNames.h"

namespace {

constexpr const char* ShownDocumentTables[] = {
    R"(CREATE TABLE shownDocuments (  -- "scene:7" or "documents:doc_x" names a PDF that its author might read
         document INTEGER NOT NULL, place TEXT NOT NULL, PRIMARY KEY (document, place)) WITHOUT ROWID;
       CREATE TABLE shownBefore (what TEXT);  -- stands until the places from before this table are in it)"};

// Whatever shows a document: scenes, other documents, and what uses these.
const std::string Places =
    "WITH RECURSIVE places (place, direct) AS (SELECT place, 1 FROM shownDocuments WHERE document = ?1"
    " UNION SELECT user, 0 FROM places JOIN uses ON reference = place) ";

bool MayEnter(Database& database, const Person& person, int64_t scene) {
  try {
    SceneToEnter(database, person, scene);
    return true;
  } catch (const Refusal&) {
    return false;
  }
}

// What was just placed or handed out isn't saved yet. But its owner has named it in the room, or what shows it.
bool WasShown(Call& call, Database& database, int64_t owner, int64_t document) {
  std::set<std::string> names{std::to_string(document)};
  Rows places = database.Ask(Places + "SELECT place FROM places WHERE place NOT LIKE 'scene:%'", document);
  while (places.Next()) names.merge(DocumentsIn(places.Text(0)));
  return call.backend.shown(call.person.id, owner, names);
}

bool MayRead(Call& call, Database& database, int64_t owner, int64_t document) {
  if (call.person.id == owner || call.person.admin || WasShown(call, database, owner, document)) return true;
  // Scenes name it themselves, or use a document that does. What was taken out of a scene is no longer shown there.
  Rows scenes = database.Ask(
      Places +
          "SELECT CAST(substr(place, 7) AS INTEGER) scene FROM places WHERE place LIKE 'scene:%' AND (NOT direct"
          " OR EXISTS (SELECT 1 FROM elements WHERE elements.scene = CAST(substr(place, 7) AS INTEGER)"
          " AND instr(content, ?1))"
          " OR EXISTS (SELECT 1 FROM pages WHERE pages.scene = CAST(substr(place, 7) AS INTEGER)"
          " AND instr(pages.document, ?1)))",
      document);
  while (scenes.Next()) {
    if (MayEnter(database, call.person, scenes.Number(0))) return true;
  }
  return false;
}

}  // namespace

void ShownDocuments::Note(Call& call, Database& database, std::string_view where, const std::set<int64_t>& shown) {
  for (int64_t number : shown) {
    Rows known = database.Ask(
        "SELECT owner FROM library WHERE id = ?1 AND pages > 0"
        " AND NOT EXISTS (SELECT 1 FROM shownDocuments WHERE document = ?1 AND place = ?2)",
        number, where);
    if (known.Next() && MayRead(call, database, known.Number(0), number))
      database.Run("INSERT INTO shownDocuments VALUES (?, ?)", number, where);
  }
}

ShownDocuments::Document ShownDocuments::ToRead(Call& call, Database& database, int64_t number) {
  Rows library = database.Ask("SELECT title, file, pages, owner FROM library WHERE id = ? AND pages > 0", number);
  if (library.Next() && MayRead(call, database, library.Number(3), number))
    return {std::string(library.Text(0)), std::string(library.Text(1)), library.Number(2)};
  Rows own = database.Ask(
      "SELECT content ->> 'Titre', content ->> 'Fichier', json_array_length(content, '$.pages'), scene FROM elements"
      " WHERE id = ? AND json_array_length(content, '$.pages') > 0",
      number);
  if (own.Next() && MayEnter(database, call.person, own.Number(3)))
    return {std::string(own.Text(0)), std::string(own.Text(1)), own.Number(2)};
  throw Refusal{404, "not_found", "This document is gone."};
}

namespace {

// Scenes that were saved before this table existed: there, the owner of a scene or a document showed his own.
void NoteEarlier(Database& database) {
  if (!database.Ask("SELECT 1 FROM sqlite_master WHERE name = 'shownBefore'").Next()) return;
  auto note = [&](Rows rows) {
    while (rows.Next()) {
      const std::optional<std::string> unpacked =
          rows.Text(2).starts_with('\x1f') ? GZip::Unpack(rows.Text(2)) : std::string(rows.Text(2));
      for (int64_t number : PdfsIn(unpacked.value_or(""))) {
        database.Run(
            "INSERT OR IGNORE INTO shownDocuments SELECT id, ? FROM library WHERE id = ? AND owner = ? AND pages > 0",
            rows.Text(0), number, rows.Number(1));
      }
    }
  };
  note(
      database.Ask("SELECT 'scene:' || scene, owner, content FROM elements JOIN scenes ON scenes.id = scene"
                   " JOIN spaces ON spaces.id = space WHERE instr(content, 'doc') OR instr(content, 'pdf:')"));
  note(
      database.Ask("SELECT 'scene:' || scene, owner, document FROM pages JOIN scenes ON scenes.id = scene"
                   " JOIN spaces ON spaces.id = space WHERE instr(document, 'pdf:')"));
  note(
      database.Ask("SELECT kind || ':' || name, owner, content FROM documents JOIN documentVersions ON document = id"
                   " AND documentVersions.version = documents.version"));
  database.RunAll("DROP TABLE shownBefore");
}

}  // namespace

void AddShownDocuments(Backend& backend) {
  backend.storage.Keep("shownDocuments", ShownDocumentTables);
  backend.storage.Write(NoteEarlier);
}
