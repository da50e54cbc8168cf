// Versions of documents. Each pause in somebody's typing makes one, so most of the old ones go: of those that are older
// than a month, the last of each day stays, and whatever somebody may still ask for.
#include "base/Text.h"
#include "base/words/Dates.h"
#include "service/library/Library.h"
#include "service/routing/Backend.h"

namespace {

constexpr int64_t SecondsOfADay = 24 * 3600;
// The work of agents can be taken back for a month, and rooms are open for days.
constexpr int64_t StillYoung = 31 * SecondsOfADay;

// The versions that a text names: "q_7g3k@3".
std::set<int64_t> NamedIn(std::string_view text, const std::string& document) {
  std::set<int64_t> versions;
  const std::string name = document + "@";
  for (size_t at = text.find(name); at != text.npos; at = text.find(name, at)) {
    at += name.size();
    if (at < text.size() && text[at] == 'v') ++at;
    const size_t end = std::min(text.find_first_not_of("0123456789", at), text.size());
    versions.insert(ToNumber(text.substr(at, end - at)));
  }
  return versions;
}

struct Aged {
  int64_t id;
  std::string kind, name;
};

// The versions that scenes have pinned, and those played in sessions, whose results show them.
std::set<int64_t> Needed(Database& database, const Aged& document) {
  std::set<int64_t> versions;
  const std::string reference = document.kind + ":" + document.name;
  for (const char* texts : {"SELECT content FROM sceneUses JOIN elements ON elements.id = row"
                            " WHERE place = 'elements' AND reference = ?",
                            "SELECT document FROM sceneUses JOIN pages ON pages.id = row"
                            " WHERE place = 'pages' AND reference = ?"}) {
    for (Rows rows = database.Ask(texts, reference); rows.Next();) versions.merge(NamedIn(rows.Text(0), document.name));
  }
  Rows played = database.Ask(
      "SELECT DISTINCT content ->> 'ver' FROM sessionEvents WHERE content ->> 'sys' IN ('quiz', 'dialogue')"
      " AND content ->> 'ref' = ?",
      document.name);
  while (played.Next()) versions.insert(played.Number(0));
  return versions;
}

// The versions of a document that a later one of the same day follows.
constexpr char Superseded[] =
    "SELECT old.version FROM documentVersions AS old WHERE old.document = ?1 AND old.at BETWEEN 1 AND ?2 AND EXISTS"
    " (SELECT 1 FROM documentVersions AS next WHERE next.document = ?1 AND next.at BETWEEN old.at AND"
    " old.at / 86400 * 86400 + 86399 AND next.version > old.version)";

std::vector<int64_t> Needless(Database& database, const Aged& document, int64_t before) {
  std::vector<int64_t> versions;
  for (Rows rows = database.Ask(Superseded, document.id, before); rows.Next();) versions.push_back(rows.Number(0));
  if (versions.empty()) return versions;
  const std::string reference = document.kind + ":" + document.name;
  // Another document may have pinned any of them: then all stay.
  if (database.Ask("SELECT 1 FROM uses WHERE reference = ? AND user NOT LIKE 'scene:%'", reference).Next()) return {};
  const std::set<int64_t> needed = Needed(database, document);
  std::erase_if(versions, [&](int64_t version) { return needed.contains(version); });
  return versions;
}

}  // namespace

int ForgetOldVersions(Storage& storage) {
  const int64_t before = Dates::WholeSeconds(Dates::Now()) - StillYoung;
  const std::vector<Aged> documents = storage.Read([&](Database& database) {
    std::vector<Aged> found;
    Rows rows = database.Ask(
        "SELECT id, kind, name FROM documents WHERE id IN (SELECT document FROM documentVersions WHERE at BETWEEN 1 AND"
        " ? GROUP BY document HAVING count(*) > 1)",
        before);
    while (rows.Next()) found.push_back({rows.Number(0), std::string(rows.Text(1)), std::string(rows.Text(2))});
    return found;
  });
  int gone = 0;
  for (const Aged& document : documents) {
    const std::vector<int64_t> versions =
        storage.Read([&](Database& database) { return Needless(database, document, before); });
    constexpr size_t Part = 10;  // in one write: they may be large, and everybody waits
    for (size_t from = 0; from < versions.size(); from += Part) {
      storage.Write([&](Database& database) {
        for (size_t i = from; i < std::min(from + Part, versions.size()); ++i)
          gone +=
              database.Run("DELETE FROM documentVersions WHERE document = ? AND version = ?", document.id, versions[i]);
      });
    }
  }
  return gone;
}
