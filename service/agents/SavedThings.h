#pragma once
#include "service/agents/AgentBatches.h"

// Agents' changes to the saved things of a scene. The scene and the right to edit it are checked before, in the same
// transaction.
namespace SavedThings {

struct Outcome {
  std::vector<AgentBatches::Change> changes;
  Json ops = Json::array();                            // for the rooms of the scene
  Json done = Json::array(), refused = Json::array();  // ids; and {"id", "why"} for each that wasn't done
};
Outcome Spawn(Call& call, Database& database, int64_t scene, const Json& things);
Outcome Update(Call& call, Database& database, int64_t scene, const Json& things);
Outcome Remove(Database& database, int64_t scene, const Json& ids);

// As they are saved: those of the ids, or all from a place in the list on.
Json List(Database& database, int64_t scene, const Json& ids, int64_t from);
// False when somebody has changed it since.
bool TakeBack(Database& database, int64_t scene, const AgentBatches::Change& change);

}  // namespace SavedThings
