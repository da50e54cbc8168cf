#pragma once
#include <set>

#include "service/agents/AgentKeys.h"

// Changes that agents made, with what was there before, so that people can take them back. All that an agent does in a
// scene without a pause of two minutes is one batch.
namespace AgentBatches {

enum class Kind { Thing, Page, Document };
// Of a thing, `before` and `after` are what was saved; empty: it wasn't there. Of a page and a document, `after` only
// holds the version. `before` has a page packed, and of a document all but its content, which its versions keep.
struct Change {
  Kind kind;
  std::string what;  // a thing's number, a page's id, a document as "quizzes:q_1"
  std::string before, after;
  std::string more = {};             // what a removed thing needs to come back; the version before
  std::set<std::string> files = {};  // that a packed `before` names
};
std::string OfVersion(int64_t version);

// What a call has done: the changes, the same for the rooms of the scene, and its answer.
struct Outcome {
  std::vector<Change> changes;
  Json ops = Json::array(), answer;
};
// Everybody waits for a write. So what takes time is done before, and this does the rest; see WritePrepared.
using Work = std::function<Outcome(Database&)>;

constexpr int64_t Pause = 120'000, Kept = 30LL * 24 * 3600 * 1000;  // milliseconds
constexpr int64_t MostOfBatch = 16 << 20,
                  MostOfKey = 8 * MostOfBatch;  // bytes; more begin a new batch, and end old ones

void AddTables(Storage& storage);
void Note(Database& database, const AgentKey& key, int64_t scene, const std::string& label,
          const std::vector<Change>& changes);
bool CanUndo(Database& database, std::string_view key);
// When an agent changed a scene last; 0: it hasn't lately.
int64_t LastChange(Database& database, int64_t scene);
Json List(Database& database, const AgentKey& key);  // the newest first, and undone ones last

struct Undone {
  int64_t scene = 0;
  int changes = 0, kept = 0;  // the latter: somebody has changed them since
  Json ops = Json::array();   // for the rooms of the scene
};
int64_t SceneOf(Database& database, const AgentKey& key, std::string_view batch);  // a Refusal of 404 when it is over
std::set<std::string> PagesOf(Database& database, std::string_view batch);
// In several writes, so that others needn't wait for all of it. `edited`: the pages that somebody edits right now.
Undone Undo(Call& call, const std::string& key, const std::string& batch, const std::set<std::string>& edited);

}  // namespace AgentBatches
