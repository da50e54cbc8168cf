#pragma once
#include "service/agents/AgentBatches.h"

// Agents' changes to the block programs of a scene and the documents of a library. Both may be megabytes: what takes
// time is done at once, and what is returned does the rest in a write. Rights and versions are checked there, where
// people's own programs are.
namespace SavedPages {

using AgentBatches::Outcome, AgentBatches::Work;
Work ToWrite(Call& call, int64_t scene, const Json& wanted);
Work ToRemove(Call& call, int64_t scene, const std::string& page);
Work ToWriteDocument(Call& call, const Json& wanted);
// One that the program itself made for an agent.
std::optional<AgentBatches::Change> MadeDocument(Database& database, const Person& person, const std::string& kind,
                                                 const std::string& id);

// The whole of one when the arguments name it, else all of a kind in short.
Json Documents(Backend& backend, Database& database, const Person& person, const Json& wanted);

Json List(Database& database, int64_t scene);
Json Read(Database& database, int64_t scene, const std::string& page);  // a Refusal of 404 when there is none
Json PageOp(Database& database, int64_t scene, const std::string& page);

// Answers false when somebody has changed it since; none where that is known already.
using Undo = std::function<bool(Database&)>;
Undo ToTakeBack(Call& call, int64_t scene, const AgentBatches::Change& change);
Undo ToTakeBackDocument(Call& call, const AgentBatches::Change& change);

}  // namespace SavedPages
