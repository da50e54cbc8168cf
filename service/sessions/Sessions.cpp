#include "service/sessions/Sessions.h"

#include "base/Log.h"
#include "base/Random.h"
#include "base/Text.h"
#include "base/words/Dates.h"
#include "rooms/wire/RoomValue.h"
#include "service/accounts/Keys.h"
#include "service/routing/Backend.h"
#include "service/spaces/Rights.h"

namespace {

constexpr size_t MostEvents = 200, MostPlayers = 200, MostSetup = 256 << 10, LargestEvent = 64 << 10,
                 LargestPlayer = 64 << 10;
constexpr int64_t ReadAtOnce = 500, MostEventsRead = 5000;
constexpr int64_t MostTold = 32 << 20;  // bytes, by one person in one session

// A session is what happens in one room, from its first visitor or from the end of the one before. Its id can't be
// guessed. An event that comes twice, since an answer got lost, is kept once.
constexpr const char* SessionTables[] = {
    R"(CREATE TABLE sessions (
         id TEXT PRIMARY KEY, scene INTEGER NOT NULL REFERENCES scenes ON DELETE CASCADE, room TEXT NOT NULL,
         began TEXT NOT NULL DEFAULT CURRENT_TIMESTAMP, ended TEXT) WITHOUT ROWID;
       CREATE INDEX sessionsOfRoom ON sessions (room);
       CREATE TABLE sessionEvents (
         session TEXT NOT NULL REFERENCES sessions ON DELETE CASCADE, id TEXT NOT NULL, sender INTEGER,
         content TEXT NOT NULL, PRIMARY KEY (session, id)) WITHOUT ROWID;)",
    R"(ALTER TABLE sessions ADD COLUMN heard TEXT;
       CREATE INDEX sessionsOfScene ON sessions (scene, began);
       CREATE TABLE sessionPlayers (
         session TEXT NOT NULL REFERENCES sessions ON DELETE CASCADE, person INTEGER NOT NULL, state TEXT,
         PRIMARY KEY (session, person)) WITHOUT ROWID;
       INSERT INTO sessionPlayers (session, person)
         SELECT DISTINCT session, sender FROM sessionEvents WHERE sender IS NOT NULL;)",
    "CREATE INDEX sessionEventsByTime ON sessionEvents (session, coalesce(content ->> 'at', ''), id)",
    // How the session was set up when it ran; what somebody had who left it before its end.
    "ALTER TABLE sessions ADD COLUMN setup TEXT; ALTER TABLE sessionPlayers ADD COLUMN held TEXT"};

constexpr const char* DeciderTables[] = {
    "CREATE TABLE sessionDeciders (session TEXT NOT NULL REFERENCES sessions ON DELETE CASCADE,"
    " person INTEGER NOT NULL, PRIMARY KEY (session, person)) WITHOUT ROWID",
    "DROP TABLE sessionDeciders"};

// Notes who has answered which anonymous question, and nothing that leads to the answer.
constexpr const char* AnsweredTables[] = {
    "CREATE TABLE sessionAnswered (session TEXT NOT NULL REFERENCES sessions ON DELETE CASCADE,"
    " person INTEGER NOT NULL, document TEXT NOT NULL, run TEXT NOT NULL, question TEXT NOT NULL,"
    " PRIMARY KEY (session, person, document, run, question)) WITHOUT ROWID",
    // In how many runs: counting them would take longer with each answer.
    "CREATE TABLE sessionRuns (session TEXT NOT NULL REFERENCES sessions ON DELETE CASCADE,"
    " person INTEGER NOT NULL, document TEXT NOT NULL, runs INTEGER NOT NULL,"
    " PRIMARY KEY (session, person, document)) WITHOUT ROWID;"
    " INSERT INTO sessionRuns SELECT session, person, document, count(DISTINCT run) FROM sessionAnswered"
    " GROUP BY 1, 2, 3"};

constexpr const char* TeamTables[] = {
    "CREATE TABLE sessionTeams (session TEXT NOT NULL REFERENCES sessions ON DELETE CASCADE,"
    " person INTEGER NOT NULL, team TEXT NOT NULL, PRIMARY KEY (session, person)) WITHOUT ROWID",
    // In which teams somebody was at any time: what they found there stays with the team.
    "CREATE TABLE sessionTeamsEver (session TEXT NOT NULL REFERENCES sessions ON DELETE CASCADE,"
    " person INTEGER NOT NULL, team TEXT NOT NULL, PRIMARY KEY (session, person, team)) WITHOUT ROWID;"
    " INSERT INTO sessionTeamsEver SELECT session, person, team FROM sessionTeams"};

// How often each document was launched: counting the events would take longer with each of them.
constexpr const char* LaunchTables[] = {
    "CREATE TABLE sessionLaunches (session TEXT NOT NULL REFERENCES sessions ON DELETE CASCADE,"
    " document TEXT NOT NULL, times INTEGER NOT NULL, PRIMARY KEY (session, document)) WITHOUT ROWID;"
    " INSERT INTO sessionLaunches SELECT session, content ->> 'ref', count(*) FROM sessionEvents"
    " WHERE content ->> 'sys' = 'quiz' AND content ->> 'type' = 'launch' AND content ->> 'ref' <> '' GROUP BY 1, 2;"
    // Bytes of what somebody's program told.
    " ALTER TABLE sessionPlayers ADD COLUMN told INTEGER NOT NULL DEFAULT 0",
    "CREATE INDEX sessionPlayersByPerson ON sessionPlayers (person, told)",
    "ALTER TABLE sessionLaunches ADD COLUMN at INTEGER NOT NULL DEFAULT 0"};  // when the last one counted, in seconds

struct Session {
  std::string id, room;
  int64_t scene = 0;
  bool ended = false, late = false;  // late: too long ago to be added to
};

bool Took(Database& database, const std::string& session, int64_t person) {
  return database.Ask("SELECT 1 FROM sessionPlayers WHERE session = ? AND person = ?", session, person).Next();
}

// Everybody who has been in the session's room takes part, whether his program has said so yet or not.
void Enrol(const Call& call, Database& database, const Session& session) {
  for (int64_t guest : call.backend.guests(session.room).value_or(std::vector<int64_t>()))
    database.Run("INSERT OR IGNORE INTO sessionPlayers (session, person) VALUES (?, ?)", session.id, guest);
}

Session Find(const Call& call, Database& database) {
  Rows rows = database.Ask(
      "SELECT id, room, scene, ended IS NOT NULL, coalesce(ended, heard, began) < datetime('now', '-1 day')"
      " FROM sessions WHERE id = ?",
      call.parts[0]);
  if (!rows.Next()) throw Refusal{404, "not_found", "There is no such session."};
  return {std::string(rows.Text(0)), std::string(rows.Text(1)), rows.Number(2), rows.Number(3) != 0,
          rows.Number(4) != 0};
}

bool Ended(Database& database, const std::string& session) {
  return database.Ask("SELECT 1 FROM sessions WHERE id = ? AND ended IS NOT NULL", session).Next();
}

SceneRights RightsOf(Database& database, int64_t person, int64_t scene) {
  try {
    return SceneToFind(database, Keys::PersonOf(database, person), scene);
  } catch (const Refusal&) {
    return {};
  }
}

// Whoever may host the scene, or makes it, is believed in its sessions, whatever role he plays in them.
bool IsLeader(Database& database, int64_t person, int64_t scene) {
  const SceneRights rights = RightsOf(database, person, scene);
  return rights.leads() || rights.mayScript;
}

// As a host has said.
bool HostsByRole(Database& database, int64_t person, const std::string& session) {
  return database
      .Ask("SELECT 1 FROM sessionPlayers WHERE session = ? AND person = ? AND state ->> 'host'", session, person)
      .Next();
}

bool Leads(const Call& call, Database& database, const Session& session) {
  return LeadsSession(call, database, session.scene, session.id);
}

constexpr int64_t OnItsWay = 120;  // seconds that the latest news of a device may take

// Until when somebody's device decided in the room: it may still tell of that. 0: it didn't, or long ago.
int64_t DecidedUntil(const Present& here, int64_t person) {
  if (here.decides == person) return std::numeric_limits<int64_t>::max();
  const auto before = here.decided.find(person);
  const bool isRecent = before != here.decided.end() && Dates::WholeSeconds(Dates::Now()) <= before->second + OnItsWay;
  return isRecent ? before->second + 1 : 0;
}

// Who leads the session says what others did, and as long as the session runs also whose device decides in the room.
// Everybody else speaks for himself.
bool TellsOfOthers(const Call& call, Database& database, const Session& session) {
  return IsLeader(database, call.person.id, session.scene) ||
         (!session.ended && DecidedUntil(call.backend.present(session.room), call.person.id));
}

// When points were made about which the asker's device is believed, in seconds: always where its person leads, and
// where nobody does. Once somebody who leads has come, only what was still on its way.
struct Believed {
  int64_t from = 0, until = 0;
};

Believed SpeaksOfPoints(const Call& call, Database& database, const Session& session) {
  constexpr Believed Always{0, std::numeric_limits<int64_t>::max()};
  if (Leads(call, database, session)) return Always;
  const Present here = call.backend.present(session.room);
  if (session.ended) return {};
  Believed when{0, DecidedUntil(here, call.person.id)};
  const int64_t decided = when.until;
  for (const int64_t one : here.people) {
    const auto came = here.since.find(one);
    if (IsLeader(database, one, session.scene))
      when.until = std::min(when.until, came == here.since.end() ? 0 : came->second);
  }
  if (when.until == decided) return when;
  if (Dates::WholeSeconds(Dates::Now()) > when.until + OnItsWay) return {};
  return {when.until - OnItsWay, when.until};
}

// With one of those in the room, no learner says what everybody has.
bool SaysHowAllStand(const Call& call, Database& database, const Session& session) {
  if (IsLeader(database, call.person.id, session.scene)) return true;
  const Present here = call.backend.present(session.room);
  return !session.ended && here.decides == call.person.id &&
         std::ranges::none_of(here.people, [&](int64_t one) { return IsLeader(database, one, session.scene); });
}

// The session to which a player adds something. It stays open to its players for a day after its end: something may
// have been on its way, or kept on a device without a line. Whoever leads may read written answers later, also those of
// a session that somebody else led.
Session FindToAdd(const Call& call, Database& database) {
  const Session session = Find(call, database);
  const bool open = call.backend.guests(session.room).has_value();
  if (!session.ended) Enrol(call, database, session);
  if (session.ended && IsLeader(database, call.person.id, session.scene)) return session;
  if (!Took(database, session.id, call.person.id)) throw Refusal{403, "forbidden", "You were not in this session."};
  if (session.late && (session.ended || !open)) throw Refusal{403, "over", "This session is over."};
  if (!session.ended && open) database.Run("UPDATE sessions SET heard = CURRENT_TIMESTAMP WHERE id = ?", session.id);
  return session;
}

const Json& ListIn(const Call& call, const char* name, size_t most) {
  const Json& list = PartOf(call.body, name);
  if (!list.is_array() || list.size() > most)
    throw Refusal{400, "unreadable", "The request has no list it could keep."};
  return list;
}

// ---- writing

// The session that ran in a room so many seconds ago, or nearest to that: a device that had no line then still has
// something to add. None for what happened in an open room since its last session has ended: the next one has it.
std::string Earlier(Database& database, const std::string& room, int64_t scene, bool open, int64_t ago) {
  Rows rows = database.Ask(
      "WITH known AS (SELECT id, unixepoch(began) AS first, ended, iif(ended IS NULL AND ?3, unixepoch(),"
      " unixepoch(coalesce(ended, heard, began))) AS last FROM sessions WHERE room = ?1 AND scene = ?2)"
      " SELECT id FROM (SELECT id, first, last FROM known"
      " UNION ALL SELECT '', max(last), unixepoch() FROM known WHERE ?3 HAVING count(*) = count(ended))"
      " ORDER BY max(first - (unixepoch() - ?4), (unixepoch() - ?4) - last, 0), first DESC, id LIMIT 1",
      room, scene, open, ago);
  return rows.Next() ? std::string(rows.Text(0)) : std::string();
}

// Everybody in a room finds the same one. Once the room is gone, that is the last one it had.
HttpResponse Open(Call& call, Database& database) {
  const int64_t scene = SceneToEnter(database, call.person, WholeOf(call.body, "sceneId")).scene;
  const std::string room = TextOf(call.body, "room");
  if (!room.starts_with("scene-" + std::to_string(scene) + "-") || Text::Length(room) > 100)
    throw Refusal{400, "unreadable", "This is no room of the scene."};
  Session session{.room = room, .scene = scene};
  const bool open = call.backend.guests(room).has_value();
  if (const int64_t ago = WholeOf(call.body, "ago"); ago > 0) session.id = Earlier(database, room, scene, open, ago);
  if (session.id.empty()) {
    Rows rows = database.Ask(
        "SELECT id FROM sessions WHERE room = ? AND scene = ? AND (ended IS NULL OR NOT ?)"
        " ORDER BY ended IS NOT NULL, began DESC LIMIT 1",
        room, scene, open);
    if (rows.Next()) session.id = rows.Text(0);
  }
  if (session.id.empty() && open) {
    session.id = Secure::HexId();
    database.Run("INSERT INTO sessions (id, scene, room, heard) VALUES (?, ?, ?, CURRENT_TIMESTAMP)", session.id, scene,
                 room);
  }
  if (!session.id.empty() && !Ended(database, session.id)) Enrol(call, database, session);
  if (!Took(database, session.id, call.person.id)) throw Refusal{403, "forbidden", "You are not in this room."};
  return Reply::Data({{"id", session.id}});
}

// Answers come from those who gave them, and what is decided about them from those who lead the session.
bool MayTellOfQuiz(const Call& call, Database& database, const Session& session, const Json& event, int64_t about) {
  if (TextOf(event, "type") == "review") return Leads(call, database, session);
  if (TextOf(event, "type") == "launch") return TellsOfOthers(call, database, session);
  return about == 0 || about == call.person.id;
}

// Learners only say with what grade they saw their results.
bool IsOwnGrade(const Json& event, int64_t asker) {
  return TextOf(event, "type") == "grade" && WholeOf(event, "user") == asker;
}

bool HappenedThen(const Json& event, const Believed& when) {
  const std::optional<Moment> at = Dates::Parse(TextOf(event, "at"));
  if (!at) return when.until == std::numeric_limits<int64_t>::max();
  const int64_t seconds = Dates::WholeSeconds(*at);
  return when.from <= seconds && seconds < when.until;
}

// Nobody can see later who gave an anonymous answer, so each is counted when it comes: one to a question whenever it is
// put. The word that it is put again may still be on its way.
bool AnswersAnew(const Call& call, Database& database, const Session& session, const Json& event) {
  const std::string document = TextOf(event, "ref"), run = TextOf(event, "run"),
                    question = TextOf(event, "type") + " " + TextOf(PartOf(event, "data"), "q");
  const bool isKnown = database
                           .Ask(
                               "SELECT 1 FROM sessionAnswered WHERE session = ? AND person = ? AND document = ?"
                               " AND run = ?",
                               session.id, call.person.id, document, run)
                           .Next();
  if (!isKnown) {
    const bool mayBegin =
        database
            .Ask(
                "SELECT 1 WHERE coalesce((SELECT runs FROM sessionRuns WHERE session = ?1 AND person = ?2"
                " AND document = ?3), 0) <= coalesce((SELECT times FROM sessionLaunches WHERE session = ?1"
                " AND document = ?3), 0)",
                session.id, call.person.id, document)
            .Next();
    if (!mayBegin) return false;
    database.Run("INSERT INTO sessionRuns VALUES (?, ?, ?, 1) ON CONFLICT DO UPDATE SET runs = runs + 1", session.id,
                 call.person.id, document);
  }
  return database.Run("INSERT OR IGNORE INTO sessionAnswered VALUES (?, ?, ?, ?, ?)", session.id, call.person.id,
                      document, run, question);
}

struct Told {
  Json event;
  std::string content;
  bool anonymous = false;
};

// Reads the events that a program sends. No program sends so much at once that it would be too large.
void ReadEvents(Call& call) {
  call.CheckRoom();
  std::vector<Told> all;
  for (Json event : ListIn(call, "events", MostEvents)) {
    const std::string id = TextOf(event, "eid");
    if (id.empty() || id.size() > 64) throw Refusal{400, "unreadable", "An event has no id."};
    const std::string type = TextOf(event, "type");
    // Nobody can find out later who sent an anonymous one. An answer that names nobody is one as well.
    const bool anonymous = FlagOf(event, "anon") || (TextOf(event, "sys") == "quiz" && !WholeOf(event, "user") &&
                                                     type != "launch" && type != "review");
    if (anonymous) {
      event.erase("user");
      event.erase("team");
    }
    std::string content = WriteJson(event);
    if (content.size() > LargestEvent)
      Log::Warning("[Sessions] An event of " + std::to_string(content.size()) + " bytes isn't kept.");
    else
      all.push_back({std::move(event), std::move(content), anonymous});
  }
  call.prepared = std::move(all);
}

// Everybody has a share of their own, so that nobody takes the room from others.
void CountTold(Database& database, const std::string& session, int64_t person, int64_t bytes) {
  if (!bytes) return;
  Rows rows = database.Ask("UPDATE sessionPlayers SET told = told + ? WHERE session = ? AND person = ? RETURNING told",
                           bytes, session, person);
  if (rows.Next() && rows.Number(0) > MostTold)
    throw Refusal{413, "too_much", "This session keeps no more of what your program tells."};
  while (rows.Next()) {}
}

// Each launch lets everybody answer once more. A learner whose device decides could tell of as many as he likes: nobody
// puts the same question again within seconds.
void CountLaunch(Database& database, const std::string& session, const std::string& document, bool isSure) {
  constexpr int64_t Between = 20;  // seconds
  database.Run(
      "INSERT INTO sessionLaunches VALUES (?1, ?2, 1, ?3) ON CONFLICT DO UPDATE SET times = times + 1, at = ?3"
      " WHERE ?4 OR at <= ?3 - ?5",
      session, document, Dates::WholeSeconds(Dates::Now()), isSure, Between);
}

HttpResponse KeepEvents(Call& call, Database& database) {
  const Session session = FindToAdd(call, database);
  const bool tellsOfOthers = TellsOfOthers(call, database, session), leads = Leads(call, database, session);
  const Believed points = SpeaksOfPoints(call, database, session);
  int64_t bytes = 0;
  for (const auto& [event, content, anonymous] : std::any_cast<const std::vector<Told>&>(call.prepared)) {
    const int64_t about = WholeOf(event, "user");
    const bool isQuiz = TextOf(event, "sys") == "quiz", isLaunch = isQuiz && TextOf(event, "type") == "launch";
    if (isQuiz && !MayTellOfQuiz(call, database, session, event, about)) continue;
    const bool isPoints = TextOf(event, "sys") == "score" && !IsOwnGrade(event, call.person.id);
    if (isPoints && !HappenedThen(event, points)) continue;
    const bool isOfOther = about && about != call.person.id;
    if (isOfOther && !((isPoints || tellsOfOthers) && Took(database, session.id, about))) continue;
    const bool isAnswer = anonymous && isQuiz && !isLaunch;
    if (isAnswer && !AnswersAnew(call, database, session, event)) continue;
    if (isAnswer) bytes += std::ssize(content);  // noted already, also where its id isn't new
    if (!database.Run("INSERT OR IGNORE INTO sessionEvents VALUES (?, ?, nullif(?, 0), ?)", session.id,
                      TextOf(event, "eid"), anonymous ? 0 : call.person.id, content))
      continue;
    if (!isAnswer) bytes += std::ssize(content);
    if (isLaunch) CountLaunch(database, session.id, TextOf(event, "ref"), leads);
  }
  CountTold(database, session.id, call.person.id, bytes);
  return Reply::Done();
}

// By how much a text that takes the place of another one is longer. `before` asks for the length of that.
int64_t Growth(Rows before, const std::string& text) {
  return before.Next() ? std::max<int64_t>(std::ssize(text) - before.Number(0), 0) : 0;
}

// A program that may speak for others also says how the session was set up: the scene may be changed later. Answers how
// many bytes that adds.
int64_t KeepSetup(const Call& call, Database& database, const Session& session) {
  const Json& setup = PartOf(call.body, "setup");
  if (!setup.is_object()) return 0;
  const std::string text = WriteJson(setup);
  if (text.size() > MostSetup) throw Refusal{413, "too_large", "The setup is longer than a session keeps."};
  const int64_t more = Growth(
      database.Ask("SELECT coalesce(length(CAST(setup AS BLOB)), 0) FROM sessions WHERE id = ?", session.id), text);
  database.Run("UPDATE sessions SET setup = ? WHERE id = ?", text, session.id);
  return more;
}

// Nobody puts himself into a team, since its people read what the others noted.
void KeepTeam(Database& database, const std::string& session, int64_t person, const std::string& team) {
  database.Run("DELETE FROM sessionTeams WHERE session = ? AND person = ?", session, person);
  if (team.empty()) return;
  database.Run("INSERT INTO sessionTeams VALUES (?, ?, ?)", session, person, team);
  database.Run("INSERT OR IGNORE INTO sessionTeamsEver VALUES (?, ?, ?)", session, person, team);
}

HttpResponse KeepPlayers(Call& call, Database& database) {
  const Json& players = ListIn(call, "players", MostPlayers);
  const Session session = FindToAdd(call, database);
  if (!SaysHowAllStand(call, database, session))  // nobody writes his own points and badges
    throw Refusal{403, "forbidden", "Somebody else says how everybody stands."};
  int64_t bytes = KeepSetup(call, database, session);
  const bool byLeader = IsLeader(database, call.person.id, session.scene);
  for (Json state : players) {
    const int64_t person = WholeOf(state, "user");
    if (!Took(database, session.id, person)) continue;
    // No learner's program makes somebody a host.
    state["host"] = RightsOf(database, person, session.scene).mayHost ||
                    (FlagOf(state, "host") && (byLeader || HostsByRole(database, person, session.id)));
    const std::string text = WriteJson(state);
    if (text.size() > LargestPlayer) throw Refusal{413, "too_large", "So much isn't kept of one player."};
    bytes += Growth(database.Ask("SELECT coalesce(length(CAST(state AS BLOB)), 0) FROM sessionPlayers"
                                 " WHERE session = ? AND person = ?",
                                 session.id, person),
                    text);
    KeepTeam(database, session.id, person, TextOf(state, "team"));
    database.Run("UPDATE sessionPlayers SET state = ? WHERE session = ? AND person = ?", text, session.id, person);
  }
  CountTold(database, session.id, call.person.id, bytes);
  return Reply::Done();
}

// A script may end a session that no host attends any more: then the device that decides in the room says so.
HttpResponse End(Call& call, Database& database) {
  const Session session = Find(call, database);
  SceneToEnter(database, call.person, session.scene);
  if (!Leads(call, database, session) && !SaysHowAllStand(call, database, session))
    throw Refusal{403, "forbidden", "Only who hosts a session ends it."};
  database.Run("UPDATE sessions SET ended = CURRENT_TIMESTAMP WHERE id = ? AND ended IS NULL", session.id);
  call.backend.sessionEnded(session.room);
  return Reply::Done();
}

// ---- reading: who leads a session sees everybody, others see themselves

std::string Moment(std::string_view stored) {
  std::string moment(stored);
  if (moment.size() > 10) moment[10] = 'T';
  return moment + "Z";
}

// When its first learner came, as far as their results say how long they were there, else when one did something.
// Before that, somebody may have built the scene for an hour.
Json PlayedFrom(Database& database, std::string_view session) {
  Rows rows = database.Ask(
      "SELECT CASE WHEN content ->> 'type' = 'grade' AND content ->> '$.data.seconds' > 0"
      " THEN strftime('%Y-%m-%dT%H:%M:%SZ', content ->> 'at', '-' || (content ->> '$.data.seconds') || ' seconds')"
      " ELSE content ->> 'at' END AS since FROM sessionEvents WHERE session = ?1 AND sender IN"
      " (SELECT person FROM sessionPlayers WHERE session = ?1 AND NOT coalesce(state ->> 'host', 0))"
      " ORDER BY coalesce(since, ''), id LIMIT 1",
      session);
  return rows.Next() ? Json(rows.Text(0)) : Json();
}

// A session that nobody ended is over when its room is gone.
Json Summary(const Call& call, Database& database, const Rows& rows) {
  Json summary{{"id", rows.Text(0)}, {"openedAt", Moment(rows.Text(1))}, {"endedAt", nullptr}};
  summary["playedFrom"] = PlayedFrom(database, rows.Text(0));
  if (!rows.Empty(2))
    summary["endedAt"] = Moment(rows.Text(2));
  else if (!call.backend.guests(std::string(rows.Text(3))))
    summary["endedAt"] = Moment(rows.Text(4));
  return summary;
}
constexpr std::string_view SummaryColumns = "id, began, ended, room, coalesce(heard, began)";

Json PlayersOf(Database& database, const std::string& session, int64_t only) {
  Json players = Json::array();
  Rows rows = database.Ask(
      "SELECT person, state, held FROM sessionPlayers WHERE session = ? AND ? IN (0, person) ORDER BY person", session,
      only);
  while (rows.Next()) {
    Json state = rows.Empty(1) ? Json{{"user", rows.Number(0)}} : ReadJson(rows.Text(1)).OrDefault();
    if (!rows.Empty(2)) state["held"] = ReadJson(rows.Text(2)).OrDefault();
    players.push_back(std::move(state));
  }
  return players;
}

// The newest first, a page at a time, as with events.
HttpResponse List(Call& call, Database& database) {
  const int64_t scene = call.Query("scene", 0), limit = std::clamp<int64_t>(call.Query("limit", 50), 1, 100);
  const bool all = SceneToEnter(database, call.person, scene).leads();
  const std::string after = call.Query("after");  // "2026-03-01 10:00:00 id"
  const size_t gap = after.rfind(' ');
  const std::string began = gap == std::string::npos ? "9" : after.substr(0, gap), id = after.substr(gap + 1);
  Json items = Json::array();
  Rows rows = database.Ask("SELECT " + std::string(SummaryColumns) +
                               " FROM sessions WHERE scene = ?1 AND (?2 OR EXISTS (SELECT 1 FROM sessionPlayers"
                               " WHERE session = sessions.id AND person = ?3))"
                               " AND (began < ?4 OR (began = ?4 AND id > ?5)) ORDER BY began DESC, id LIMIT ?6",
                           scene, all, call.person.id, began, id, limit);
  std::string last;
  while (rows.Next()) {
    Json summary = Summary(call, database, rows);
    Rows players = database.Ask("SELECT count(*) FROM sessionPlayers WHERE session = ?", rows.Text(0));
    players.Next();
    summary["players"] = players.Number(0);
    summary["hosts"] = Json::array();
    Rows hosts = database.Ask(
        "SELECT coalesce(state ->> 'name', '') FROM sessionPlayers WHERE session = ? AND state ->> 'host'"
        " ORDER BY person LIMIT 10",
        rows.Text(0));
    while (hosts.Next()) summary["hosts"].push_back({{"name", hosts.Text(0)}});
    items.push_back(std::move(summary));
    last = std::string(rows.Text(1)) + " " + std::string(rows.Text(0));
  }
  Json answer{{"items", std::move(items)}};
  if (std::ssize(answer["items"]) == limit) answer["after"] = last;
  return Reply::Data(std::move(answer));
}

// The one player whose part of the session the person may see; 0 for everybody's.
int64_t Visible(const Call& call, Database& database, const Session& session) {
  SceneToEnter(database, call.person, session.scene);
  return Leads(call, database, session) ? 0 : call.person.id;
}

HttpResponse GetSession(Call& call, Database& database) {
  const Session session = Find(call, database);
  const int64_t only = Visible(call, database, session);
  if (only && !Took(database, session.id, only)) throw Refusal{403, "forbidden", "You were not in this session."};
  Rows rows = database.Ask("SELECT " + std::string(SummaryColumns) + " FROM sessions WHERE id = ?", session.id);
  rows.Next();
  Json record = Summary(call, database, rows);
  record["players"] = PlayersOf(database, session.id, only);
  if (Rows setup = database.Ask("SELECT setup FROM sessions WHERE id = ?", session.id); setup.Next() && !setup.Empty(0))
    record["setup"] = ReadJson(setup.Text(0)).OrDefault();
  return Reply::Data(std::move(record));
}

// The oldest first, a page at a time: who gets an "after" with one asks for what comes after it.
HttpResponse SessionEvents(Call& call, Database& database) {
  const Session session = Find(call, database);
  const int64_t only = Visible(call, database, session), asked = call.Query("user", 0);
  const int64_t limit = std::clamp<int64_t>(call.Query("limit", ReadAtOnce), 1, MostEventsRead);
  const std::string sys = call.Query("sys"), after = call.Query("after");  // a time and an id
  const std::string time = after.substr(0, after.find(' ')), id = after.substr(std::min(time.size() + 1, after.size()));
  JsonList events;
  int64_t count = 0;
  Rows rows = database.Ask(
      "SELECT content, coalesce(content ->> 'at', ''), id FROM sessionEvents WHERE session = ?1"
      " AND ?2 IN ('', content ->> 'sys') AND ?3 IN (0, content ->> 'user')"
      " AND coalesce(content ->> 'at', '') >= ?4 AND (coalesce(content ->> 'at', '') > ?4 OR id > ?5)"
      " ORDER BY coalesce(content ->> 'at', ''), id LIMIT ?6",
      session.id, sys, only ? only : asked, time, id, limit);
  std::string last;
  size_t bytes = 0;
  while (bytes < LargestPage && rows.Next()) {
    bytes += rows.Text(0).size();
    events.Add(rows.Text(0));
    last = std::string(rows.Text(1)) + " " + std::string(rows.Text(2));
    ++count;
  }
  Json answer{{"success", true}, {"error", nullptr}};
  if (count == limit || bytes >= LargestPage) answer["after"] = last;
  return Reply::Text(With(answer, "data", events.Whole()));
}

// Everything kept of one player, with which he goes on when he comes back.
HttpResponse Player(Call& call, Database& database) {
  const Session session = Find(call, database);
  const int64_t only = Visible(call, database, session), person = call.Number(1);
  if (only && only != person) throw Refusal{403, "forbidden", "These are somebody else's results."};
  const Json players = PlayersOf(database, session.id, person);
  if (players.empty()) throw Refusal{404, "not_found", "This person was not in the session."};
  return Reply::Data(players[0]);
}

}  // namespace

void KeepWhatWasLeft(Storage& storage, const std::string& room, int64_t person, const RoomTable& values) {
  Json held = Json::object();
  for (const auto& [key, value] : values) {
    const std::string* text = value.As<std::string>();
    if (key.text() && text) held[*key.text()] = *text;
  }
  storage.Later([room, person, text = held.empty() ? std::string() : WriteJson(held)](Database& database) {
    database.Run(
        "INSERT INTO sessionPlayers (session, person, held) SELECT id, ?2, nullif(?3, '') FROM sessions"
        " WHERE room = ?1 AND ended IS NULL ORDER BY began DESC LIMIT 1"
        " ON CONFLICT (session, person) DO UPDATE SET held = excluded.held",
        room, person, text);
  });
}

SessionPlace SessionToAddTo(const Call& call, Database& database) {
  const Session session = FindToAdd(call, database);
  return {session.id, session.scene, Leads(call, database, session)};
}

SessionPlace SessionToRead(const Call& call, Database& database) {
  const Session session = Find(call, database);
  const bool leads = Leads(call, database, session);
  if (!leads && !Took(database, session.id, call.person.id))
    throw Refusal{403, "forbidden", "You were not in this session."};
  return {session.id, session.scene, leads};
}

bool LeadsSession(const Call& call, Database& database, int64_t scene, const std::string& session) {
  if (IsLeader(database, call.person.id, scene)) return true;
  if (!session.empty()) return HostsByRole(database, call.person.id, session);
  const std::optional<WhatIsHere> here = call.backend.around(call.person.id);
  return here && here->scene == scene &&
         database
             .Ask(
                 "SELECT 1 FROM sessionPlayers JOIN sessions ON sessions.id = session"
                 " WHERE scene = ? AND ended IS NULL AND person = ? AND state ->> 'host'",
                 scene, call.person.id)
             .Next();
}

void AddSessions(Backend& backend) {
  backend.storage.Keep("sessions", SessionTables);
  backend.storage.Keep("sessionDeciders", DeciderTables);
  backend.storage.Keep("sessionAnswered", AnsweredTables);
  backend.storage.Keep("sessionTeams", TeamTables);
  backend.storage.Keep("sessionLaunches", LaunchTables);
  backend.storageUse.Count("SELECT sum(told) FROM sessionPlayers WHERE person = ?");
  backend.routes.Writes("POST /Sessions/open", Open);
  backend.routes.Writes("POST /Sessions/events/{}", KeepEvents, ReadEvents);
  backend.routes.Writes("POST /Sessions/players/{}", KeepPlayers, [](Call& call) { call.CheckRoom(); });
  backend.routes.Writes("POST /Sessions/end/{}", End);
  backend.routes.Reads("GET /Sessions/list", List);
  backend.routes.Reads("GET /Sessions/get/{}", GetSession, Routes::Large);
  backend.routes.Reads("GET /Sessions/events/{}", SessionEvents, Routes::Large);
  backend.routes.Reads("GET /Sessions/player/{}/{}", Player);
}
