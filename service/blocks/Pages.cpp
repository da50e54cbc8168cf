/*
 * Stores the pages of block programs of a scene, each as the JSON text that was sent, with a
 * version that keeps one person's save from overwriting another's. Write does beforehand what
 * needs no version: it makes the text and gathers the documents shown in it. SavePage then checks
 * right and version inside the write, puts the new version into the text and stores it. The
 * answers are built by Page from rows that PageRows has asked for.
 */
#include "service/blocks/Pages.h"

#include <set>

#include "service/routing/Backend.h"
#include "service/spaces/Rights.h"
#include "service/spaces/SceneSize.h"
#include "service/spaces/ShownDocuments.h"
#include "service/storage/DocumentNames.h"

namespace {

// SavePage's ON CONFLICT rests on the UNIQUE pair of scene and page. An update keeps the id, so
// ORDER BY id lists pages in the order in which they were first saved.
constexpr const char* PageTables[] = {
    R"(CREATE TABLE pages (
         id INTEGER PRIMARY KEY AUTOINCREMENT, scene INTEGER NOT NULL REFERENCES scenes ON DELETE CASCADE,
         page TEXT NOT NULL, name TEXT NOT NULL, person INTEGER NOT NULL, version INTEGER NOT NULL,
         made TEXT NOT NULL, changed TEXT NOT NULL, document TEXT NOT NULL, UNIQUE (scene, page));)"};

// Page reads the columns by number, so their order here and the numbers there change together.
const std::string PageRows = "SELECT id, scene, page, name, person, version, made, changed, document FROM pages ";

// Members already in `answer` stay beside those of the row, as "success" does when saving. The
// document is passed on as text without being read as JSON.
std::string Page(const Rows& rows, Json answer = Json::object()) {
  answer.update({{"id", rows.Number(0)},
                 {"scene_id", rows.Number(1)},
                 {"page_id", rows.Text(2)},
                 {"page_name", rows.Text(3)},
                 {"user_id", rows.Text(4)},
                 {"version", rows.Number(5)},
                 {"created_at", rows.Text(6)},
                 {"updated_at", rows.Text(7)}});
  return With(answer, "scenario_json", rows.Text(8));
}

// The document without its version, which is known only in the write.
struct Written {
  std::string document, place = {};
  std::set<int64_t> shows = {};
  bool isFull = false;  // its writer has too much here
};

void Write(Call& call) {
  if (!call.body.is_object()) throw Refusal{400, "unreadable", "This is no page."};
  Json document = call.body;
  // SavePage writes the new version at the head of the text. If the sent one stayed, the text
  // would have two.
  document.erase("version");
  Written written{WriteJson(document)};
  written.isFull = call.IsFull();
  // Names the scene for the note of shown documents. SavePage passes the same place and the set
  // found here to Note.
  written.place = "scene:" + std::to_string(WholeOf(call.body, "sceneId"));
  written.shows = ShownDocuments::ToNote(call, written.place, PdfsIn(written.document));
  call.prepared = std::move(written);
}

HttpResponse SavePage(Call& call, Database& database) {
  const auto& written = std::any_cast<const Written&>(call.prepared);
  std::string page = TextOf(call.body, "pageId");
  int64_t scene = SceneToScript(database, call.person, WholeOf(call.body, "sceneId")).scene;
  if (page.empty()) throw Refusal{400, "page_required", "The page has no id."};
  // 0 means that there is no such page yet. It can't be mistaken for a stored version, as those
  // begin at 2.
  int64_t version = 0;
  if (Rows rows = database.Ask("SELECT version FROM pages WHERE scene = ? AND page = ?", scene, page); rows.Next()) {
    version = rows.Number(0);
  }
  // With 5 stored, only a request that says 5 passes, and it becomes 6. One that says 4 gets code
  // 409 and learns that 5 is current. A page that doesn't exist yet is stored whatever version is
  // sent.
  if (version && WholeOf(call.body, "version") != version) {
    throw Refusal{409,
                  "stale_version",
                  "Stale version: somebody saved this page in the meantime.",
                  {{"code", 409}, {"currentVersion", version}}};
  }
  // A program that doesn't know the page yet sends version 1. So the first version is 2, and 1 never overwrites
  // anything.
  const int64_t next = version ? version + 1 : 2;
  // Has to exist before the row changes, as Check below follows the change. Whether the writer is
  // full was found out in Write.
  const SceneSize size(database, scene, call.person, written.isFull);
  // Puts the version behind the opening brace: {"a":1} with version 3 becomes {"version":3,"a":1}.
  // An empty page gets no comma, as nothing follows.
  const std::string document =
      "{\"version\":" + std::to_string(next) + (written.document == "{}" ? "" : ",") + written.document.substr(1);
  // When the page exists, its id and the time of its making stay, and the person becomes the one
  // who saved last.
  database.Run(
      "INSERT INTO pages (scene, page, name, person, version, made, changed, document)"
      " VALUES (?1, ?2, ?3, ?4, ?5, strftime('%Y-%m-%dT%H:%M:%fZ'), strftime('%Y-%m-%dT%H:%M:%fZ'), ?6)"
      " ON CONFLICT (scene, page) DO UPDATE SET name = ?3, person = ?4, version = ?5,"
      " changed = excluded.changed, document = ?6",
      scene, page, TextOf(call.body, "pageName"), call.person.id, next, document);
  size.Check(database);
  // Read back because the id and the times are set by the database.
  Rows rows = database.Ask(PageRows + "WHERE scene = ? AND page = ?", scene, page);
  rows.Next();
  ShownDocuments::Note(database, written.place, written.shows);
  return Reply::Text(Page(rows, {{"success", true}, {version ? "updated" : "created", true}}));
}

// One page when the address names it, else all of a scene.
HttpResponse ReadPages(Call& call, Database& database) {
  // Who may enter the scene may read its pages. Saving and deleting ask for SceneToScript instead.
  int64_t scene = SceneToEnter(database, call.person, call.Number(0)).scene;
  if (std::string page = call.Query("pageId"); !page.empty()) {
    Rows rows = database.Ask(PageRows + "WHERE scene = ? AND page = ?", scene, page);
    if (!rows.Next()) throw Refusal{404, "not_found", "There is no such page."};
    return Reply::DataText(Page(rows));
  }
  JsonList pages;
  Rows rows = database.Ask(PageRows + "WHERE scene = ? ORDER BY id", scene);
  while (rows.Next()) pages.Add(Page(rows));
  return Reply::DataText(pages.Whole());
}

HttpResponse DeletePage(Call& call, Database& database) {
  int64_t scene = SceneToScript(database, call.person, call.Number(0)).scene;
  const SceneSize size(database, scene, call.person);
  // No deleted row means that the scene has no page of this id, which is refused instead of
  // reported as done.
  if (!database.Run("DELETE FROM pages WHERE scene = ? AND page = ?", scene, call.Query("pageId"))) {
    throw Refusal{404, "not_found", "There is no such page."};
  }
  size.Note(database);
  return Reply::Whole({{"success", true}, {"deleted", true}});
}

// Blocks that the backend adds to those of the program: none yet.
HttpResponse MoreBlocks(Call&, Database&) {
  return Reply::Whole({{"schemaVersion", 1},
                       {"blocks", Json::array()},
                       {"categories", Json::array()},
                       {"subcategories", Json::array()},
                       {"dropdowns", Json::object()}});
}

}  // namespace

void AddPages(Backend& backend) {
  backend.storage.Keep("pages", PageTables);
  // Saving finds the scene in the body as "sceneId", while reading and deleting take it from the
  // address through Number(0).
  backend.routes.Writes("POST /SceneScenarios", SavePage, Write);
  backend.routes.Reads("GET /SceneScenarios/{}", ReadPages, Routes::Large);
  backend.routes.Writes("DELETE /SceneScenarios/{}", DeletePage);
  backend.routes.Reads("GET /ScenarioBlocks", MoreBlocks);
}
