/*
 * Makes, checks, lists and ends the keys of agents, and logs their calls. Each key has two records
 * that share a hash: one in keys, which makes it work, and one in agentKeys, with its name, hint
 * and owner. Make writes both and Holder needs both. End deletes only the first, so that the
 * batches of an ended key can still be listed and undone.
 */
#include "service/agents/AgentKeys.h"

#include "base/Random.h"
#include "base/Text.h"
#include "base/data/Hash.h"
#include "base/words/Dates.h"
#include "service/accounts/Keys.h"
#include "service/agents/AgentBatches.h"

namespace {

constexpr const char* AgentKeyTables[] = {
    R"(CREATE TABLE agentKeys (
         id TEXT PRIMARY KEY, person INTEGER NOT NULL, name TEXT NOT NULL, hint TEXT NOT NULL, hash TEXT NOT NULL UNIQUE,
         made INTEGER NOT NULL, used INTEGER);
       CREATE INDEX agentKeysOfPerson ON agentKeys (person, made);
       CREATE TABLE agentCalls (
         id INTEGER PRIMARY KEY AUTOINCREMENT, agentKey TEXT NOT NULL REFERENCES agentKeys ON DELETE CASCADE,
         tool TEXT NOT NULL, scene TEXT NOT NULL, ok INTEGER NOT NULL, at INTEGER NOT NULL);
       CREATE INDEX agentCallsOfKey ON agentCalls (agentKey, id);)"};

// 3,153,600,000, more than a 32-bit int holds, hence the LL.
constexpr int64_t Lifetime = 100LL * 365 * 24 * 3600;  // seconds
constexpr int64_t CallsKept = 50;
constexpr std::string_view Bearer = "Bearer ";

}  // namespace

int64_t AgentKeys::Milliseconds() { return static_cast<int64_t>(Dates::Seconds(Dates::Now()) * 1000); }

void AgentKeys::AddTables(Storage& storage) { storage.Keep("agentKeys", AgentKeyTables); }

std::string AgentKeys::Make(Database& database, const Person& person, const std::string& name) {
  constexpr size_t Shown = 4;
  // The declarations run in order, as the hint and the hash are made from the key. A key that ends
  // in "9f3c" has the hint "...9f3c", by which people can tell their keys apart later.
  const std::string key = Keys::Give(database, Keys::Kind::Agent, person.id, Lifetime), id = Secure::HexId(),
                    hint = "..." + key.substr(key.size() - Shown), hash = Text::Hex(Hash::Sha256(key));
  database.Run("INSERT INTO agentKeys (id, person, name, hint, hash, made) VALUES (?, ?, ?, ?, ?, ?)", id, person.id,
               name, hint, hash, Milliseconds());
  return key;
}

AgentKey AgentKeys::Holder(Database& database, const HttpRequest& request, bool localAccounts) {
  const std::string line = request.Header("authorization");
  // A missing header or one of another scheme leaves the key empty. That skips the database and
  // ends in the same refusal as a wrong key.
  const std::string key = line.starts_with(Bearer) ? line.substr(Bearer.size()) : "";
  if (const int64_t holder = key.empty() ? 0 : Keys::Holder(database, Keys::Kind::Agent, key)) {
    const std::string hash = Text::Hex(Hash::Sha256(key));
    // The row must have both the hash and the person that Keys found. localAccounts is compared as
    // 0 or 1: when it is false, people whose here is 1 are left out.
    Rows rows = database.Ask(
        "SELECT agentKeys.id, name, people.id, username, admin FROM agentKeys JOIN people ON people.id = person"
        " WHERE hash = ? AND person = ? AND here <= ?",
        hash, holder, localAccounts);
    if (rows.Next()) {
      return {std::string(rows.Text(0)),
              std::string(rows.Text(1)),
              {rows.Number(2), std::string(rows.Text(3)), rows.Number(4) != 0}};
    }
  }
  throw Refusal{401, "wrong_key", "This key is wrong or was deleted."};
}

Json AgentKeys::List(Database& database, const Person& person) {
  Json keys = Json::array();
  // ORDER BY 5 means the fifth column, the EXISTS: working keys have 1 there and come first, ended
  // ones 0. Within both, the newest is first.
  Rows rows = database.Ask(
      "SELECT id, name, hint, used, EXISTS (SELECT 1 FROM keys WHERE keys.hash = agentKeys.hash) FROM agentKeys"
      " WHERE person = ? ORDER BY 5 DESC, made DESC",
      person.id);
  while (rows.Next()) {
    const bool works = rows.Number(4) != 0;
    if (!works && !AgentBatches::CanUndo(database, rows.Text(0))) continue;
    keys.push_back({{"id", rows.Text(0)},
                    {"name", rows.Text(1)},
                    {"hint", rows.Text(2)},
                    {"lastUsedAt", rows.Empty(3) ? Json() : Json(rows.Number(3))}});
    if (!works) keys.back()["deleted"] = true;
  }
  return keys;
}

AgentKey AgentKeys::Own(Database& database, const Person& person, std::string_view id) {
  // Asks agentKeys alone, so ended keys are found too; undoing their batches depends on that.
  Rows rows = database.Ask("SELECT id, name FROM agentKeys WHERE id = ? AND person = ?", id, person.id);
  if (!rows.Next()) throw Refusal{404, "not_found", "There is no such key."};
  return {std::string(rows.Text(0)), std::string(rows.Text(1)), person};
}

void AgentKeys::End(Database& database, const AgentKey& key) {
  // Goes by the hash, the only link between the tables. Without its row in keys, List shows the
  // key as deleted or leaves it out.
  database.Run("DELETE FROM keys WHERE hash = (SELECT hash FROM agentKeys WHERE id = ?)", key.id);
}

void AgentKeys::NoteCall(Database& database, const AgentKey& key, std::string_view tool, std::string_view scene,
                         bool ok) {
  const int64_t now = Milliseconds();
  database.Run("UPDATE agentKeys SET used = ? WHERE id = ?", now, key.id);
  database.Run("INSERT INTO agentCalls (agentKey, tool, scene, ok, at) VALUES (?, ?, ?, ?, ?)", key.id, tool, scene, ok,
               now);
  // The subquery finds the 51st newest call of this key, and it goes with all older ones: of the
  // calls 1 to 51, call 1 goes. With 50 or fewer it yields NULL, the comparison isn't true, and
  // nothing is deleted.
  database.Run(
      "DELETE FROM agentCalls WHERE agentKey = ?1 AND id <= (SELECT id FROM agentCalls WHERE agentKey = ?1"
      " ORDER BY id DESC LIMIT 1 OFFSET ?2)",
      key.id, CallsKept);
}

Json AgentKeys::Calls(Database& database, const AgentKey& key) {
  Json calls = Json::array();
  Rows rows = database.Ask("SELECT tool, scene, ok, at FROM agentCalls WHERE agentKey = ? ORDER BY id DESC", key.id);
  while (rows.Next()) {
    calls.push_back(
        {{"tool", rows.Text(0)}, {"scene", rows.Text(1)}, {"ok", rows.Number(2) != 0}, {"at", rows.Number(3)}});
  }
  return calls;
}
