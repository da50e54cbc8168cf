#include "service/labs/Labs.h"

#include "base/Random.h"
#include "base/Text.h"
#include "base/data/Merge.h"
#include "base/words/Dates.h"
#include "service/routing/Backend.h"
#include "service/sessions/Sessions.h"
#include "service/spaces/Rights.h"
#include "service/storage/LaidOver.h"

namespace {

constexpr size_t LargestState = 4 << 20;  // bytes of one state
constexpr int MostSnapshots = 100;        // of one person in a scene
constexpr int MostLeft = 20;              // beside those: states that hosts have left
constexpr size_t LongestName = 80;

constexpr const char* LabTables[] = {
    R"(CREATE TABLE labStates (  -- as each lab was left
         scene INTEGER PRIMARY KEY REFERENCES scenes ON DELETE CASCADE, state TEXT NOT NULL);
       CREATE TABLE labSnapshots (
         id TEXT PRIMARY KEY, scene INTEGER NOT NULL REFERENCES scenes ON DELETE CASCADE, name TEXT NOT NULL,
         at INTEGER NOT NULL, state TEXT NOT NULL) WITHOUT ROWID;
       CREATE INDEX labSnapshotsOfScene ON labSnapshots (scene, at);)",
    "ALTER TABLE labStates ADD COLUMN hostAt INTEGER NOT NULL DEFAULT 0",  // when a host has kept it; 0: nobody has
    R"(ALTER TABLE labSnapshots ADD COLUMN bytes INTEGER NOT NULL DEFAULT 0;
       UPDATE labSnapshots SET bytes = length(CAST(state AS BLOB));)",
    R"(ALTER TABLE labStates ADD COLUMN bytes INTEGER NOT NULL DEFAULT 0;
       UPDATE labStates SET bytes = length(CAST(state AS BLOB));
       CREATE INDEX labStateSizes ON labStates (scene, bytes);
       CREATE INDEX labSnapshotSizes ON labSnapshots (scene, bytes);)",
    // Who has made it: it counts for them, not for the scene's owner. `isLeft`: a state that a host had left, which
    // nobody has named.
    R"(ALTER TABLE labStates ADD COLUMN person INTEGER NOT NULL DEFAULT 0;
       ALTER TABLE labSnapshots ADD COLUMN person INTEGER NOT NULL DEFAULT 0;
       ALTER TABLE labSnapshots ADD COLUMN isLeft INTEGER NOT NULL DEFAULT 0;
       UPDATE labStates SET person = coalesce((SELECT owner FROM scenes JOIN spaces ON spaces.id = space
         WHERE scenes.id = scene), 0);
       UPDATE labSnapshots SET person = coalesce((SELECT owner FROM scenes JOIN spaces ON spaces.id = space
         WHERE scenes.id = scene), 0), isLeft = name = strftime('%Y-%m-%d %H:%M', at, 'unixepoch');
       CREATE INDEX labStatesOfPerson ON labStates (person, bytes);
       CREATE INDEX labSnapshotsOfPerson ON labSnapshots (person, bytes);
       DROP INDEX labStateSizes; DROP INDEX labSnapshotSizes;)"};

// Hosts, and whoever decides in a room of the scene right now: that device acts for all who play there. Answers whether
// it is a host.
bool CheckMayKeep(const Call& call, int64_t scene) {
  const bool leads = call.backend.storage.Read([&](Database& database) {
    return SceneToEnter(database, call.person, scene).leads() || LeadsSession(call, database, scene, "");
  });
  if (leads) return true;
  const std::optional<WhatIsHere> here = call.backend.around(call.person.id);
  if (!here || here->scene != scene || !here->decides)
    throw Refusal{403, "forbidden", "Only hosts, and who decides in the room, keep what stands in the lab."};
  return false;
}

std::string NewId() { return "snap_" + Secure::HexId().substr(0, 8); }

// Somebody who plays there alone may keep or clear what he likes. What a host has left stays as a snapshot then, named
// by its time.
void SaveWhatHostLeft(Database& database, int64_t scene) {
  database.Run(
      "INSERT INTO labSnapshots SELECT ?1, scene, strftime('%Y-%m-%d %H:%M', hostAt, 'unixepoch'), hostAt, state,"
      " bytes, person, 1 FROM labStates WHERE scene = ?2 AND hostAt > 0",
      NewId(), scene);
  // Not more and more of them: the oldest goes, but none to which somebody gave a name.
  database.Run(
      "DELETE FROM labSnapshots WHERE id IN (SELECT id FROM labSnapshots WHERE scene = ? AND isLeft"
      " ORDER BY at DESC, id LIMIT -1 OFFSET ?)",
      scene, MostLeft);
}

std::string StateIn(const Call& call) {
  const Json& state = PartOf(call.body, "state");
  if (!state.is_object()) throw Refusal{400, "state_required", "There is no state."};
  std::string text = WriteJson(state);
  if (text.size() > LargestState) throw Refusal{413, "too_large", "So much can't be kept of one lab."};
  return text;
}

// ---- as it was left

HttpResponse Replace(Call& call, LaidOver& next, bool isHost, int64_t hostAt) {
  const int64_t scene = call.Number(0);
  constexpr std::string_view Stored = "SELECT state FROM labStates WHERE scene = ?";
  const bool isFull = call.IsFull();
  const auto prepare = [&] {
    call.backend.storage.Read([&](Database& database) {
      Rows rows = database.Ask(Stored, scene);
      next.Prepare(rows.Next() ? rows.Text(0) : "");
    });
  };
  const auto write = [&](Database& database) {
    const std::string* text = nullptr;
    {
      Rows rows = database.Ask(Stored, scene);
      const std::string_view stored = rows.Next() ? rows.Text(0) : "";
      text = &next.On(stored);
      if (*text == stored) return Reply::Done();
      if (isFull && text->size() > stored.size()) throw StorageFull();
    }
    if (!isHost) SaveWhatHostLeft(database, scene);
    database.Run("INSERT OR REPLACE INTO labStates (scene, state, hostAt, bytes, person) VALUES (?, ?, ?, ?, ?)", scene,
                 *text, hostAt, std::ssize(*text), call.person.id);
    return Reply::Done();
  };
  return WritePrepared(prepare, [&] { return call.Write(write); });
}

// Two rooms of a scene keep the same lab: what has changed in one is laid over what the other has kept. Who doesn't say
// what was there before replaces all of it.
HttpResponse KeepState(Call& call) {
  const int64_t scene = call.Number(0);
  const bool isHost = CheckMayKeep(call, scene);
  const std::string state = StateIn(call);
  LaidOver both([&](std::string_view stored) {
    const Json& before = PartOf(call.body, "before");
    if (!before.is_object() || stored.empty()) return state;
    std::string merged = WriteJson(Merge::Onto(ReadJson(stored).OrDefault(), before, PartOf(call.body, "state")));
    if (merged.size() > LargestState) throw Refusal{413, "too_large", "So much can't be kept of one lab."};
    return merged;
  });
  return Replace(call, both, isHost, isHost ? Dates::WholeSeconds(Dates::Now()) : 0);
}

// Nothing kept is an answer too: only then may the room keep its own.
HttpResponse GetState(Call& call, Database& database) {
  SceneToEnter(database, call.person, call.Number(0));
  Rows rows = database.Ask("SELECT state FROM labStates WHERE scene = ?", call.Number(0));
  return Reply::Data({{"state", rows.Next() ? ReadJson(rows.Text(0)).OrDefault() : Json()}});
}

// The things of the lab. Boards that are kept with the scene stay.
HttpResponse ClearState(Call& call) {
  const bool isHost = CheckMayKeep(call, call.Number(0));
  LaidOver cleared([](std::string_view stored) {
    if (stored.empty()) return std::string();
    Json state = ReadJson(stored).OrDefault();
    if (!state.is_object()) state = Json::object();
    for (const char* part : {"objects", "places", "stations"}) state[part] = Json::object();
    return WriteJson(state);
  });
  return Replace(call, cleared, isHost, 0);
}

// ---- under a name

HttpResponse AddSnapshot(Call& call) {
  call.CheckRoom();
  const int64_t scene = call.Number(0);
  CheckMayKeep(call, scene);
  const std::string state = StateIn(call), name = Text::Cut(Text::Trim(TextOf(call.body, "name")), LongestName);
  if (name.empty()) throw Refusal{400, "name_required", "A snapshot needs a name."};
  return call.Write([&](Database& database) {
    Rows count = database.Ask("SELECT count(*) FROM labSnapshots WHERE scene = ? AND person = ? AND NOT isLeft", scene,
                              call.person.id);
    if (count.Next() && count.Number(0) >= MostSnapshots)
      throw Refusal{409, "too_many", "Delete a snapshot first: this lab has as many as can be kept."};
    const std::string id = NewId();
    database.Run("INSERT INTO labSnapshots (id, scene, name, at, state, bytes, person) VALUES (?, ?, ?, ?, ?, ?, ?)",
                 id, scene, name, Dates::WholeSeconds(Dates::Now()), state, std::ssize(state), call.person.id);
    return Reply::Data({{"id", id}});
  });
}

HttpResponse ListSnapshots(Call& call) {
  const int64_t scene = call.Number(0);
  CheckMayKeep(call, scene);
  return call.backend.storage.Read([&](Database& database) {
    Json list = Json::array();
    Rows rows = database.Ask("SELECT id, name, at FROM labSnapshots WHERE scene = ? ORDER BY at DESC, id", scene);
    while (rows.Next()) list.push_back({{"id", rows.Text(0)}, {"name", rows.Text(1)}, {"at", rows.Number(2)}});
    return Reply::Data(std::move(list));
  });
}

HttpResponse GetSnapshot(Call& call) {
  CheckMayKeep(call, call.Number(0));
  return call.backend.storage.Read([&](Database& database) {
    Rows rows =
        database.Ask("SELECT state FROM labSnapshots WHERE scene = ? AND id = ?", call.Number(0), call.parts[1]);
    if (!rows.Next()) throw Refusal{404, "not_found", "There is no such snapshot."};
    return Reply::Data({{"state", ReadJson(rows.Text(0)).OrDefault()}});
  });
}

HttpResponse DeleteSnapshot(Call& call) {
  if (!CheckMayKeep(call, call.Number(0))) throw Refusal{403, "forbidden", "Only hosts delete what was kept."};
  return call.Write([&](Database& database) {
    database.Run("DELETE FROM labSnapshots WHERE scene = ? AND id = ?", call.Number(0), call.parts[1]);
    return Reply::Done();
  });
}

}  // namespace

void AddLabs(Backend& backend) {
  backend.storage.Keep("labs", LabTables);
  backend.storageUse.Count("SELECT sum(bytes) FROM labSnapshots WHERE person = ?");
  backend.storageUse.Count("SELECT sum(bytes) FROM labStates WHERE person = ?");
  backend.routes.Works("POST /Labs/state/{}", KeepState);
  backend.routes.Reads("GET /Labs/state/{}", GetState, Routes::Large);
  backend.routes.Works("POST /Labs/clearState/{}", ClearState);
  backend.routes.Works("POST /Labs/snapshot/{}", AddSnapshot);
  backend.routes.Works("GET /Labs/snapshots/{}", ListSnapshots);
  backend.routes.Works("GET /Labs/snapshot/{}/{}", GetSnapshot, Routes::Large);
  backend.routes.Works("POST /Labs/deleteSnapshot/{}/{}", DeleteSnapshot);
}
