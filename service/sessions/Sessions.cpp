#include "service/sessions/Sessions.h"

#include "base/Random.h"
#include "base/Text.h"
#include "service/routing/Backend.h"
#include "service/spaces/Rights.h"

namespace {

constexpr size_t MostEvents = 200;

// A session is what happens in one room. Its id can't be guessed. An event that comes twice, since an answer got lost,
// is kept once.
constexpr const char* Tables[] = {
    R"(CREATE TABLE sessions (
         id TEXT PRIMARY KEY, scene INTEGER NOT NULL REFERENCES scenes ON DELETE CASCADE, room TEXT NOT NULL,
         began TEXT NOT NULL DEFAULT CURRENT_TIMESTAMP, ended TEXT) WITHOUT ROWID;
       CREATE INDEX sessionsOfRoom ON sessions (room);
       CREATE TABLE sessionEvents (
         session TEXT NOT NULL REFERENCES sessions ON DELETE CASCADE, id TEXT NOT NULL, sender INTEGER,
         content TEXT NOT NULL, PRIMARY KEY (session, id)) WITHOUT ROWID;)"};

// Everybody in a room finds the same one.
HttpResponse Open(Call& call, Database& database) {
  const int64_t scene = SceneToEnter(database, call.person, WholeOf(call.body, "sceneId")).scene;
  const std::string room = TextOf(call.body, "room");
  if (!room.starts_with("scene-" + std::to_string(scene) + "-") || Text::Length(room) > 100)
    throw Refusal{400, "unreadable", "This is no room of the scene."};
  Rows rows = database.Ask("SELECT id FROM sessions WHERE room = ? AND scene = ? AND ended IS NULL", room, scene);
  if (rows.Next()) return Reply::Data({{"id", rows.Text(0)}});
  const std::string id = Secure::HexId();
  database.Run("INSERT INTO sessions (id, scene, room) VALUES (?, ?, ?)", id, scene, room);
  return Reply::Data({{"id", id}});
}

HttpResponse Keep(Call& call, Database& database) {
  Rows rows = database.Ask("SELECT scene FROM sessions WHERE id = ?", call.parts[0]);
  if (!rows.Next()) throw Refusal{404, "not_found", "There is no such session."};
  SceneToEnter(database, call.person, rows.Number(0));
  const Json& events = PartOf(call.body, "events");
  if (!events.is_array() || events.size() > MostEvents)
    throw Refusal{400, "unreadable", "The request has no list of up to 200 events."};
  for (const Json& event : events) {
    const std::string id = TextOf(event, "eid");
    if (id.empty() || id.size() > 64) throw Refusal{400, "unreadable", "An event has no id."};
    // Nobody can find out later who sent an anonymous one.
    const int64_t sender = FlagOf(event, "anon") ? 0 : call.person.id;
    database.Run("INSERT OR IGNORE INTO sessionEvents VALUES (?, ?, nullif(?, 0), ?)", call.parts[0], id, sender,
                 WriteJson(event));
  }
  return Reply::Done();
}

}  // namespace

void AddSessions(Backend& backend) {
  backend.storage.Keep("sessions", Tables);
  backend.routes.Writes("POST /Sessions/open", Open);
  backend.routes.Writes("POST /Sessions/events/{}", Keep);
}
