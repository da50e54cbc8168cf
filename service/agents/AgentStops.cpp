/*
 * Keeps one row for a stopped scene, with the second at which its stop ends; a stop runs out by
 * itself, since only ends that lie ahead are looked for.
 */
#include "service/agents/AgentStops.h"

#include <algorithm>

#include "service/accounts/Keys.h"

namespace {
constexpr const char* AgentStopTables[] = {
    "CREATE TABLE agentStops (scene INTEGER PRIMARY KEY REFERENCES scenes ON DELETE CASCADE, until INTEGER NOT NULL);"};
}

void AgentStops::AddTables(Storage& storage) { storage.Keep("agentStops", AgentStopTables); }

// The scene is the key, so a new stop replaces the old one, even with an earlier end. Zero or less
// counts as one minute.
void AgentStops::Stop(Database& database, int64_t scene, int64_t minutes) {
  database.Run("REPLACE INTO agentStops VALUES (?, ?)", scene,
               Keys::Now() + std::clamp<int64_t>(minutes, 1, Longest) * 60);
}

void AgentStops::Resume(Database& database, int64_t scene) {
  database.Run("DELETE FROM agentStops WHERE scene = ?", scene);
}

int64_t AgentStops::Until(Database& database, int64_t scene) {
  Rows rows = database.Ask("SELECT until FROM agentStops WHERE scene = ? AND until > ?", scene, Keys::Now());
  return rows.Next() ? rows.Number(0) : 0;
}
