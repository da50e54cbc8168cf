/*
 * Removes scenes in two steps: Removal::Scenes moves them to the space Nowhere, where SceneToFind
 * no longer finds them, and RemovePart then deletes what they held, one limited batch a call. What
 * is still to do stands in the database alone, as scenes in Nowhere, so GoOn can take it up again
 * at any time.
 */
#include "service/spaces/Removal.h"

#include "service/routing/Backend.h"

namespace {

// What can be large, each with how much of it goes at once. The rest goes with its scene.
struct Held {
  std::string_view sql;
  int64_t most;
};
// Events are found through their sessions, so they must stand before them. Each statement takes
// the scene first and then the limit.
constexpr Held All[] = {
    {"DELETE FROM elements WHERE id IN (SELECT id FROM elements WHERE scene = ? LIMIT ?)", 1000},
    {"DELETE FROM animations WHERE rowid IN (SELECT rowid FROM animations WHERE scene = ? LIMIT ?)", 1000},
    {"DELETE FROM pages WHERE id IN (SELECT id FROM pages WHERE scene = ? LIMIT ?)", 100},
    {"DELETE FROM labSnapshots WHERE id IN (SELECT id FROM labSnapshots WHERE scene = ? LIMIT ?)", 5},
    {"DELETE FROM sessionEvents WHERE (session, id) IN (SELECT session, sessionEvents.id FROM sessions"
     " JOIN sessionEvents ON session = sessions.id WHERE scene = ? LIMIT ?)",
     500},
    {"DELETE FROM sessions WHERE id IN (SELECT id FROM sessions WHERE scene = ? LIMIT ?)", 20}};

// Answers whether there is more.
bool RemovePart(Database& database) {
  int64_t scene = 0;
  if (Rows rows = database.Ask("SELECT id FROM scenes WHERE space = ?", Removal::Nowhere); rows.Next())
    scene = rows.Number(0);
  if (!scene) return false;
  for (const Held& held : All) {
    // A full batch means that there may be more. With 2,500 elements, two calls delete 1,000 each;
    // the third deletes 500 and goes on to the animations.
    if (database.Run(held.sql, scene, held.most) == held.most) return true;
  }
  // Reached only when nothing large is left. Tables that refer to the scene with ON DELETE CASCADE
  // are emptied by this. The answer is still true, as another scene may be waiting.
  database.Run("DELETE FROM scenes WHERE id = ?", scene);
  return true;
}

}  // namespace

void Removal::Scenes(Storage& storage, Database& database, int64_t scene, int64_t space) {
  // Scenes refer to a space that must exist, so Nowhere needs a row. Once it is there, this does
  // nothing.
  database.Run(
      "INSERT OR IGNORE INTO spaces (id, owner, type, title, description, category, tags, see)"
      " VALUES (?, 0, '', '', '', '', '', 0)",
      Nowhere);
  const std::string which = "SELECT id FROM scenes WHERE id = ?1 OR space = ?2";
  // These must go before the scenes are moved: afterwards `space = ?2` would no longer find them.
  for (const char* table : {"sceneRights", "sceneCodes", "approvals"})
    database.Run("DELETE FROM " + std::string(table) + " WHERE scene IN (" + which + ")", scene, space);
  database.Run("UPDATE scenes SET space = ?3 WHERE id = ?1 OR space = ?2", scene, space, Nowhere);
  RemovePart(database);  // most are small, and gone by now
  storage.InParts(RemovePart);
}

void Removal::GoOn(Backend& backend) { backend.storage.InParts(RemovePart); }
