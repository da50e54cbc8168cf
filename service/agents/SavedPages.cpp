/*
 * Prepares agents' changes to pages and library documents, and the way back from them. Writing and
 * removing take two steps: the first reads what is there and checks the arguments; the function it
 * returns runs in a write, compares versions again and goes through the routes by way of
 * Routes::Inner. The Change noted on the way is what ToTakeBack and ToTakeBackDocument work from
 * later: an empty `before` means there was nothing, and `after` holds the version that the change
 * left. When the stored version is no longer that one, the undo answers false.
 */
#include "service/agents/SavedPages.h"

#include "base/Random.h"
#include "base/data/GZip.h"
#include "service/routing/Backend.h"
#include "service/storage/FileNames.h"

namespace {

using AgentBatches::Change;
using AgentBatches::Kind;

std::string Stored(Database& database, int64_t scene, const std::string& page) {
  Rows rows = database.Ask("SELECT document FROM pages WHERE scene = ? AND page = ?", scene, page);
  return rows.Next() ? std::string(rows.Text(0)) : "";
}

// 0: there is none.
int64_t VersionOf(Database& database, int64_t scene, const std::string& page) {
  Rows rows = database.Ask("SELECT version FROM pages WHERE scene = ? AND page = ?", scene, page);
  return rows.Next() ? rows.Number(0) : 0;
}

int64_t VersionOfDocument(Database& database, const std::string& kind, const std::string& id) {
  Rows rows = database.Ask("SELECT version FROM documents WHERE kind = ? AND name = ?", kind, id);
  return rows.Next() ? rows.Number(0) : 0;
}

// Text that begins with the first byte of gzip is packed; JSON can't begin with it, so a record
// kept as plain text passes through unchanged. A packed text that can't be unpacked gives an empty
// one.
std::string Unpacked(const std::string& text) {
  return text.starts_with('\x1f') ? GZip::Unpack(text).value_or("") : text;
}

// A page as it is now, to come back to.
Change Before(Call& call, int64_t scene, const std::string& page) {
  Change change{Kind::Page, page, "", ""};
  int64_t version = 0;
  std::string text;
  call.backend.storage.Read([&](Database& database) {
    version = VersionOf(database, scene, page);
    text = Stored(database, scene, page);
  });
  // For a page that isn't there `before` stays empty, and that is how ToWrite, ToRemove and
  // ToTakeBack tell a new page from an old one.
  if (version) {
    change.files = FileNamesIn(text);
    change.before = GZip::Pack(text);
  }
  change.more = AgentBatches::OfVersion(version);
  return change;
}

// The version that the page had before the change, 0 for a new one. `more` holds it beside the
// packed page, so nothing needs unpacking.
int64_t VersionBefore(const Change& change) {
  const std::string& record = change.more.empty() ? change.before : change.more;
  return WholeOf(ReadJson(record).OrDefault(), "version");
}

// Sets these three members over whatever the document says, so the request names the scene and
// page that were looked up. `version` is the one the save builds on. The request is shared because
// std::function copies what it holds.
std::shared_ptr<Routes::Inner> ToSave(Call& call, int64_t scene, const std::string& page, Json document,
                                      int64_t version) {
  document["sceneId"] = std::to_string(scene);
  document["pageId"] = page;
  document["version"] = version;
  return std::make_shared<Routes::Inner>(call, "POST", "/SceneScenarios", std::move(document));
}

void Delete(Call& call, Database& database, int64_t scene, const std::string& page) {
  Routes::Inner(call, "DELETE", "/SceneScenarios/" + std::to_string(scene) + "?pageId=" + page).Run(database);
}

const Refusal SavedMeanwhile{409, "stale_version", "Somebody saved this in the meantime. Read it again."};

// Names that may stand in the path of a route.
std::string CheckedName(const std::string& name, const char* what) {
  // Neither "/" nor "?" is among them, so a name stays one part of a path. Nor is ":", so
  // "kind:id" can be split at its first colon.
  constexpr std::string_view Letters = "abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789_-";
  if (name.empty() || name.size() > 100 || name.find_first_not_of(Letters) != std::string::npos)
    throw Refusal{400, "refused", std::string(what) + " is made of letters and digits."};
  return name;
}

// All of the latest version but its content; a null when there is none.
Json StoredHead(Database& database, const std::string& kind, const std::string& id) {
  Rows rows = database.Ask("SELECT version, header FROM documents WHERE kind = ? AND name = ?", kind, id);
  if (!rows.Next()) return {};
  Json head = ReadJson(rows.Text(1)).OrDefault();
  head["version"] = rows.Number(0);
  Json uses = Json::array();
  const std::string user = kind + ":" + id;
  for (Rows used = database.Ask("SELECT reference FROM uses WHERE user = ?", user); used.Next();)
    uses.push_back(used.Text(0));
  head["uses"] = std::move(uses);
  return head;
}

// Every version is kept.
Json ContentOf(Call& call, const std::string& kind, const std::string& id, int64_t version) {
  const std::string body = call.backend.storage.Read([&](Database& database) {
    return Routes::Inner(call, "GET", "/Library/get/" + kind + "/" + id + "/" + std::to_string(version))
        .Run(database)
        .body;
  });
  return PartOf(PartOf(ReadJson(body).OrDefault(), "data"), "content");
}

}  // namespace

SavedPages::Work SavedPages::ToWrite(Call& call, int64_t scene, const Json& wanted) {
  const Json& document = PartOf(wanted, "doc");
  if (!document.is_object()) throw Refusal{400, "refused", "`doc` is the whole page, as `read_page` shows one."};
  std::string page = TextUpTo(wanted, "pageId", LongestTitle);
  if (page.empty()) page = Secure::Id();
  const Change before = Before(call, scene, page);
  if (!before.before.empty() && PartOf(wanted, "version").is_null())
    throw Refusal{409, "refused", "This page exists: read it, and say in `version` which one you changed."};
  Json whole = document;
  if (const std::string name = TextUpTo(wanted, "name", LongestTitle); !name.empty()) whole["pageName"] = name;
  if (TextOf(whole, "pageName").empty()) whole["pageName"] = "Agent";
  // Lists that are missing or of another type become empty ones, so the saved page has all three
  // as arrays.
  for (const char* list : {"roots", "variables", "messages"}) {
    if (!PartOf(whole, list).is_array()) whole[list] = Json::array();
  }
  // The op carries the same page that is saved, so the copy must be taken before `whole` is moved
  // into the request below.
  Json op{{"op", "page"}, {"pageId", page}, {"doc", whole}};
  op["doc"]["sceneId"] = std::to_string(scene);
  op["doc"]["pageId"] = page;
  if (wanted.contains("restart")) op["restart"] = FlagOf(wanted, "restart", true);
  if (wanted.contains("run")) op["run"] = FlagOf(wanted, "run");
  const auto save = ToSave(call, scene, page, std::move(whole), WholeOf(wanted, "version"));
  return [=](Database& database) {
    // Catches a save made between the read above and this write. The agent's own `version` is
    // another matter: it goes to the route with the request.
    if (VersionOf(database, scene, page) != VersionBefore(before)) throw SavedMeanwhile;
    save->Run(database);
    // The new version is known once the save has run. ToTakeBack compares with the one in `after`,
    // and the op's page was copied before, so it gets the version here.
    const int64_t version = VersionOf(database, scene, page);
    Outcome outcome{{before}, Json::array({op}), {{"pageId", page}, {"version", version}}};
    outcome.changes[0].after = AgentBatches::OfVersion(version);
    outcome.ops[0]["doc"]["version"] = version;
    return outcome;
  };
}

SavedPages::Work SavedPages::ToRemove(Call& call, int64_t scene, const std::string& page) {
  const Change before = Before(call, scene, page);
  if (before.before.empty()) throw Refusal{404, "not_found", "There is no such page."};
  // Holds `call` by reference, as the request is built in the write, so the call must live until
  // then.
  return [=, &call](Database& database) {
    if (VersionOf(database, scene, page) != VersionBefore(before)) throw SavedMeanwhile;
    Delete(call, database, scene, page);
    // `after` stays empty, which ToTakeBack reads as version 0: the page must still be absent. The
    // third pair of braces makes an array of one object; with two, the array would hold two pairs.
    return Outcome{{before}, Json::array({{{"op", "page_remove"}, {"pageId", page}}}), {{"pageId", page}}};
  };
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

SavedPages::Undo SavedPages::ToTakeBack(Call& call, int64_t scene, const Change& change) {
  // If somebody has saved the document since, it has a newer version.
  const int64_t last = WholeOf(ReadJson(change.after).OrDefault(), "version"), old = VersionBefore(change);
  const std::string page = change.what;
  // The change made the page, so taking it back deletes it; with `last` 0 there is nothing to
  // delete.
  if (change.before.empty()) {
    return [=, &call](Database& database) {
      if (VersionOf(database, scene, page) != last) return false;
      if (last) Delete(call, database, scene, page);
      return true;
    };
  }
  // Saves the old page on top of the version that the change left: if it went from 4 to 5, the
  // document of 4 is sent with version 5.
  const auto save = ToSave(call, scene, page, ReadJson(Unpacked(change.before)).OrDefault(), last);
  return [=](Database& database) {
    if (VersionOf(database, scene, page) != last) return false;
    save->Run(database);
    // One that comes back must be newer than what programs know of it.
    if (!last) {
      // After a removal `last` is 0. A page that was removed at version 7 comes back as 8, both in
      // the column and inside the document, so the two agree.
      database.Run(
          "UPDATE pages SET version = ?1, document = json_set(document, '$.version', ?1) WHERE scene = ?2 AND page = "
          "?3",
          old + 1, scene, page);
    }
    return true;
  };
}

// ---- documents of a library

SavedPages::Work SavedPages::ToWriteDocument(Call& call, const Json& wanted) {
  const std::string kind = CheckedName(TextOf(wanted, "kind"), "The kind of a document"), id = TextOf(wanted, "id");
  std::string path = "/Library/create/" + kind;
  Json body{{"content", PartOf(wanted, "content")}}, old;
  for (const char* member : {"title", "sub", "thumb", "tags", "uses"}) body[member] = PartOf(wanted, member);
  // Without an id the document is created and the route's answer tells the id; with one, what the
  // agent left out is filled in from the stored document.
  if (!id.empty()) {
    CheckedName(id, "The id of a document");
    old = call.backend.storage.Read([&](Database& database) { return StoredHead(database, kind, id); });
    const int64_t version = WholeOf(wanted, "version");
    // The content comes from the version that the agent named, not from the latest, so it belongs
    // to the same version as `baseVersion`. StoredHead leaves the content out, so the loop below
    // couldn't fill it in.
    if (body["content"].is_null() && !old.is_null()) body["content"] = ContentOf(call, kind, id, version);
    // A member sent as null counts as left out and gets its old value; an empty text or list is
    // kept as sent.
    for (auto& [member, value] : body.items()) {
      if (value.is_null()) value = PartOf(old, member);
    }
    body["baseVersion"] = version;
    path = "/Library/save/" + kind + "/" + id;
  }
  const auto save = std::make_shared<Routes::Inner>(call, "POST", path, std::move(body));
  return [=](Database& database) {
    // Members that the agent left out stay as they were read above.
    if (!id.empty() && VersionOfDocument(database, kind, id) != WholeOf(old, "version")) throw SavedMeanwhile;
    const Json data = PartOf(ReadJson(save->Run(database).body).OrDefault(), "data");
    const std::string name = id.empty() ? TextOf(data, "id") : id;
    const int64_t version = WholeOf(data, "version");
    // `before` holds the head without the content, which ToTakeBackDocument fetches by the head's
    // version. For a new document `before` is empty and `more` says version 0.
    return Outcome{{{Kind::Document, kind + ":" + name, old.is_null() ? "" : WriteJson(old),
                     AgentBatches::OfVersion(version), AgentBatches::OfVersion(WholeOf(old, "version"))}},
                   Json::array({{{"op", "library"}, {"kind", kind}, {"id", name}}}),
                   {{"kind", kind}, {"id", name}, {"version", version}}};
  };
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
  return PartOf(ReadJson(Routes::Inner(call, "GET", path).Run(database).body).OrDefault(), "data");
}

// Noted as made from nothing, with an empty `before` and version 0, so that ToTakeBackDocument
// deletes it. There is no Change when the person doesn't own such a document.
std::optional<Change> SavedPages::MadeDocument(Database& database, const Person& person, const std::string& kind,
                                               const std::string& id) {
  Rows rows =
      database.Ask("SELECT version FROM documents WHERE kind = ? AND name = ? AND owner = ?", kind, id, person.id);
  if (!rows.Next()) return std::nullopt;
  return Change{Kind::Document, kind + ":" + id, "", AgentBatches::OfVersion(rows.Number(0)),
                AgentBatches::OfVersion(0)};
}

SavedPages::Undo SavedPages::ToTakeBackDocument(Call& call, const Change& change) {
  const size_t colon = change.what.find(':');
  const std::string kind = change.what.substr(0, colon), id = change.what.substr(colon + 1);
  const int64_t last = WholeOf(ReadJson(change.after).OrDefault(), "version");
  std::shared_ptr<Routes::Inner> save;
  try {
    if (change.before.empty()) {
      save = std::make_shared<Routes::Inner>(call, "POST", "/Library/delete/" + kind + "/" + id);
    } else {
      Json old = ReadJson(change.before).OrDefault();
      // A head of version 3 brings back the content of version 3; it is saved with `last`, say 4,
      // as its base.
      if (!old.contains("content")) old["content"] = ContentOf(call, kind, id, WholeOf(old, "version"));
      old["baseVersion"] = last;
      save = std::make_shared<Routes::Inner>(call, "POST", "/Library/save/" + kind + "/" + id, std::move(old));
    }
  } catch (const Refusal&) {  // it is gone
    return {};
  }
  return [=](Database& database) {
    // Without a version in `after` it isn't known what the change left, so nothing is touched.
    if (!last || VersionOfDocument(database, kind, id) != last) return false;
    try {
      save->Run(database);
    } catch (const Refusal&) {  // somebody uses it by now
      return false;
    }
    return true;
  };
}
