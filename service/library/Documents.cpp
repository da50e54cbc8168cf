#include <set>

#include "base/Random.h"
#include "base/data/GZip.h"
#include "base/words/Dates.h"
#include "service/library/Library.h"
#include "service/routing/Backend.h"
#include "service/spaces/Rights.h"
#include "service/spaces/ShownDocuments.h"
#include "service/storage/DocumentNames.h"
#include "service/storage/FileNames.h"
#include "service/storage/LaidOver.h"

namespace {

// A version stays readable as long as somebody may ask for it: see OldVersions.cpp.
constexpr const char* DocumentTables[] = {
    R"(CREATE TABLE documents (
         id INTEGER PRIMARY KEY AUTOINCREMENT, owner INTEGER NOT NULL, kind TEXT NOT NULL, version INTEGER NOT NULL,
         header TEXT NOT NULL);
       CREATE INDEX documentsOfOwner ON documents (owner, kind, id);
       CREATE TABLE documentVersions (
         document INTEGER NOT NULL REFERENCES documents ON DELETE CASCADE, version INTEGER NOT NULL,
         content TEXT NOT NULL, PRIMARY KEY (document, version));
       CREATE TABLE uses (  -- what a scene or a document uses: "quizzes:12"
         user TEXT NOT NULL, reference TEXT NOT NULL, PRIMARY KEY (user, reference)) WITHOUT ROWID;
       CREATE INDEX usesOfReference ON uses (reference);)",
    // A document has a name that nobody can guess, and lists begin with what was edited last. `made` is what its maker
    // called the request that made it.
    R"(ALTER TABLE documents ADD COLUMN name TEXT;
       ALTER TABLE documents ADD COLUMN made TEXT;
       ALTER TABLE documents ADD COLUMN edited INTEGER NOT NULL DEFAULT 0;
       UPDATE documents SET name = id, edited = id;
       CREATE UNIQUE INDEX documentsByName ON documents (name);
       CREATE UNIQUE INDEX documentsByRequest ON documents (owner, kind, made);
       CREATE INDEX documentsByEdit ON documents (owner, kind, edited);)",
    // Its owner has deleted it, but scenes still use it. `dropped` says when one did last, in seconds.
    R"(ALTER TABLE documents ADD COLUMN dropped INTEGER;
       CREATE INDEX documentsDropped ON documents (dropped) WHERE dropped IS NOT NULL;)",
    // When each version was saved, in seconds; 0: before anybody noted it.
    R"(ALTER TABLE documentVersions ADD COLUMN at INTEGER NOT NULL DEFAULT 0;
       CREATE INDEX documentVersionsByTime ON documentVersions (document, at, version);)",
    // The scenes of others in which its owner wrote it, while they made these together.
    R"(CREATE TABLE writtenIn (
         document INTEGER NOT NULL REFERENCES documents ON DELETE CASCADE, scene INTEGER NOT NULL,
         PRIMARY KEY (document, scene)) WITHOUT ROWID;)"};

std::string Reference(std::string_view kind, std::string_view name) {
  return std::string(kind) + ":" + std::string(name);
}

// Scripts recognise what they use by how its name begins.
std::string NewName(std::string_view kind) {
  constexpr std::pair<std::string_view, std::string_view> Beginnings[]{
      {"quizzes", "q_"}, {"dialogues", "d_"}, {"characters", "c_"}, {"items", "item_"}, {"documents", "doc_"}};
  auto known = std::ranges::find(Beginnings, kind, &std::pair<std::string_view, std::string_view>::first);
  std::string name(known == std::end(Beginnings) ? "lib_" : known->second);
  constexpr std::string_view Letters = "abcdefghijkmnpqrstuvwxyz23456789";
  for (char byte : Secure::Bytes(16)) name += Letters[static_cast<uint8_t>(byte) % Letters.size()];
  return name;
}

// Versions are many and alike. Older ones are still plain text.
std::string Unpacked(std::string_view content) {
  if (!content.starts_with('\x1f')) return std::string(content);
  std::optional<std::string> whole = GZip::Unpack(content);
  if (!whole) throw std::runtime_error("a version of a document is damaged");
  return *std::move(whole);
}

constexpr size_t MostUses = 5000;

void KeepUses(Database& database, const std::string& user, const Json& body) {
  auto uses = body.find("uses");
  if (uses != body.end() && uses->size() > MostUses) throw Refusal{400, "too_many", "This uses too many documents."};
  database.Run("DELETE FROM uses WHERE user = ?", user);
  if (uses == body.end() || !uses->is_array()) return;
  for (const Json& use : *uses) {
    if (!use.is_string()) continue;
    std::string reference = use.get<std::string>();
    reference.resize(std::min(reference.size(), reference.find('@')));  // whichever version
    if (reference == user) continue;                                    // what uses itself could never be deleted
    const size_t colon = std::min(reference.find(':'), reference.size());
    database.Run("INSERT OR IGNORE INTO uses SELECT ?, ? FROM documents WHERE kind = ? AND name = ?", user, reference,
                 std::string_view(reference).substr(0, colon),
                 std::string_view(reference).substr(std::min(colon + 1, reference.size())));
  }
}

// False when there is none. It may be megabytes: they are copied once. In place of an old version that has gone comes
// the next one.
bool Append(std::string& answer, Database& database, std::string_view kind, std::string_view name, int64_t version) {
  Rows rows = database.Ask(
      "SELECT documentVersions.version, content, (SELECT username FROM people WHERE people.id = owner)"
      " FROM documents JOIN documentVersions ON document = id"
      " WHERE kind = ? AND name = ? AND documentVersions.version = iif(?3 = 0, documents.version,"
      " (SELECT min(kept.version) FROM documentVersions AS kept WHERE kept.document = id AND kept.version >= ?3))",
      kind, name, version);
  if (!rows.Next()) return false;
  const std::string content = Unpacked(rows.Text(1));
  std::string head = WriteJson({{"id", name}, {"version", rows.Number(0)}, {"owner", rows.Text(2)}});
  head.pop_back();
  constexpr size_t Around = 64;  // what encloses it
  answer.reserve(answer.size() + head.size() + content.size() + Around);
  answer.append(head).append(",\"content\":").append(content).append("}");
  return true;
}

// Empty when there is none.
std::string Document(Database& database, std::string_view kind, std::string_view name, int64_t version) {
  std::string document;
  Append(document, database, kind, name, version);
  return document;
}

// The documents that were edited last come first. For the next part, the program sends the last one as `before`.
HttpResponse ListDocuments(Call& call, Database& database) {
  const std::string& kind = call.parts[0];
  const int64_t limit = std::clamp<int64_t>(call.Query("limit", 100), 1, 1000), before = call.Query("before", 0);
  Json items = Json::array();
  Rows rows = database.Ask(
      "SELECT name, version, header, edited FROM documents WHERE owner = ?1 AND kind = ?2 AND (?3 = 0 OR edited < ?3)"
      " AND dropped IS NULL ORDER BY edited DESC LIMIT ?4",
      call.person.id, kind, before, limit);
  int64_t last = 0;
  while (rows.Next()) {
    Json item{{"id", rows.Text(0)}, {"version", rows.Number(1)}};
    item.update(ReadJson(rows.Text(2)).OrDefault());
    items.push_back(std::move(item));
    last = rows.Number(3);
  }
  // The laboratory's kinds are asked for as a bare list.
  if (kind == "kits" || kind == "substances" || kind == "reactions") return Reply::Data(std::move(items));
  Json data{{"items", std::move(items)}};
  if (data["items"].size() == static_cast<size_t>(limit)) data["before"] = last;
  return Reply::Data(std::move(data));
}

// Each once, and as many as fit into an answer; `left` names those to ask for next.
HttpResponse Batch(Call& call, Database& database) {
  constexpr size_t Largest = 8 << 20;
  std::string answer = R"({"success":true,"error":null,"data":{"items":[)";  // written once: it may be large
  const size_t none = answer.size();
  Json left = Json::array();
  std::set<std::string> asked;
  for (const Json& each : PartOf(call.body, "refs")) {
    const std::string reference = each.is_string() ? each.get<std::string>() : "";
    if (!asked.insert(reference).second) continue;
    if (answer.size() >= Largest) {
      left.push_back(reference);
      continue;
    }
    const size_t colon = std::min(reference.find(':'), reference.size());
    const size_t before = answer.size();
    if (before > none) answer += ',';
    if (!Append(answer, database, std::string_view(reference).substr(0, colon),
                std::string_view(reference).substr(std::min(colon + 1, reference.size())), 0))
      answer.resize(before);
  }
  answer += "]";
  if (!left.empty()) answer.append(",\"left\":").append(WriteJson(left));
  answer += "}}";
  return Reply::Text(std::move(answer));
}

HttpResponse GetDocument(Call& call, Database& database) {
  std::string answer = R"({"success":true,"error":null,"data":)";
  if (!Append(answer, database, call.parts[0], call.parts[1], call.parts.size() > 2 ? call.Number(2) : 0))
    throw Refusal{404, "not_found", "This document is gone."};
  answer += "}";
  return Reply::Text(std::move(answer));
}

struct Held {
  int64_t id, version;
};

struct Packed {
  std::string header, content;
  std::set<int64_t> shows;  // documents with pages
  std::set<std::string> files;
  int64_t scene = 0;   // in which its writer is
  int64_t helped = 0;  // the version whose owner lets others change it
};

// Whether somebody edits a scene with a document. A scene of anybody else than its owner counts only if the owner wrote
// the document there: what else it uses, its maker alone says.
bool MakesSceneWith(Call& call, Database& database) {
  return database
      .Ask(
          "SELECT 1 FROM documents JOIN uses ON reference = documents.kind || ':' || name"
          " JOIN scenes ON user = 'scene:' || scenes.id JOIN spaces ON spaces.id = scenes.space"
          " LEFT JOIN sceneRights AS mine ON mine.scene = scenes.id AND mine.person = ?3"
          " WHERE documents.kind = ?1 AND name = ?2 AND (spaces.owner = ?3 OR mine.editScene)"
          " AND (spaces.owner = documents.owner OR EXISTS (SELECT 1 FROM writtenIn JOIN sceneRights USING (scene)"
          " WHERE document = documents.id AND scene = scenes.id AND person = documents.owner AND editScene))",
          call.parts[0], call.parts[1], call.person.id)
      .Next();
}

// The version of a document that those may change who make a scene with its owner; 0: they may not. It reads all of it.
int64_t HelpedVersion(Call& call, Database& database) {
  Rows owner = database.Ask("SELECT version FROM documents WHERE kind = ? AND name = ? AND owner <> ?", call.parts[0],
                            call.parts[1], call.person.id);
  if (!owner.Next() || !MakesSceneWith(call, database)) return 0;
  const Json content = ReadJson(Document(database, call.parts[0], call.parts[1], 0)).OrDefault();
  return FlagOf(PartOf(PartOf(content, "content"), "settings"), "coCreatorsCanEdit") ? owner.Number(0) : 0;
}

void Pack(Call& call) {
  call.CheckRoom();
  auto content = call.body.find("content");
  if (content == call.body.end() || !content->is_object())
    throw Refusal{400, "content_required", "There is no content."};
  Json header = Json::object();
  for (const char* key : {"title", "sub", "thumb", "tags"}) header[key] = PartOf(call.body, key);
  const std::string whole = WriteJson(*content);
  const std::string place = call.parts.size() > 1 ? Reference(call.parts[0], call.parts[1]) : "";
  Packed packed{WriteJson(header), GZip::Pack(whole), ShownDocuments::ToNote(call, place, PdfsIn(whole)),
                FileNamesIn(whole)};
  if (const auto here = call.backend.around(call.person.id)) packed.scene = here->scene;
  if (call.parts.size() > 1)
    packed.helped = call.backend.storage.Read([&](Database& database) { return HelpedVersion(call, database); });
  constexpr size_t LongestHeader = 32 << 10;
  if (packed.header.size() > LongestHeader) throw Refusal{400, "too_long", "The title or the tags are too long."};
  call.prepared = std::move(packed);
}

void Keep(Call& call, Database& database, const Held& document, const std::string& reference) {
  const auto& packed = std::any_cast<const Packed&>(call.prepared);
  database.Run(
      "UPDATE documents SET version = ?1, header = ?2, edited = (SELECT max(others.edited) + 1 FROM documents AS others"
      " WHERE others.owner = documents.owner AND others.kind = documents.kind) WHERE id = ?3",
      document.version, packed.header, document.id);
  const KnownFileNames files(packed.content, packed.files);
  database.Run("INSERT INTO documentVersions VALUES (?, ?, ?, unixepoch())", document.id, document.version,
               Blob{packed.content});
  KeepUses(database, reference, call.body);
  ShownDocuments::Note(database, reference, packed.shows);
  database.Run(
      "INSERT OR IGNORE INTO writtenIn SELECT documents.id, scene FROM documents JOIN sceneRights ON person = owner"
      " WHERE documents.id = ? AND owner = ? AND scene = ? AND editScene",
      document.id, call.person.id, packed.scene);
}

HttpResponse Create(Call& call, Database& database) {
  const std::string& kind = call.parts[0];
  const std::string name = NewName(kind);
  const int64_t id =
      database.Add("INSERT INTO documents (owner, kind, version, header, name) VALUES (?, ?, 1, '{}', ?)",
                   call.person.id, kind, name);
  Keep(call, database, {id, 1}, Reference(kind, name));
  return Reply::Data({{"id", name}, {"version", 1}});
}

// `helped`: the version that this person may change although it is somebody else's.
Held Mine(Call& call, Database& database, int64_t helped = 0) {
  Rows rows = database.Ask("SELECT owner, id, version FROM documents WHERE kind = ? AND name = ? AND dropped IS NULL",
                           call.parts[0], call.parts[1]);
  if (!rows.Next()) throw Refusal{404, "not_found", "This document is gone."};
  const bool own = rows.Number(0) == call.person.id || call.person.admin;
  const bool helps = helped && MakesSceneWith(call, database);
  if (helps && helped != rows.Number(2)) throw ChangedMeanwhile();
  if (!own && !helps) throw Refusal{403, "forbidden", "This document is not yours."};
  return {rows.Number(1), rows.Number(2)};
}

HttpResponse Save(Call& call, Database& database) {
  const Held mine = Mine(call, database, std::any_cast<const Packed&>(call.prepared).helped);
  if (WholeOf(call.body, "baseVersion") != mine.version) {
    throw Refusal{409, "stale_version", "Somebody saved this document in the meantime.", {{"version", mine.version}}};
  }
  Keep(call, database, {mine.id, mine.version + 1}, Reference(call.parts[0], call.parts[1]));
  return Reply::Data({{"version", mine.version + 1}});
}

// The scenes and documents that use this one, as far as the person may change them. The rest is private, and doesn't
// keep it from being deleted. A character and its dialogue use each other: then those count that use the pair.
Json UsersOf(Call& call, Database& database, const std::string& reference) {
  const auto mayChange = [&](std::string_view scene) {
    try {
      return SceneToFind(database, call.person, ToNumber(scene)).mayEdit;
    } catch (const Refusal&) {
      return false;
    }
  };
  Json users = Json::array();
  Rows rows = database.Ask(
      "WITH RECURSIVE pair (reference) AS (SELECT ?1 UNION SELECT user FROM pair JOIN uses USING (reference)"
      " WHERE EXISTS (SELECT 1 FROM uses AS back WHERE back.user = ?1 AND back.reference = uses.user))"
      " SELECT DISTINCT user, title, header, documents.owner FROM pair JOIN uses USING (reference)"
      " LEFT JOIN scenes ON user LIKE 'scene:%' AND scenes.id = CAST(substr(user, 7) AS INTEGER)"
      " LEFT JOIN documents ON name = substr(user, instr(user, ':') + 1) AND user = documents.kind || ':' || name"
      " AND dropped IS NULL"
      " WHERE user NOT IN (SELECT reference FROM pair) AND (title IS NOT NULL OR header IS NOT NULL) ORDER BY user",
      reference);
  while (rows.Next()) {
    std::string user(rows.Text(0));
    size_t colon = user.find(':');
    const bool own = rows.Empty(1) ? rows.Number(3) == call.person.id || call.person.admin
                                   : mayChange(std::string_view(user).substr(colon + 1));
    if (!own) continue;
    Json title = rows.Empty(1) ? PartOf(ReadJson(rows.Text(2)).OrDefault(), "title") : Json(rows.Text(1));
    users.push_back({{"kind", user.substr(0, colon)}, {"id", user.substr(colon + 1)}, {"title", std::move(title)}});
  }
  return users;
}

bool IsInScenes(Database& database, const std::string& reference) {
  return database
      .Ask(
          "WITH RECURSIVE users (user) AS (SELECT user FROM uses WHERE reference = ?"
          " UNION SELECT uses.user FROM users JOIN uses ON reference = users.user)"
          " SELECT 1 FROM users WHERE user LIKE 'scene:%' LIMIT 1",
          reference)
      .Next();
}

void Erase(Database& database, int64_t id, const std::string& reference) {
  database.Run("DELETE FROM documents WHERE id = ?", id);
  database.Run("DELETE FROM uses WHERE user = ?", reference);
}

// Those that no scene has used for a day: until then, somebody may still undo it.
void EraseDropped(Storage& storage) {
  constexpr int64_t Day = 24 * 3600;
  const int64_t now = Dates::WholeSeconds(Dates::Now());
  std::vector<std::tuple<int64_t, std::string, bool>> old;
  storage.Read([&](Database& database) {
    Rows rows = database.Ask("SELECT id, kind || ':' || name FROM documents WHERE dropped < ?", now - Day);
    while (rows.Next()) {
      const std::string reference(rows.Text(1));
      old.emplace_back(rows.Number(0), reference, IsInScenes(database, reference));
    }
  });
  for (const auto& [id, reference, isUsed] : old) {
    storage.Write([&](Database& database) {
      if (isUsed)
        database.Run("UPDATE documents SET dropped = ? WHERE id = ?", now, id);
      else
        Erase(database, id, reference);
    });
  }
}

// Who uses a document may take long to find. Prepares whether it has to stay.
void FindUsers(Call& call) {
  const std::string reference = Reference(call.parts[0], call.parts[1]);
  call.prepared = call.backend.storage.Read([&](Database& database) {
    Mine(call, database);
    // Without its motion a path would stand still, without its quiz a script would wait for ever.
    if (Json users = UsersOf(call, database, reference); !users.empty()) {
      throw Refusal{409, "in_use", "This document is in use.", {{"usage", std::move(users)}}};
    }
    // It may have been put into a room that is still open, and be saved there later, by somebody else.
    const int64_t person = call.person.id;
    return IsInScenes(database, reference) || call.backend.shown(person, person, DocumentsIn(reference));
  });
}

// Takes it out of its owner's library. Scenes that others make go on with it.
HttpResponse Delete(Call& call, Database& database) {
  const Held mine = Mine(call, database);
  if (std::any_cast<bool>(call.prepared))
    database.Run("UPDATE documents SET dropped = ? WHERE id = ?", Dates::WholeSeconds(Dates::Now()), mine.id);
  else
    Erase(database, mine.id, Reference(call.parts[0], call.parts[1]));
  return Reply::Done();
}

// A copy of the latest version, for whoever asks.
struct Copied {
  std::string header, content;
  std::set<std::string> files;
};

void ReadOriginal(Call& call) {
  call.CheckRoom();
  Copied copied;
  call.backend.storage.Read([&](Database& database) {
    Rows rows = database.Ask(
        "SELECT header, content FROM documents JOIN documentVersions ON document = id AND documentVersions.version ="
        " documents.version WHERE kind = ? AND name = ?",
        call.parts[0], call.parts[1]);
    if (!rows.Next()) throw Refusal{404, "not_found", "This document is gone."};
    copied = {std::string(rows.Text(0)), std::string(rows.Text(1)), {}};
  });
  copied.files = FileNamesIn(copied.content);
  call.prepared = std::move(copied);
}

HttpResponse Duplicate(Call& call, Database& database) {
  const auto& copied = std::any_cast<const Copied&>(call.prepared);
  const std::string& kind = call.parts[0];
  const std::string name = NewName(kind);
  const int64_t id = database.Add(
      "INSERT INTO documents (owner, kind, version, header, name, edited)"
      " SELECT ?1, ?2, 1, ?3, ?4, coalesce(max(edited), 0) + 1 FROM documents WHERE owner = ?1 AND kind = ?2",
      call.person.id, kind, copied.header, name);
  const KnownFileNames files(copied.content, copied.files);
  database.Run("INSERT INTO documentVersions VALUES (?, 1, ?, unixepoch())", id, Blob{copied.content});
  database.Run("INSERT INTO uses SELECT ?, reference FROM uses WHERE user = ?", Reference(kind, name),
               Reference(kind, call.parts[1]));
  return Reply::Data({{"id", name}, {"version", 1}});
}

HttpResponse Usage(Call& call, Database& database) {
  return Reply::Data(UsersOf(call, database, Reference(call.parts[0], call.parts[1])));
}

// Programs report what a scene uses after they have saved it. By then that is known, see SceneUses.cpp.
HttpResponse SceneUsage(Call& call, Database& database) {
  SceneToEdit(database, call.person, call.Number(0));
  return Reply::Done();
}

}  // namespace

void AddDocuments(Backend& backend) {
  backend.storage.Keep("documents", DocumentTables);
  backend.fileUses.forget.push_back([&backend] {
    EraseDropped(backend.storage);
    ForgetOldVersions(backend.storage);
  });
  backend.storageUse.Count(
      "SELECT sum(length(content) + 1000) FROM documents JOIN documentVersions ON document = id WHERE owner = ?");
  backend.storageUse.Count(
      "SELECT count(*) * 200 FROM documents JOIN uses ON user = documents.kind || ':' || name WHERE owner = ?");
  Routes& routes = backend.routes;
  routes.Reads("GET /Library/list/{}", ListDocuments, Routes::Large);
  routes.Reads("POST /Library/batch", Batch, Routes::Large);
  routes.Reads("GET /Library/get/{}/{}", GetDocument, Routes::Large);
  routes.Reads("GET /Library/get/{}/{}/{}", GetDocument, Routes::Large);
  routes.Writes("POST /Library/create/{}", Create, Pack);
  routes.Writes("POST /Library/save/{}/{}", Save, Pack);
  routes.Writes("POST /Library/delete/{}/{}", Delete, FindUsers);
  routes.Writes("POST /Library/duplicate/{}/{}", Duplicate, ReadOriginal);
  routes.Reads("GET /Library/usage/{}/{}", Usage);
  routes.Reads("POST /Library/sceneUsage/{}", SceneUsage);
}
