#pragma once
#include "service/routing/Routes.h"

// A key with which somebody lets an AI agent work for them. It opens the tools of agents and nothing else, and ends
// with their password.
struct AgentKey {
  std::string id, name;
  Person person;
};

namespace AgentKeys {

void AddTables(Storage& storage);
std::string Make(Database& database, const Person& person, const std::string& name);  // the key: it is kept as a hash
AgentKey Holder(Database& database, const HttpRequest& request, bool localAccounts);  // a Refusal of 401 when wrong
// Ended ones stay listed, as the last, while something that was done with them can be undone.
Json List(Database& database, const Person& person);
AgentKey Own(Database& database, const Person& person, std::string_view id);  // a Refusal of 404 when it isn't theirs
void End(Database& database, const AgentKey& key);

// Notes a call of a tool.
void NoteCall(Database& database, const AgentKey& key, std::string_view tool, std::string_view scene, bool ok);
Json Calls(Database& database, const AgentKey& key);

int64_t Milliseconds();  // since 1970

}  // namespace AgentKeys
