/*
 * Writes elements so that the columns `parent` and `bytes` stay in step with the text; a write
 * that goes past these functions would leave them wrong.
 */
#include "service/spaces/ElementRows.h"

int64_t ElementRows::Add(Database& database, int64_t scene, int64_t kind, std::string_view number,
                         std::string_view content, std::string_view parent, std::optional<int64_t> id) {
  return database.Add(
      "INSERT INTO elements (id, scene, kind, number, content, parent, bytes) VALUES (?, ?, ?, ?, ?, ?, ?)", id, scene,
      kind, number, content, parent, std::ssize(content));
}

// Scene, kind and number stay as they were added.
void ElementRows::Change(Database& database, int64_t id, std::string_view content, std::string_view parent) {
  database.Run("UPDATE elements SET content = ?, parent = ?, bytes = ? WHERE id = ?", content, parent,
               std::ssize(content), id);
}
