#include "service/library/Library.h"
#include "service/routing/Backend.h"
#include "service/spaces/Rights.h"

namespace {

// Every version stays readable: scenes may have pinned it.
constexpr const char* Tables[] = {
    R"(CREATE TABLE documents (
         id INTEGER PRIMARY KEY AUTOINCREMENT, owner INTEGER NOT NULL, kind TEXT NOT NULL, version INTEGER NOT NULL,
         header TEXT NOT NULL);
       CREATE INDEX documentsOfOwner ON documents (owner, kind, id);
       CREATE TABLE documentVersions (
         document INTEGER NOT NULL REFERENCES documents ON DELETE CASCADE, version INTEGER NOT NULL,
         content TEXT NOT NULL, PRIMARY KEY (document, version));
       CREATE TABLE uses (  -- what a scene or a document uses: "quizzes:12"
         user TEXT NOT NULL, reference TEXT NOT NULL, PRIMARY KEY (user, reference)) WITHOUT ROWID;
       CREATE INDEX usesOfReference ON uses (reference);)"};

std::string Reference(std::string_view kind, int64_t id) { return std::string(kind) + ":" + std::to_string(id); }

void KeepUses(Database& database, const std::string& user, const Json& body) {
  database.Run("DELETE FROM uses WHERE user = ?", user);
  auto uses = body.find("uses");
  if (uses == body.end() || !uses->is_array()) return;
  for (const Json& use : *uses) {
    if (!use.is_string()) continue;
    std::string reference = use.get<std::string>();
    reference.resize(std::min(reference.size(), reference.find('@')));  // whichever version
    database.Run("INSERT OR IGNORE INTO uses VALUES (?, ?)", user, reference);
  }
}

// Empty when there is none.
std::string Document(Database& database, std::string_view kind, int64_t id, int64_t version) {
  Rows rows = database.Ask(
      "SELECT documentVersions.version, content FROM documents JOIN documentVersions ON document = id"
      " WHERE kind = ? AND id = ? AND documentVersions.version = iif(?3 = 0, documents.version, ?3)",
      kind, id, version);
  if (!rows.Next()) return {};
  return With({{"id", std::to_string(id)}, {"version", rows.Number(0)}}, "content", rows.Text(1));
}

HttpResponse List(Call& call, Database& database) {
  const std::string& kind = call.parts[0];
  Json items = Json::array();
  Rows rows = database.Ask(
      "SELECT id, version, header FROM documents WHERE owner = ? AND kind = ?"
      " ORDER BY id DESC LIMIT ?",
      call.person.id, kind, std::clamp<int64_t>(call.Query("limit", 100), 1, 1000));
  while (rows.Next()) {
    Json item{{"id", rows.Text(0)}, {"version", rows.Number(1)}};
    item.update(ReadJson(rows.Text(2)).OrDefault());
    items.push_back(std::move(item));
  }
  // The laboratory's kinds are asked for as a bare list.
  if (kind == "kits" || kind == "substances" || kind == "reactions") return Reply::Data(std::move(items));
  return Reply::Data({{"items", std::move(items)}});
}

HttpResponse Batch(Call& call, Database& database) {
  JsonList items;
  for (const Json& each : PartOf(call.body, "refs")) {
    std::string reference = each.is_string() ? each.get<std::string>() : "";
    size_t colon = std::min(reference.find(':'), reference.size());
    std::string document = Document(database, reference.substr(0, colon),
                                    ToNumber(reference.substr(std::min(colon + 1, reference.size()))), 0);
    if (!document.empty()) items.Add(document);
  }
  return Reply::DataText(With(Json::object(), "items", items.Whole()));
}

HttpResponse Get(Call& call, Database& database) {
  std::string document = Document(database, call.parts[0], call.Number(1), call.parts.size() > 2 ? call.Number(2) : 0);
  if (document.empty()) throw Refusal{404, "not_found", "This document is gone."};
  return Reply::DataText(document);
}

void Keep(Database& database, int64_t id, int64_t version, const std::string& kind, const Json& body) {
  auto content = body.find("content");
  if (content == body.end() || !content->is_object()) throw Refusal{400, "content_required", "There is no content."};
  Json header = Json::object();
  for (const char* key : {"title", "sub", "thumb", "tags"}) header[key] = PartOf(body, key);
  database.Run("UPDATE documents SET version = ?, header = ? WHERE id = ?", version, WriteJson(header), id);
  database.Run("INSERT INTO documentVersions VALUES (?, ?, ?)", id, version, WriteJson(*content));
  KeepUses(database, Reference(kind, id), body);
}

HttpResponse Create(Call& call, Database& database) {
  const std::string& kind = call.parts[0];
  int64_t id =
      database.Add("INSERT INTO documents (owner, kind, version, header) VALUES (?, ?, 1, '{}')", call.person.id, kind);
  Keep(database, id, 1, kind, call.body);
  return Reply::Data({{"id", std::to_string(id)}, {"version", 1}});
}

int64_t VersionOfMine(Call& call, Database& database) {
  Rows rows =
      database.Ask("SELECT owner, version FROM documents WHERE kind = ? AND id = ?", call.parts[0], call.Number(1));
  if (!rows.Next()) throw Refusal{404, "not_found", "This document is gone."};
  if (rows.Number(0) != call.person.id && !call.person.admin) {
    throw Refusal{403, "forbidden", "This document is not yours."};
  }
  return rows.Number(1);
}

HttpResponse Save(Call& call, Database& database) {
  int64_t version = VersionOfMine(call, database);
  if (WholeOf(call.body, "baseVersion") != version) {
    throw Refusal{409, "stale_version", "Somebody saved this document in the meantime.", {{"version", version}}};
  }
  Keep(database, call.Number(1), version + 1, call.parts[0], call.body);
  return Reply::Data({{"version", version + 1}});
}

Json UsersOf(Database& database, const std::string& reference) {
  Json users = Json::array();
  Rows rows = database.Ask(
      "SELECT user, title, header FROM uses"
      " LEFT JOIN scenes ON user = 'scene:' || scenes.id"
      " LEFT JOIN documents ON user = documents.kind || ':' || documents.id"
      " WHERE reference = ? AND (title IS NOT NULL OR header IS NOT NULL) ORDER BY user",
      reference);
  while (rows.Next()) {
    std::string user(rows.Text(0));
    size_t colon = user.find(':');
    Json title = rows.Empty(1) ? PartOf(ReadJson(rows.Text(2)).OrDefault(), "title") : Json(rows.Text(1));
    users.push_back({{"kind", user.substr(0, colon)}, {"id", user.substr(colon + 1)}, {"title", std::move(title)}});
  }
  return users;
}

HttpResponse Delete(Call& call, Database& database) {
  VersionOfMine(call, database);
  std::string reference = Reference(call.parts[0], call.Number(1));
  // Without its motion a path or a character would stand still.
  if (Json users = UsersOf(database, reference); call.parts[0] == "animations" && !users.empty()) {
    throw Refusal{409, "in_use", "This motion is in use.", {{"usage", std::move(users)}}};
  }
  database.Run("DELETE FROM documents WHERE id = ?", call.Number(1));
  database.Run("DELETE FROM uses WHERE user = ?", reference);
  return Reply::Done();
}

// A copy of the latest version, for whoever asks.
HttpResponse Duplicate(Call& call, Database& database) {
  int64_t id = database.Add(
      "INSERT INTO documents (owner, kind, version, header)"
      " SELECT ?, kind, 1, header FROM documents WHERE kind = ? AND id = ?",
      call.person.id, call.parts[0], call.Number(1));
  if (!database.Run("INSERT INTO documentVersions SELECT ?1, 1, content FROM documents JOIN documentVersions"
                    " ON document = id AND documentVersions.version = documents.version WHERE kind = ?2 AND id = ?3",
                    id, call.parts[0], call.Number(1))) {
    throw Refusal{404, "not_found", "This document is gone."};
  }
  database.Run("INSERT INTO uses SELECT ?, reference FROM uses WHERE user = ?", Reference(call.parts[0], id),
               Reference(call.parts[0], call.Number(1)));
  return Reply::Data({{"id", std::to_string(id)}, {"version", 1}});
}

HttpResponse Usage(Call& call, Database& database) {
  return Reply::Data(UsersOf(database, Reference(call.parts[0], call.Number(1))));
}

HttpResponse SceneUsage(Call& call, Database& database) {
  int64_t scene = SceneToEdit(database, call.person, call.Number(0)).scene;
  KeepUses(database, Reference("scene", scene), call.body);
  return Reply::Done();
}

}  // namespace

void AddDocuments(Backend& backend) {
  backend.storage.Keep("documents", Tables);
  Routes& routes = backend.routes;
  routes.Reads("GET /Library/list/{}", List);
  routes.Reads("POST /Library/batch", Batch);
  routes.Reads("GET /Library/get/{}/{}", Get);
  routes.Reads("GET /Library/get/{}/{}/{}", Get);
  routes.Writes("POST /Library/create/{}", Create);
  routes.Writes("POST /Library/save/{}/{}", Save);
  routes.Writes("POST /Library/delete/{}/{}", Delete);
  routes.Writes("POST /Library/duplicate/{}/{}", Duplicate);
  routes.Reads("GET /Library/usage/{}/{}", Usage);
  routes.Writes("POST /Library/sceneUsage/{}", SceneUsage);
}
