#include "service/agents/AgentBatches.h"

#include "base/Random.h"
#include "service/agents/SavedPages.h"
#include "service/agents/SavedThings.h"
#include "service/routing/Backend.h"
#include "service/spaces/Rights.h"

namespace {

constexpr const char* BatchTables[] = {
    R"(CREATE TABLE agentBatches (
         id TEXT PRIMARY KEY, agentKey TEXT NOT NULL REFERENCES agentKeys ON DELETE CASCADE, scene INTEGER NOT NULL,
         label TEXT NOT NULL, last INTEGER NOT NULL, changes INTEGER NOT NULL DEFAULT 0, undone INTEGER);
       CREATE INDEX agentBatchesOfKey ON agentBatches (agentKey, last);
       CREATE INDEX agentBatchesOfScene ON agentBatches (scene, last);
       CREATE TABLE agentChanges (
         id INTEGER PRIMARY KEY AUTOINCREMENT, batch TEXT NOT NULL REFERENCES agentBatches ON DELETE CASCADE,
         kind INTEGER NOT NULL, what TEXT NOT NULL, before TEXT NOT NULL, after TEXT NOT NULL, more TEXT NOT NULL);
       CREATE INDEX agentChangesOfBatch ON agentChanges (batch, id);)"};

using AgentBatches::Change;
using AgentBatches::Kind;

std::string BatchOfNow(Database& database, const AgentKey& key, int64_t scene, const std::string& label, int64_t now) {
  Rows rows = database.Ask(
      "SELECT id, scene, undone IS NULL AND last > ? FROM agentBatches WHERE agentKey = ? ORDER BY last DESC, rowid "
      "DESC"
      " LIMIT 1",
      now - AgentBatches::Pause, key.id);
  if (rows.Next() && rows.Number(1) == scene && rows.Number(2)) return std::string(rows.Text(0));
  std::string id = Secure::HexId();
  database.Run("INSERT INTO agentBatches (id, agentKey, scene, label, last) VALUES (?, ?, ?, ?, ?)", id, key.id, scene,
               label, now);
  return id;
}

std::vector<Change> ChangesOf(Database& database, std::string_view batch) {
  std::vector<Change> changes;
  Rows rows =
      database.Ask("SELECT kind, what, before, after, more FROM agentChanges WHERE batch = ? ORDER BY id DESC", batch);
  while (rows.Next()) {
    changes.push_back({static_cast<Kind>(rows.Number(0)), std::string(rows.Text(1)), std::string(rows.Text(2)),
                       std::string(rows.Text(3)), std::string(rows.Text(4))});
  }
  return changes;
}

// Pages and documents have versions: several changes to one go back in one step, up to where somebody else saved it in
// between.
std::vector<Change> Joined(const std::vector<Change>& changes) {
  std::vector<Change> joined;  // the newest first, as these
  std::set<std::string> cut;
  for (const Change& change : changes) {
    const auto newer = std::ranges::find_if(
        joined, [&](const Change& one) { return one.kind == change.kind && one.what == change.what; });
    if (change.kind == Kind::Thing || newer == joined.end()) {
      joined.push_back(change);
    } else if (newer->before == change.after && !cut.contains(change.what)) {
      newer->before = change.before;
    } else {
      cut.insert(change.what);
    }
  }
  return joined;
}

}  // namespace

void AgentBatches::AddTables(Storage& storage) { storage.Keep("agentBatches", BatchTables); }

void AgentBatches::Note(Database& database, const AgentKey& key, int64_t scene, const std::string& label,
                        const std::vector<Change>& changes) {
  if (changes.empty()) return;
  const int64_t now = AgentKeys::Milliseconds();
  database.Run("DELETE FROM agentBatches WHERE last < ?", now - Kept);
  const std::string batch = BatchOfNow(database, key, scene, label, now);
  for (const Change& change : changes) {
    database.Run("INSERT INTO agentChanges (batch, kind, what, before, after, more) VALUES (?, ?, ?, ?, ?, ?)", batch,
                 static_cast<int>(change.kind), change.what, change.before, change.after, change.more);
  }
  database.Run("UPDATE agentBatches SET last = ?, changes = changes + ? WHERE id = ?", now,
               static_cast<int64_t>(changes.size()), batch);
}

bool AgentBatches::CanUndo(Database& database, std::string_view key) {
  return database
      .Ask("SELECT 1 FROM agentBatches WHERE agentKey = ? AND undone IS NULL AND last > ?", key,
           AgentKeys::Milliseconds() - Kept)
      .Next();
}

int64_t AgentBatches::LastChange(Database& database, int64_t scene) {
  Rows rows = database.Ask("SELECT max(max(last, coalesce(undone, 0))) FROM agentBatches WHERE scene = ?", scene);
  return rows.Next() ? rows.Number(0) : 0;
}

Json AgentBatches::List(Database& database, const AgentKey& key) {
  Json batches = Json::array();
  Rows rows = database.Ask(
      "SELECT agentBatches.id, label, coalesce(scenes.title, ''), changes, last, undone FROM agentBatches"
      " LEFT JOIN scenes ON scenes.id = scene WHERE agentKey = ? ORDER BY undone IS NOT NULL, last DESC",
      key.id);
  while (rows.Next()) {
    batches.push_back({{"id", rows.Text(0)},
                       {"label", rows.Text(1)},
                       {"scene", rows.Text(2)},
                       {"count", rows.Number(3)},
                       {"at", rows.Number(4)},
                       {"undoneAt", rows.Empty(5) ? Json() : Json(rows.Number(5))}});
  }
  return batches;
}

int64_t AgentBatches::SceneOf(Database& database, const AgentKey& key, std::string_view batch) {
  Rows rows =
      database.Ask("SELECT scene FROM agentBatches WHERE id = ? AND agentKey = ? AND undone IS NULL", batch, key.id);
  if (!rows.Next()) throw Refusal{404, "not_found", "There is nothing to take back."};
  return rows.Number(0);
}

std::set<std::string> AgentBatches::PagesOf(Database& database, std::string_view batch) {
  std::set<std::string> pages;
  Rows rows =
      database.Ask("SELECT what FROM agentChanges WHERE batch = ? AND kind = ?", batch, static_cast<int>(Kind::Page));
  while (rows.Next()) pages.emplace(rows.Text(0));
  return pages;
}

AgentBatches::Undone AgentBatches::Undo(Call& call, Database& database, const AgentKey& key, std::string_view batch,
                                        const std::set<std::string>& edited) {
  Undone undone{.scene = SceneOf(database, key, batch)};
  const std::vector<Change> changes = Joined(ChangesOf(database, batch));
  // The rights are those of now.
  const auto has = [&](Kind kind) { return std::ranges::find(changes, kind, &Change::kind) != changes.end(); };
  const bool hasThings = has(Kind::Thing);
  if (hasThings) SceneToEdit(database, call.person, undone.scene);
  if (has(Kind::Page)) SceneToScript(database, call.person, undone.scene);
  std::set<std::string> pages, documents;
  for (const Change& change : changes) {
    bool isBack = false;
    switch (change.kind) {
      case Kind::Thing: isBack = SavedThings::TakeBack(database, undone.scene, change); break;
      case Kind::Page:
        isBack = !edited.contains(change.what) && SavedPages::TakeBack(call, database, undone.scene, change);
        if (isBack) pages.insert(change.what);
        break;
      case Kind::Document:
        isBack = SavedPages::TakeBackDocument(call, database, change);
        if (isBack) documents.insert(change.what);
        break;
    }
    ++(isBack ? undone.changes : undone.kept);
  }
  if (hasThings) undone.ops.push_back({{"op", "merge"}});
  for (const std::string& page : pages) undone.ops.push_back(SavedPages::PageOp(database, undone.scene, page));
  for (const std::string& one : documents) {
    const size_t colon = one.find(':');
    undone.ops.push_back({{"op", "library"}, {"kind", one.substr(0, colon)}, {"id", one.substr(colon + 1)}});
  }
  if (edited.empty()) {
    database.Run("UPDATE agentBatches SET undone = ? WHERE id = ?", AgentKeys::Milliseconds(), batch);
    return undone;
  }
  // These pages can be taken back later.
  Json left = Json::array();
  for (const std::string& page : edited) left.push_back(page);
  database.Run(
      "DELETE FROM agentChanges WHERE batch = ? AND NOT (kind = ? AND what IN (SELECT value FROM json_each(?)))", batch,
      static_cast<int>(Kind::Page), WriteJson(left));
  database.Run("UPDATE agentBatches SET changes = (SELECT count(*) FROM agentChanges WHERE batch = id) WHERE id = ?",
               batch);
  return undone;
}
