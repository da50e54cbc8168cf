/*
 * Keeps notebooks and their photos, and serves them to the people who share them. A notebook isn't
 * stored whole: each person has a row with what he wrote in it, and BookAt merges a team's rows
 * when somebody reads. A change goes through Keep, which parses it, stores a photo's file and
 * merges ahead with Merged, then checks the rights and saves through Add in one write; Add also
 * tells the devices concerned. A Place names a notebook of a session or one kept with a scene, and
 * IsKept decides which table is used.
 */
#include <array>
#include <mutex>

#include "base/Random.h"
#include "base/Text.h"
#include "base/data/Base64.h"
#include "rooms/notebooks/Notebook.h"
#include "service/net/Links.h"
#include "service/routing/Backend.h"
#include "service/sessions/Sessions.h"
#include "service/spaces/Rights.h"

namespace {

// 2 MiB for what one person has written in one notebook, and 1.5 MiB for a photo after decoding.
constexpr size_t Largest = 2 << 20, LargestPhoto = 3 << 19;  // bytes; of one person
constexpr size_t MostChanges = 200, MostEntries = 2000;      // in a request
constexpr int64_t MostStrangeTeams = 3;                      // see MayWriteFor
constexpr int64_t MostPhotos = 200, MostKeptPhotos = 1000;   // of one person: in a session, or in all of a scene
constexpr std::string_view Team = "team-";

// Everybody writes only a part of his own. A team's notebook is what those wrote who are in that team or were: what
// somebody else sends for it never counts. A notebook that goes on from session to session belongs to the scene.
constexpr const char* NotebookTables[] = {
    R"(CREATE TABLE notebooks (
         session TEXT NOT NULL REFERENCES sessions ON DELETE CASCADE, owner TEXT NOT NULL, person INTEGER NOT NULL,
         content TEXT NOT NULL, PRIMARY KEY (session, owner, person));
       CREATE TABLE keptNotebooks (
         scene INTEGER NOT NULL REFERENCES scenes ON DELETE CASCADE, person INTEGER NOT NULL,
         content TEXT NOT NULL, PRIMARY KEY (scene, person));
       CREATE TABLE notebookPhotos (
         id TEXT PRIMARY KEY, session TEXT REFERENCES sessions ON DELETE CASCADE,
         scene INTEGER NOT NULL REFERENCES scenes ON DELETE CASCADE, owner TEXT NOT NULL, person INTEGER NOT NULL,
         link TEXT NOT NULL) WITHOUT ROWID;
       CREATE INDEX photosOfPerson ON notebookPhotos (person, scene);)",
    R"(ALTER TABLE notebooks ADD COLUMN bytes INTEGER NOT NULL DEFAULT 0;
       ALTER TABLE keptNotebooks ADD COLUMN bytes INTEGER NOT NULL DEFAULT 0;
       UPDATE notebooks SET bytes = length(CAST(content AS BLOB));
       UPDATE keptNotebooks SET bytes = length(CAST(content AS BLOB));
       CREATE INDEX notebooksOfPerson ON notebooks (person, bytes);
       CREATE INDEX keptNotebooksOfPerson ON keptNotebooks (person, bytes);)"};

// A notebook of a session, or the one that somebody keeps with a scene.
struct Place {
  SessionPlace session;  // no id: kept with the scene
  std::string owner;     // an account, or "team-red"
  bool IsKept() const { return session.id.empty(); }
  std::string Name() const { return (IsKept() ? std::to_string(session.scene) : session.id) + "/" + owner; }
};

// Asks who is in the team now, where BookAt asks who ever was. The owner has to begin with
// "team-": from "team-red" the query gets "red".
bool IsIn(Database& database, const std::string& session, int64_t person, std::string_view owner) {
  return database
      .Ask("SELECT 1 FROM sessionTeams WHERE session = ? AND person = ? AND team = ?", session, person,
           owner.substr(Team.size()))
      .Next();
}

bool Owns(const Call& call, Database& database, const Place& place) {
  if (place.owner.starts_with(Team)) return IsIn(database, place.session.id, call.person.id, place.owner);
  return ToNumber(place.owner) == call.person.id;
}

bool IsKeptRoute(const Call& call) { return call.request.path.find("/keptNotebook/") != std::string::npos; }

// In a session, SessionToAddTo or SessionToRead refuses people who have no part in it. A kept
// notebook has no session to ask about, so it goes by the rights to enter the scene.
Place PlaceOf(const Call& call, Database& database, bool write) {
  if (!IsKeptRoute(call))
    return {write ? SessionToAddTo(call, database) : SessionToRead(call, database), call.parts[1]};
  const SceneRights rights = SceneToEnter(database, call.person, call.Number(0));
  return {{.scene = rights.scene, .leads = LeadsSession(call, database, rights.scene, "")}, call.parts[1]};
}

// Unreadable content counts as an empty notebook here. That does for showing it; Merged reads
// strictly, since it would write over what it couldn't read.
Notebook ReadBook(std::string_view content) { return Record::Read<Notebook>(std::string(content)).OrDefault(); }

std::string WrittenBy(Database& database, const Place& place, int64_t person) {
  Rows rows = place.IsKept()
                  ? database.Ask("SELECT content FROM keptNotebooks WHERE scene = ? AND person = ?",
                                 place.session.scene, person)
                  : database.Ask("SELECT content FROM notebooks WHERE session = ? AND owner = ? AND person = ?",
                                 place.session.id, place.owner, person);
  return rows.Next() ? std::string(rows.Text(0)) : std::string();
}

// A team's rows are merged in the order of the persons' numbers, so the result doesn't depend on
// how the database finds them. Of a personal notebook just the owner's own row is read.
Notebook BookAt(Database& database, const Place& place) {
  if (!place.owner.starts_with(Team)) return ReadBook(WrittenBy(database, place, ToNumber(place.owner)));
  Notebook whole;
  const std::string team = place.owner.substr(Team.size());
  Rows rows = database.Ask(
      "SELECT content FROM notebooks JOIN sessionTeamsEver USING (session, person)"
      " WHERE session = ? AND owner = ? AND team = ? ORDER BY person",
      place.session.id, place.owner, team);
  while (rows.Next()) whole.Merge(ReadBook(rows.Text(0)));
  return whole;
}

// A notebook before and after a change. Merging a large one takes a while, so it is done before the write.
struct Merged {
  std::string before, after;
  Merged(std::string written, const Notebook& change) : before(std::move(written)) {
    Notebook mine;
    if (!before.empty()) {
      Reading<Notebook> read = Record::Read<Notebook>(before);
      // Nothing takes its place. The change waits on the device that sent it.
      if (!read) throw Refusal{503, "unreadable", "What stands in this notebook can't be read: " + read.why};
      mine = *std::move(read);
    }
    mine.Merge(change);
    after = Record::Write(mine);
    // Measured after merging, so even a small change is refused where the notebook is nearly full.
    if (after.size() > Largest) throw Refusal{413, "too_large", "This notebook is full."};
  }
};

// The service may hear of somebody's new team only after what he notes there; but nobody fills notebooks of teams that
// he makes up.
void CheckMayWriteFor(Database& database, const Place& place, int64_t person) {
  // Counts the notebooks that this person has begun for other teams he was never in. SQL counts
  // characters from 1, so substr(owner, 6) turns "team-red" into "red". The notebook in question
  // is left out: with three such begun a fourth is refused, while those three still take changes,
  // as each sees two others.
  Rows others = database.Ask(
      "SELECT count(*) FROM notebooks WHERE session = ?1 AND person = ?2 AND owner LIKE 'team-%' AND owner <> ?3"
      " AND substr(owner, 6) NOT IN (SELECT team FROM sessionTeamsEver WHERE session = ?1 AND person = ?2)",
      place.session.id, person, place.owner);
  others.Next();
  const bool isIn = database
                        .Ask("SELECT 1 FROM sessionTeamsEver WHERE session = ? AND person = ? AND team = ?",
                             place.session.id, person, std::string_view(place.owner).substr(Team.size()))
                        .Next();
  if (!isIn && others.Number(0) >= MostStrangeTeams)
    throw Refusal{403, "forbidden", "This is the notebook of another team."};
}

void Add(Call& call, Database& database, const Place& place, const Notebook& change, const Merged& merged) {
  std::string written = WrittenBy(database, place, call.person.id);
  // If his row is still what the merge began with, the prepared result is used. Otherwise the
  // change is merged again into what stands there now, so nothing written in between is lost.
  const std::string content = written == merged.before ? merged.after : Merged(std::move(written), change).after;
  if (place.IsKept())
    database.Run("INSERT OR REPLACE INTO keptNotebooks VALUES (?, ?, ?, ?)", place.session.scene, call.person.id,
                 content, std::ssize(content));
  else
    database.Run("INSERT OR REPLACE INTO notebooks VALUES (?, ?, ?, ?, ?)", place.session.id, place.owner,
                 call.person.id, content, std::ssize(content));
  // All who share it hear it, on each of their devices.
  Json news{{"place", place.Name()}, {"change", Record::ToTree(change)}};
  // It would wait in memory for each device that reads slowly. Without a change they look for themselves.
  constexpr size_t LargestNews = 64 << 10;
  if (WriteJson(news).size() > LargestNews) news["change"] = Json::object();
  if (!place.owner.starts_with(Team)) return call.Tell(call.person.id, "notebook.changed", news);
  // What somebody notes for a team he isn't in is stored but not announced; BookAt shows it to the
  // team once he has been in it.
  if (!Owns(call, database, place)) return;
  const std::string team = place.owner.substr(Team.size());
  Rows people = database.Ask("SELECT person FROM sessionTeams WHERE session = ? AND team = ?", place.session.id, team);
  while (people.Next()) call.Tell(people.Number(0), "notebook.changed", news);
}

Notebook ChangesIn(const Call& call) {
  const Json& list = PartOf(call.body, "changes");
  if (!list.is_array() || list.size() > MostChanges)
    throw Refusal{400, "unreadable", "The request has no changes that a notebook could take."};
  Notebook all;
  size_t entries = 0;
  for (const Json& change : list) {
    const Reading<Notebook> read = Record::Read<Notebook>(change);
    if (!read) throw Refusal{400, "unreadable", "This is no change of a notebook: " + read.why};
    // Added up over the whole request, before merging: with 11 entries in each change the 182nd
    // stops it, at 2002.
    if ((entries += read->Size()) > MostEntries) throw Refusal{413, "too_large", "These are too many changes at once."};
    all.Merge(*read);
  }
  return all;
}

// A photo comes after the notebook's entry for it, which then names the picture.
void KeepPhoto(const Call& call, Database& database, const Place& place, const std::string& link,
               const std::string& id) {
  const int64_t there = [&] {
    // IS also matches null with null, which = doesn't. So an empty session id counts the photos
    // kept with the scene, and any other those of that session, whichever notebook they are in.
    Rows rows =
        database.Ask("SELECT count(*) FROM notebookPhotos WHERE person = ? AND scene = ? AND session IS nullif(?, '')",
                     call.person.id, place.session.scene, place.session.id);
    return rows.Next() ? rows.Number(0) : 0;
  }();
  if (there >= (place.IsKept() ? MostKeptPhotos : MostPhotos))
    throw Refusal{413, "too_many", "This notebook takes no more photos."};
  database.Run("INSERT INTO notebookPhotos VALUES (?, nullif(?, ''), ?, ?, ?, ?)", id, place.session.id,
               place.session.scene, place.owner, call.person.id, link);
}

HttpResponse Keep(Call& call) {
  call.CheckRoom();
  std::string link;
  // The picture gets an id of its own, by which Photo finds it; the id from the request names the
  // entry in the notebook.
  const std::string photo = Secure::HexId();
  Notebook change;
  if (TextOf(call.body, "photo").empty()) {
    change = ChangesIn(call);
  } else {
    const std::vector<uint8_t> jpeg = Base64::Decode(TextOf(call.body, "jpeg"));
    // The size is tested first, so that there are two bytes to look at. FF D8 is how a JPEG file
    // begins.
    if (jpeg.size() < 4 || jpeg.size() > LargestPhoto || jpeg[0] != 0xFF || jpeg[1] != 0xD8)
      throw Refusal{400, "unreadable", "This is no photo."};
    link = call.Keep({.name = "photo.jpg", .bytes = {reinterpret_cast<const char*>(jpeg.data()), jpeg.size()}});
    change.photos.push_back({.id = TextOf(call.body, "photo"), .file = photo});
  }
  // One after the other for each person, so that nobody else changes it between this and the write.
  static std::array<std::mutex, 64> turns;
  // Held until the function returns, so it covers the read, the merge and the write. Persons 7 and
  // 71 share a lock, since both leave 7 when divided by 64; that costs them a wait and nothing
  // else.
  const std::lock_guard turn(turns[static_cast<size_t>(call.person.id) % turns.size()]);
  // No rights are checked for this place: it serves to read the asker's own part, and the write
  // below works with the one from PlaceOf. In a session the scene number here means nothing, but
  // WrittenBy then goes by session, owner and person.
  const Place asked{{.id = IsKeptRoute(call) ? "" : call.parts[0], .scene = call.Number(0)}, call.parts[1]};
  const Merged merged(
      call.backend.storage.Read([&](Database& database) { return WrittenBy(database, asked, call.person.id); }),
      change);
  return call.Write([&](Database& database) {
    const Place place = PlaceOf(call, database, true);
    // Leading a session doesn't help here: leaders may read a personal notebook of somebody else,
    // but not write in it.
    if (!place.owner.starts_with(Team) && !Owns(call, database, place))
      throw Refusal{403, "forbidden", "This is somebody else's notebook."};
    if (place.owner.starts_with(Team)) CheckMayWriteFor(database, place, call.person.id);
    if (!link.empty()) KeepPhoto(call, database, place, link, photo);
    Add(call, database, place, change, merged);
    return Reply::Done();
  });
}

HttpResponse Get(Call& call, Database& database) {
  const Place place = PlaceOf(call, database, false);
  // Owns goes by the present team, so who has changed teams no longer reads the old team's
  // notebook, though his notes stay in it.
  if (!place.session.leads && !Owns(call, database, place))
    throw Refusal{403, "forbidden", "This is somebody else's notebook."};
  return Reply::Data({{"notebook", Record::ToTree(BookAt(database, place))}});
}

HttpResponse Photo(Call& call, Database& database) {
  Rows rows =
      database.Ask("SELECT coalesce(session, ''), scene, owner, link FROM notebookPhotos WHERE id = ?", call.parts[0]);
  if (!rows.Next()) throw Refusal{404, "not_found", "There is no such photo."};
  const Place place{{.id = std::string(rows.Text(0)), .scene = rows.Number(1)}, std::string(rows.Text(2))};
  if (!Owns(call, database, place) && !LeadsSession(call, database, place.session.scene, place.session.id))
    throw Refusal{403, "forbidden", "This photo is in somebody else's notebook."};
  const std::string link(rows.Text(3));
  const auto file = call.backend.files.Find(link.substr(std::strlen(Links::Here)));
  if (!file) throw Refusal{404, "not_found", "There is no such photo."};
  // nosniff keeps a browser from taking the bytes for something other than the JPEG they are sent
  // as.
  return {.type = "image/jpeg", .headers = {{"X-Content-Type-Options", "nosniff"}}, .file = file};
}

}  // namespace

void AddNotebooks(Backend& backend) {
  backend.storage.Keep("notebooks", NotebookTables);
  // Add stores `bytes` beside the content, so these sums don't have to read the notebooks
  // themselves.
  backend.storageUse.Count("SELECT sum(bytes) FROM notebooks WHERE person = ?");
  backend.storageUse.Count("SELECT sum(bytes) FROM keptNotebooks WHERE person = ?");
  // Keep gets no database from the route: it opens a read, merges, and then opens the write by
  // itself.
  backend.routes.Works("POST /Sessions/notebook/{}/{}", Keep);
  backend.routes.Works("POST /Sessions/keptNotebook/{}/{}", Keep);
  backend.routes.Reads("GET /Sessions/notebook/{}/{}", Get);
  backend.routes.Reads("GET /Sessions/keptNotebook/{}/{}", Get);
  backend.routes.Reads("GET /Sessions/file/{}", Photo);
}
