#pragma once
#include "service/agents/AgentBatches.h"

// Agents' changes to the block programs of a scene and the documents of a library. Rights and versions are checked
// where people's own programs are, in the same transaction.
namespace SavedPages {

struct Outcome {
  std::vector<AgentBatches::Change> changes;
  Json ops = Json::array(), answer;
};
Outcome Write(Call& call, Database& database, int64_t scene, const Json& wanted);
Outcome Remove(Call& call, Database& database, int64_t scene, const std::string& page);
Outcome WriteDocument(Call& call, Database& database, const Json& wanted);
// One that the program itself made for an agent.
std::optional<AgentBatches::Change> MadeDocument(Database& database, const Person& person, const std::string& kind,
                                                 const std::string& id);

// The whole of one when the arguments name it, else all of a kind in short.
Json Documents(Backend& backend, Database& database, const Person& person, const Json& wanted);

Json List(Database& database, int64_t scene);
Json Read(Database& database, int64_t scene, const std::string& page);  // a Refusal of 404 when there is none
Json PageOp(Database& database, int64_t scene, const std::string& page);

// False when somebody has changed it since.
bool TakeBack(Call& call, Database& database, int64_t scene, const AgentBatches::Change& change);
bool TakeBackDocument(Call& call, Database& database, const AgentBatches::Change& change);

}  // namespace SavedPages
