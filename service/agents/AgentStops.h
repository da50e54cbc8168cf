#pragma once
#include "service/storage/Storage.h"

// Scenes in which people have stopped agents for a while. Written down, so that a restart lets none go on; and read in
// the transaction of each change, so that none comes after a stop.
namespace AgentStops {

constexpr int64_t Longest = 15;  // minutes

void AddTables(Storage& storage);
void Stop(Database& database, int64_t scene, int64_t minutes);
void Resume(Database& database, int64_t scene);
int64_t Until(Database& database, int64_t scene);  // seconds since 1970; 0: agents may work

}  // namespace AgentStops
