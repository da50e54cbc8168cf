// Results of one document in all sessions: the answers to a quiz, for the people who hosted them.
#include <algorithm>

#include "service/accounts/StockWords.h"
#include "service/routing/Backend.h"
#include "service/sessions/Sessions.h"
#include "service/spaces/Rights.h"

namespace {

constexpr int64_t MostRead = 500;  // in a page

// SQLite uses an index on an expression if the query has the same expression. So these have to
// stay in step with Events, which filters and sorts by the first, and with HostedScenes, which
// looks up sessions by the second.
constexpr const char* Indexes[] = {
    "CREATE INDEX sessionEventsByDocument ON sessionEvents"
    " (content ->> 'sys', content ->> 'ref', coalesce(content ->> 'at', ''), id)",
    "CREATE INDEX sessionsByDocument ON sessionEvents (content ->> 'sys', content ->> 'ref', session)"};

constexpr std::string_view OfDocument =
    " FROM sessionEvents AS e JOIN sessions AS s ON s.id = e.session"
    " WHERE e.content ->> 'sys' = ?1 AND e.content ->> 'ref' = ?2";

// The scenes where it happened, as far as the asker hosts them: "[7,12]".
std::string HostedScenes(const Call& call, Database& database, const std::string& sys, const std::string& ref) {
  Json scenes = Json::array();
  // Tells two empty lists apart: where nothing has happened yet the answer is an empty page, and
  // where it happened in scenes that the asker doesn't host it is a refusal.
  bool any = false;
  Rows rows = database.Ask(
      "SELECT DISTINCT scene FROM sessions WHERE id IN (SELECT DISTINCT session FROM sessionEvents"
      " WHERE content ->> 'sys' = ? AND content ->> 'ref' = ?)",
      sys, ref);
  while (rows.Next()) {
    any = true;
    try {
      // This goes by the rights to the scene. Being host within a single session, which
      // LeadsSession accepts, isn't enough.
      if (SceneToFind(database, call.person, rows.Number(0)).leads()) scenes.push_back(rows.Number(0));
    } catch (const Refusal&) {
      // A scene that somebody else has to himself.
    }
  }
  if (any && scenes.empty()) throw Refusal{403, "forbidden", "Only who hosts a session sees its results."};
  return WriteJson(scenes);
}

// The newest first. Each says in which session and scene it happened, and who did it.
HttpResponse Events(Call& call, Database& database) {
  const std::string sys = call.Query("sys"), ref = call.Query("ref");
  if (sys.empty() || ref.empty()) throw Refusal{400, "unreadable", "The request doesn't say what it asks about."};
  const int64_t limit = std::clamp<int64_t>(call.Query("limit", MostRead), 1, MostRead);
  const int64_t page = std::max<int64_t>(call.Query("page", 1), 1);
  const std::string scenes = HostedScenes(call, database, sys, ref), after = call.Query("after");  // a time and an id
  // "2026-03-01T10:00:00Z ab12" splits at the space. Without a space all of it is the time, and
  // min() keeps substr within the text, so the id is empty.
  const std::string time = after.substr(0, after.find(' ')), id = after.substr(std::min(time.size() + 1, after.size()));
  Json events = Json::array();
  // `after` goes before `page`: with it the offset is 0. Without it, page 3 with a limit of 50
  // skips 100. Events of the same time are ordered by id, so a page can end between them.
  Rows rows = database.Ask(
      "SELECT e.content, e.session, s.scene,"
      " (SELECT title FROM scenes WHERE id = s.scene), (SELECT trim(coalesce(first, '') || ' ' || coalesce(last, '')) "
      "FROM people"
      " WHERE people.id = e.content ->> 'user'), coalesce(e.content ->> 'at', ''), e.id" +
          std::string(OfDocument) +
          " AND s.scene IN (SELECT value FROM json_each(?3))"
          " AND (?6 = '' OR coalesce(e.content ->> 'at', '') < ?7 OR (coalesce(e.content ->> 'at', '') = ?7 AND e.id < "
          "?8))"
          " ORDER BY coalesce(e.content ->> 'at', '') DESC, e.id DESC LIMIT ?4 OFFSET ?5",
      sys, ref, scenes, limit, after.empty() ? (page - 1) * limit : 0, after, time, id);
  const StockWords words(call, StockWords::Spaces);
  std::string last;
  size_t bytes = 0;
  // The size is tested before the next row is taken, so the row that passes the limit is still in
  // the answer and `last` names it.
  while (bytes < LargestPage && rows.Next()) {
    bytes += rows.Text(0).size();
    last = std::string(rows.Text(5)) + " " + std::string(rows.Text(6));
    Json event = ReadJson(rows.Text(0)).OrDefault();
    event["sessionId"] = rows.Text(1);
    event["sceneId"] = rows.Number(2);
    event["sceneName"] = words(rows.Text(3));
    if (!rows.Empty(4)) event["name"] = rows.Text(4);
    events.push_back(std::move(event));
  }
  Json answer{{"success", true}, {"error", nullptr}};
  // Counted before the events are moved away. A page that is exactly full gets an "after" even if
  // nothing follows; the next one is then empty.
  if (std::ssize(events) == limit || bytes >= LargestPage) answer["after"] = last;
  answer["data"] = std::move(events);
  return Reply::Whole(answer);
}

}  // namespace

void AddResults(Backend& backend) {
  backend.storage.Keep("sessionResults", Indexes);
  backend.routes.Reads("GET /Results/events", Events, Routes::Large);
}
