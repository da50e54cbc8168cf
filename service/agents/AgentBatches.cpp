/*
 * Keeps a log of what agents changed and takes it back on request. Note adds the changes of a call
 * to a batch, and drops batches that are too old or too large together. Undo turns the records of
 * a batch into steps, the newest first, has SavedThings or SavedPages prepare the work for each,
 * and runs that work in separate short writes. Because other people can write in between, the
 * rights and the batch are checked again inside each of these writes.
 */
#include "service/agents/AgentBatches.h"

#include "base/Random.h"
#include "service/agents/SavedPages.h"
#include "service/agents/SavedThings.h"
#include "service/routing/Backend.h"
#include "service/spaces/Rights.h"
#include "service/storage/FileNames.h"
#include "service/storage/LaidOver.h"

namespace {

// Note deletes from agentBatches alone and leaves the changes to the cascade, which SQLite only
// follows while foreign keys are switched on.
constexpr const char* BatchTables[] = {
    R"(CREATE TABLE agentBatches (
         id TEXT PRIMARY KEY, agentKey TEXT NOT NULL REFERENCES agentKeys ON DELETE CASCADE, scene INTEGER NOT NULL,
         label TEXT NOT NULL, last INTEGER NOT NULL, changes INTEGER NOT NULL DEFAULT 0, undone INTEGER);
       CREATE INDEX agentBatchesOfKey ON agentBatches (agentKey, last);
       CREATE INDEX agentBatchesOfScene ON agentBatches (scene, last);
       CREATE TABLE agentChanges (
         id INTEGER PRIMARY KEY AUTOINCREMENT, batch TEXT NOT NULL REFERENCES agentBatches ON DELETE CASCADE,
         kind INTEGER NOT NULL, what TEXT NOT NULL, before TEXT NOT NULL, after TEXT NOT NULL, more TEXT NOT NULL);
       CREATE INDEX agentChangesOfBatch ON agentChanges (batch, id);)",
    "ALTER TABLE agentBatches ADD COLUMN bytes INTEGER NOT NULL DEFAULT 0"};

using AgentBatches::Change;
using AgentBatches::Kind;

std::string BatchOfNow(Database& database, const AgentKey& key, int64_t scene, const std::string& label, int64_t now) {
  // Only the newest batch of the key counts, whatever its scene: work in scene 1, then 2, then 1
  // again makes three batches, even within the pause. The size is compared before the new changes
  // are added, so a batch can pass MostOfBatch by what one call brings.
  Rows rows = database.Ask(
      "SELECT id, scene, undone IS NULL AND last > ? AND bytes < ? FROM agentBatches WHERE agentKey = ?"
      " ORDER BY last DESC, rowid DESC LIMIT 1",
      now - AgentBatches::Pause, AgentBatches::MostOfBatch, key.id);
  if (rows.Next() && rows.Number(1) == scene && rows.Number(2)) return std::string(rows.Text(0));
  std::string id = Secure::HexId();
  database.Run("INSERT INTO agentBatches (id, agentKey, scene, label, last) VALUES (?, ?, ?, ?, ?)", id, key.id, scene,
               label, now);
  return id;
}

int64_t VersionIn(std::string_view record) { return WholeOf(ReadJson(record).OrDefault(), "version"); }

// One thing that is taken back. Pages and documents have versions: several changes to one are joined, up to where
// somebody else saved it in between.
struct Step {
  Kind kind;
  std::string what;
  int64_t first, last;  // of its changes, which may be the same
  int64_t version;      // before the first one
};

// Reads the changes from the newest to the oldest. Each change of a thing is a step of its own.
// Changes of a page or document join while their versions meet: if one went from 3 to 4 and the
// next from 4 to 5, a single step goes back to 3. Had somebody saved version 5 in between, the
// later change would begin at 5, not 4, and the older one is left out.
std::vector<Step> StepsOf(Database& database, std::string_view batch) {
  std::vector<Step> steps;  // the newest first
  // Positions, not pointers, since steps moves its elements when it grows.
  std::map<std::pair<Kind, std::string>, size_t> places;
  std::set<std::string> cut;
  // Only older records are whole texts.
  Rows rows = database.Ask(
      "SELECT id, kind, what, after, iif(more = '' AND kind <> 0, before, more) FROM agentChanges WHERE batch = ?"
      " ORDER BY id DESC",
      batch);
  while (rows.Next()) {
    const Kind kind = static_cast<Kind>(rows.Number(1));
    Step step{kind, std::string(rows.Text(2)), rows.Number(0), rows.Number(0), 0};
    if (kind == Kind::Thing) {
      steps.push_back(std::move(step));
      continue;
    }
    // The version before this change; column 3, below, has the one after it.
    step.version = VersionIn(rows.Text(4));
    const auto [place, isNew] = places.try_emplace({kind, step.what}, steps.size());
    if (isNew) {
      steps.push_back(std::move(step));
    } else if (Step& newer = steps[place->second];
               newer.version == VersionIn(rows.Text(3)) && !cut.contains(step.what)) {
      newer.first = step.first;
      newer.version = step.version;
    } else {
      // From here on, older changes of it are skipped even if versions happen to meet again,
      // because what lies behind the gap is no longer this agent's work alone.
      cut.insert(step.what);
    }
  }
  return steps;
}

// From before its first change to after its last one.
Change ChangeOf(Database& database, const Step& step) {
  // For a step from change 5 to change 6, before and more come from 5 and after comes from 6. When
  // both are the same change, the row is joined with itself. No row comes when the batch was
  // deleted after its steps were read.
  Rows rows = database.Ask(
      "SELECT first.before, last.after, first.more FROM agentChanges AS first JOIN agentChanges AS last"
      " ON last.id = ? WHERE first.id = ?",
      step.last, step.first);
  if (!rows.Next()) throw Refusal{404, "not_found", "There is nothing to take back."};
  return {step.kind, step.what, std::string(rows.Text(0)), std::string(rows.Text(1)), std::string(rows.Text(2))};
}

}  // namespace

std::string AgentBatches::OfVersion(int64_t version) { return WriteJson({{"version", version}}); }

void AgentBatches::AddTables(Storage& storage) { storage.Keep("agentBatches", BatchTables); }

void AgentBatches::Note(Database& database, const AgentKey& key, int64_t scene, const std::string& label,
                        const std::vector<Change>& changes) {
  if (changes.empty()) return;
  const int64_t now = AgentKeys::Milliseconds();
  // Old batches of all keys go here, not just those of this key.
  database.Run("DELETE FROM agentBatches WHERE last < ?", now - Kept);
  const std::string batch = BatchOfNow(database, key, scene, label, now);
  int64_t bytes = 0;
  for (const Change& change : changes) {
    const KnownFileNames files(change.before, change.files);
    bytes += std::ssize(change.before) + std::ssize(change.after) + std::ssize(change.more);
    database.Run("INSERT INTO agentChanges (batch, kind, what, before, after, more) VALUES (?, ?, ?, ?, ?, ?)", batch,
                 static_cast<int>(change.kind), change.what, Blob{change.before}, change.after, change.more);
  }
  database.Run("UPDATE agentBatches SET last = ?, changes = changes + ?, bytes = bytes + ? WHERE id = ?", now,
               static_cast<int64_t>(changes.size()), bytes, batch);
  // Adds up the sizes of the key's batches from the newest on, each sum including the batch
  // itself, and deletes those whose sum is over MostOfKey, 128 MiB. With nine batches of 15 MiB,
  // the eighth reaches 120 and stays, the ninth reaches 135 and goes. The batch just written stays
  // whatever its size.
  database.Run(
      "DELETE FROM agentBatches WHERE id IN (SELECT id FROM (SELECT id, sum(bytes) OVER (ORDER BY last DESC, rowid "
      "DESC)"
      " AS newer FROM agentBatches WHERE agentKey = ?1) WHERE newer > ?2 AND id <> ?3)",
      key.id, MostOfKey, batch);
}

// Compares the age itself, because old batches are only deleted when Note runs.
bool AgentBatches::CanUndo(Database& database, std::string_view key) {
  return database
      .Ask("SELECT 1 FROM agentBatches WHERE agentKey = ? AND undone IS NULL AND last > ?", key,
           AgentKeys::Milliseconds() - Kept)
      .Next();
}

int64_t AgentBatches::LastChange(Database& database, int64_t scene) {
  // An undo counts as a change too. Without batches, max still yields one row, which holds NULL.
  Rows rows = database.Ask("SELECT max(max(last, coalesce(undone, 0))) FROM agentBatches WHERE scene = ?", scene);
  return rows.Next() ? rows.Number(0) : 0;
}

Json AgentBatches::List(Database& database, const AgentKey& key) {
  Json batches = Json::array();
  // The left join keeps batches whose scene is gone; their title is then empty.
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
  // A batch that is unknown, already undone or made with another key gets the same refusal.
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

AgentBatches::Undone AgentBatches::Undo(Call& call, const std::string& key, const std::string& batch,
                                        const std::set<std::string>& edited) {
  Storage& storage = call.backend.storage;
  Undone undone;
  bool hasThings = false;
  // The rights are those of now.
  const auto check = [&](Database& database) {
    // Runs in the first read and in each write that takes something back. If another call has
    // marked the batch undone meanwhile, SceneOf throws and the rest stays as it is. In the first
    // run hasThings is still false, so that read asks for the right to edit itself, once it knows
    // the steps.
    call.person = call.backend.routes.asker(database, call.request);
    undone.scene = SceneOf(database, AgentKeys::Own(database, call.person, key), batch);
    if (hasThings) SceneToEdit(database, call.person, undone.scene);
  };
  const std::vector<Step> steps = storage.Read([&](Database& database) {
    check(database);
    std::vector<Step> all = StepsOf(database, batch);
    const auto has = [&](Kind kind) { return std::ranges::find(all, kind, &Step::kind) != all.end(); };
    hasThings = has(Kind::Thing);
    if (hasThings) SceneToEdit(database, call.person, undone.scene);
    if (has(Kind::Page)) SceneToScript(database, call.person, undone.scene);
    return all;
  });
  std::set<std::string> pages, documents;
  constexpr size_t Together = 50;  // things in one write, each once
  for (size_t at = 0; at < steps.size();) {
    const Step& step = steps[at];
    if (step.kind == Kind::Thing) {
      std::set<std::string> things;
      size_t end = at;
      // A group ends before a thing that it already has. All work of a group is prepared before
      // any of it is written, so an older change of the same thing must wait until the newer one
      // is back. Things 7, 8, 7 make the groups 7, 8 and 7. The first insert succeeds, so each
      // group has at least one thing and the loop moves on.
      while (end < steps.size() && steps[end].kind == Kind::Thing && things.size() < Together &&
             things.insert(steps[end].what).second)
        ++end;
      std::vector<std::function<bool(Database&)>> back;
      int done = 0;
      WritePrepared(
          [&] {
            // This and the reset of done below let both parts run again without doing or counting
            // anything twice.
            back.clear();
            storage.Read([&](Database& database) {
              for (size_t i = at; i < end; ++i) {
                auto work = SavedThings::ToTakeBack(database, undone.scene, ChangeOf(database, steps[i]));
                if (work) back.push_back(std::move(work));
              }
            });
          },
          [&] {
            storage.Write(
                [&](Database& database) {
                  check(database);
                  done = 0;
                  for (const auto& work : back) done += work(database);
                },
                call.Asker());
          });
      undone.changes += done;
      // Kept are the things for which there was no work and those whose work returned false: of 10
      // things with 8 works, 7 of them successful, 7 are changes and 3 are kept.
      undone.kept += static_cast<int>(end - at) - done;
      at = end;
      continue;
    }
    ++at;
    const Change change = storage.Read([&](Database& database) { return ChangeOf(database, step); });
    bool isBack = false;
    // A page that somebody edits right now isn't touched and counts as kept. Documents don't look
    // at edited.
    if (step.kind == Kind::Document || !edited.contains(step.what)) {
      const SavedPages::Undo undo = step.kind == Kind::Page ? SavedPages::ToTakeBack(call, undone.scene, change)
                                                            : SavedPages::ToTakeBackDocument(call, change);
      isBack = undo && storage.Write(
                           [&](Database& database) {
                             check(database);
                             return undo(database);
                           },
                           call.Asker());
    }
    if (isBack) (step.kind == Kind::Page ? pages : documents).insert(step.what);
    ++(isBack ? undone.changes : undone.kept);
  }
  // One merge stands for all things, while each page and document gets an op of its own.
  if (hasThings) undone.ops.push_back({{"op", "merge"}});
  // Read after the writes, so that the ops are made from the pages as they are now.
  storage.Read([&](Database& database) {
    for (const std::string& page : pages) undone.ops.push_back(SavedPages::PageOp(database, undone.scene, page));
  });
  for (const std::string& one : documents) {
    // "quizzes:q_1" becomes the kind "quizzes" and the id "q_1"; only the first colon divides.
    const size_t colon = one.find(':');
    undone.ops.push_back({{"op", "library"}, {"kind", one.substr(0, colon)}, {"id", one.substr(colon + 1)}});
  }
  // Nothing was taken back and some pages are being edited: the batch stays whole, for another
  // try.
  if (!undone.changes && !edited.empty()) return undone;
  storage.Write([&](Database& database) {
    // Without edited pages the batch is over, even if some changes were kept. Otherwise undone
    // stays NULL and only the records of the edited pages remain, so that a second Undo finds
    // nothing else to do.
    if (edited.empty()) {
      database.Run("UPDATE agentBatches SET undone = ? WHERE id = ?", AgentKeys::Milliseconds(), batch);
      return;
    }
    // These pages can be taken back later.
    Json left = Json::array();
    for (const std::string& page : edited) left.push_back(page);
    // The pages go in as one JSON array, which json_each turns into rows, so the statement is the
    // same for however many there are.
    database.Run(
        "DELETE FROM agentChanges WHERE batch = ? AND NOT (kind = ? AND what IN (SELECT value FROM json_each(?)))",
        batch, static_cast<int>(Kind::Page), WriteJson(left));
    database.Run("UPDATE agentBatches SET changes = (SELECT count(*) FROM agentChanges WHERE batch = id) WHERE id = ?",
                 batch);
  });
  return undone;
}
