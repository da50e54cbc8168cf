#include "service/agents/SavedPages.h"

#include "base/Random.h"
#include "service/routing/Backend.h"

namespace {

using AgentBatches::Change;
using AgentBatches::Kind;

std::string Stored(Database& database, int64_t scene, const std::string& page) {
  Rows rows = database.Ask("SELECT document FROM pages WHERE scene = ? AND page = ?", scene, page);
  return rows.Next() ? std::string(rows.Text(0)) : "";
}

void Save(Call& call, Database& database, int64_t scene, const std::string& page, Json document, int64_t version) {
  document["sceneId"] = std::to_string(scene);
  document["pageId"] = page;
  document["version"] = version;
  call.backend.routes.Within(call, database, "POST", "/SceneScenarios", std::move(document));
}

void Delete(Call& call, Database& database, int64_t scene, const std::string& page) {
  call.backend.routes.Within(call, database, "DELETE", "/SceneScenarios/" + std::to_string(scene) + "?pageId=" + page);
}

// Names that may stand in the path of a route.
std::string CheckedName(const std::string& name, const char* what) {
  constexpr std::string_view Letters = "abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789_-";
  if (name.empty() || name.size() > 100 || name.find_first_not_of(Letters) != std::string::npos)
    throw Refusal{400, "refused", std::string(what) + " is made of letters and digits."};
  return name;
}

// The latest version, as it can be saved again; empty when there is none.
std::string StoredDocument(Call& call, Database& database, const std::string& kind, const std::string& id) {
  Rows rows = database.Ask("SELECT version, header FROM documents WHERE kind = ? AND name = ?", kind, id);
  if (!rows.Next()) return {};
  const HttpResponse response = call.backend.routes.Within(call, database, "GET", "/Library/get/" + kind + "/" + id);
  Json whole = ReadJson(rows.Text(1)).OrDefault();
  whole["version"] = rows.Number(0);
  whole["content"] = PartOf(PartOf(ReadJson(response.body).OrDefault(), "data"), "content");
  Json uses = Json::array();
  const std::string user = kind + ":" + id;
  for (Rows used = database.Ask("SELECT reference FROM uses WHERE user = ?", user); used.Next();)
    uses.push_back(used.Text(0));
  whole["uses"] = std::move(uses);
  return WriteJson(whole);
}

}  // namespace

SavedPages::Outcome SavedPages::Write(Call& call, Database& database, int64_t scene, const Json& wanted) {
  const Json& document = PartOf(wanted, "doc");
  if (!document.is_object()) throw Refusal{400, "refused", "`doc` is the whole page, as `read_page` shows one."};
  std::string page = TextUpTo(wanted, "pageId", LongestTitle);
  if (page.empty()) page = Secure::Id();
  const std::string before = Stored(database, scene, page);
  if (!before.empty() && PartOf(wanted, "version").is_null())
    throw Refusal{409, "refused", "This page exists: read it, and say in `version` which one you changed."};
  Json whole = document;
  if (const std::string name = TextUpTo(wanted, "name", LongestTitle); !name.empty()) whole["pageName"] = name;
  if (TextOf(whole, "pageName").empty()) whole["pageName"] = "Agent";
  for (const char* list : {"roots", "variables", "messages"}) {
    if (!PartOf(whole, list).is_array()) whole[list] = Json::array();
  }
  Save(call, database, scene, page, std::move(whole), WholeOf(wanted, "version"));
  Outcome outcome;
  const std::string after = Stored(database, scene, page);
  outcome.changes.push_back({Kind::Page, page, before, after});
  Json op = PageOp(database, scene, page);
  if (wanted.contains("restart")) op["restart"] = FlagOf(wanted, "restart", true);
  if (wanted.contains("run")) op["run"] = FlagOf(wanted, "run");
  outcome.ops.push_back(std::move(op));
  outcome.answer = {{"pageId", page}, {"version", WholeOf(ReadJson(after).OrDefault(), "version")}};
  return outcome;
}

SavedPages::Outcome SavedPages::Remove(Call& call, Database& database, int64_t scene, const std::string& page) {
  const std::string before = Stored(database, scene, page);
  if (before.empty()) throw Refusal{404, "not_found", "There is no such page."};
  Delete(call, database, scene, page);
  return {
      {{Kind::Page, page, before, ""}}, Json::array({{{"op", "page_remove"}, {"pageId", page}}}), {{"pageId", page}}};
}

Json SavedPages::PageOp(Database& database, int64_t scene, const std::string& page) {
  const std::string document = Stored(database, scene, page);
  if (document.empty()) return {{"op", "page_remove"}, {"pageId", page}};
  return {{"op", "page"}, {"pageId", page}, {"doc", ReadJson(document).OrDefault()}};
}

Json SavedPages::List(Database& database, int64_t scene) {
  Json pages = Json::array();
  Rows rows = database.Ask("SELECT page, name, version FROM pages WHERE scene = ? ORDER BY id", scene);
  while (rows.Next()) pages.push_back({{"pageId", rows.Text(0)}, {"name", rows.Text(1)}, {"version", rows.Number(2)}});
  return pages;
}

Json SavedPages::Read(Database& database, int64_t scene, const std::string& page) {
  const std::string document = Stored(database, scene, page);
  if (document.empty()) throw Refusal{404, "not_found", "There is no such page."};
  return ReadJson(document).OrDefault();
}

bool SavedPages::TakeBack(Call& call, Database& database, int64_t scene, const Change& change) {
  const std::string now = Stored(database, scene, change.what);
  const int64_t version = WholeOf(ReadJson(now).OrDefault(), "version");
  // If somebody has saved the document since, it has a newer version.
  if (now.empty() != change.after.empty() || version != WholeOf(ReadJson(change.after).OrDefault(), "version"))
    return false;
  if (change.before.empty()) {
    if (!now.empty()) Delete(call, database, scene, change.what);
    return true;
  }
  Json document = ReadJson(change.before).OrDefault();
  const int64_t old = WholeOf(document, "version");
  Save(call, database, scene, change.what, std::move(document), version);
  // One that comes back must be newer than what programs know of it.
  if (now.empty()) {
    database.Run(
        "UPDATE pages SET version = ?1, document = json_set(document, '$.version', ?1) WHERE scene = ?2 AND page = ?3",
        old + 1, scene, change.what);
  }
  return true;
}

// ---- documents of a library

SavedPages::Outcome SavedPages::WriteDocument(Call& call, Database& database, const Json& wanted) {
  const std::string kind = CheckedName(TextOf(wanted, "kind"), "The kind of a document");
  std::string id = TextOf(wanted, "id"), before, path = "/Library/create/" + kind;
  Json body{{"content", PartOf(wanted, "content")}};
  for (const char* member : {"title", "sub", "thumb", "tags", "uses"}) body[member] = PartOf(wanted, member);
  if (!id.empty()) {
    before = StoredDocument(call, database, kind, CheckedName(id, "The id of a document"));
    const Json old = ReadJson(before).OrDefault();
    for (auto& [member, value] : body.items()) {
      if (value.is_null()) value = PartOf(old, member);
    }
    body["baseVersion"] = WholeOf(wanted, "version");
    path = "/Library/save/" + kind + "/" + id;
  }
  const HttpResponse response = call.backend.routes.Within(call, database, "POST", path, std::move(body));
  const Json data = PartOf(ReadJson(response.body).OrDefault(), "data");
  if (id.empty()) id = TextOf(data, "id");
  return {{{Kind::Document, kind + ":" + id, before, StoredDocument(call, database, kind, id)}},
          Json::array({{{"op", "library"}, {"kind", kind}, {"id", id}}}),
          {{"kind", kind}, {"id", id}, {"version", WholeOf(data, "version")}}};
}

Json SavedPages::Documents(Backend& backend, Database& database, const Person& person, const Json& wanted) {
  const std::string kind = CheckedName(TextOf(wanted, "kind"), "The kind of a document"), id = TextOf(wanted, "id");
  // Everybody who plays a scene may read its quizzes by their ids; an agent may not.
  if (!id.empty() &&
      !database.Ask("SELECT 1 FROM documents WHERE kind = ? AND name = ? AND owner = ?", kind, id, person.id).Next())
    throw Refusal{404, "not_found", "The person's library has no such document."};
  const HttpRequest none;
  Call call{backend, none, person, {}, {}};
  const std::string path =
      id.empty() ? "/Library/list/" + kind : "/Library/get/" + kind + "/" + CheckedName(id, "The id of a document");
  return PartOf(ReadJson(backend.routes.Within(call, database, "GET", path).body).OrDefault(), "data");
}

std::optional<Change> SavedPages::MadeDocument(Database& database, const Person& person, const std::string& kind,
                                               const std::string& id) {
  Rows rows =
      database.Ask("SELECT version FROM documents WHERE kind = ? AND name = ? AND owner = ?", kind, id, person.id);
  if (!rows.Next()) return std::nullopt;
  return Change{Kind::Document, kind + ":" + id, "", WriteJson({{"version", rows.Number(0)}})};
}

bool SavedPages::TakeBackDocument(Call& call, Database& database, const Change& change) {
  const size_t colon = change.what.find(':');
  const std::string kind = change.what.substr(0, colon), id = change.what.substr(colon + 1);
  int64_t version = 0;
  {
    Rows rows = database.Ask("SELECT version FROM documents WHERE kind = ? AND name = ?", kind, id);
    if (!rows.Next()) return false;
    version = rows.Number(0);
  }
  if (version != WholeOf(ReadJson(change.after).OrDefault(), "version")) return false;
  try {
    if (change.before.empty()) {
      call.backend.routes.Within(call, database, "POST", "/Library/delete/" + kind + "/" + id);
    } else {
      Json old = ReadJson(change.before).OrDefault();
      old["baseVersion"] = version;
      call.backend.routes.Within(call, database, "POST", "/Library/save/" + kind + "/" + id, std::move(old));
    }
  } catch (const Refusal&) {  // somebody uses it by now
    return false;
  }
  return true;
}
