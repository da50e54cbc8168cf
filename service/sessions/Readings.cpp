/*
 * Keeps how far people have read the documents of a space, in one row for each person and session.
 * Keep merges what a program sends into that row, and GetReadings returns it together with the row
 * from the person's last other session in the same scene. People report for themselves, and who
 * leads the session may also look at others.
 */
#include "base/words/Dates.h"
#include "rooms/notebooks/DocReading.h"
#include "service/routing/Backend.h"
#include "service/sessions/Sessions.h"

namespace {

constexpr size_t LargestReadings = 1 << 20;  // bytes; of one person in a session

constexpr const char* ReadingTables[] = {
    R"(CREATE TABLE readings (  -- how far people read the documents of a space
         session TEXT NOT NULL REFERENCES sessions ON DELETE CASCADE, person INTEGER NOT NULL, scene INTEGER NOT NULL,
         edited INTEGER NOT NULL, content TEXT NOT NULL, PRIMARY KEY (session, person)) WITHOUT ROWID;
       CREATE INDEX readingsOfPerson ON readings (person, scene, edited);)"};

// Somebody without a row, or with one that can't be parsed, starts from default readings.
DocReadings ReadIn(Database& database, const std::string& session, int64_t person) {
  Rows rows = database.Ask("SELECT content FROM readings WHERE session = ? AND person = ?", session, person);
  return rows.Next() ? DocReadings::Read(ReadJson(rows.Text(0)).OrDefault()) : DocReadings();
}

HttpResponse Keep(Call& call, Database& database) {
  const SessionPlace place = SessionToAddTo(call, database);
  if (ToNumber(call.parts[1]) != call.person.id)
    throw Refusal{403, "forbidden", "Only people themselves say what they have read."};
  DocReadings all = ReadIn(database, place.id, call.person.id);
  // Merged rather than replaced, so a program may send just the documents that have changed. The
  // limit below is for the sum, not for one request.
  all.Merge(DocReadings::Read(PartOf(call.body, "docs")));
  const std::string content = WriteJson(all.Write());
  if (content.size() > LargestReadings) throw Refusal{413, "too_large", "Nobody reads so much in one session."};
  database.Run("INSERT OR REPLACE INTO readings VALUES (?, ?, ?, ?, ?)", place.id, call.person.id, place.scene,
               Dates::WholeSeconds(Dates::Now()), content);
  return Reply::Done();
}

// One goes on from one's last session in the scene. What was read in this one before anybody asked doesn't hide that.
HttpResponse GetReadings(Call& call, Database& database) {
  const SessionPlace place = SessionToRead(call, database);
  const int64_t person = ToNumber(call.parts[1]);
  if (!place.leads && person != call.person.id)
    throw Refusal{403, "forbidden", "Only hosts see what others have read."};
  DocReadings all = ReadIn(database, place.id, person);
  if (call.Query("only") != "session") {
    // Newest by `edited`, which Keep sets at each save: the session in which he read last, not the
    // one that began last. With only=session this is left out.
    Rows rows = database.Ask(
        "SELECT content FROM readings WHERE scene = ? AND person = ? AND session <> ? ORDER BY edited DESC LIMIT 1",
        place.scene, person, place.id);
    if (rows.Next()) all.Merge(DocReadings::Read(ReadJson(rows.Text(0)).OrDefault()));
  }
  return Reply::Data({{"docs", all.Write()}});
}

}  // namespace

void AddReadings(Backend& backend) {
  backend.storage.Keep("readings", ReadingTables);
  backend.routes.Writes("POST /Sessions/reading/{}/{}", Keep);
  backend.routes.Reads("GET /Sessions/reading/{}/{}", GetReadings);
}
