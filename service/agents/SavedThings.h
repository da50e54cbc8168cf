#pragma once
#include "service/agents/AgentBatches.h"

// Agents' changes to the saved things of a scene. The scene and the right to edit it are checked in the transaction of
// the write.
namespace SavedThings {

using AgentBatches::Outcome, AgentBatches::Work;
// Their answers have the ids of those that were done, and why others weren't.
Work ToSpawn(Call& call, int64_t scene, const Json& things);
Work ToUpdate(Call& call, int64_t scene, const Json& things);
Outcome Remove(Database& database, int64_t scene, const Json& ids);

// As they are saved: those of the ids, or all from a place in the list on.
Json List(Database& database, int64_t scene, const Json& ids, int64_t from);
// Reads what it takes to take a change back. What it answers does so in a write. Either is false, or answers that, when
// somebody has changed it since.
std::function<bool(Database&)> ToTakeBack(Database& database, int64_t scene, const AgentBatches::Change& change);

}  // namespace SavedThings
