/*
 * Collects the files and the world identifier that a scene's stored JSON names, in one query.
 * UNION drops duplicates, so a file used by ten things is listed once.
 */
#include "service/spaces/Offers.h"

std::vector<std::string> OffersOf(Database& database, int64_t scene) {
  std::vector<std::string> offers;
  Rows rows = database.Ask(
      "SELECT json_each.value FROM elements, json_each(elements.content) WHERE elements.scene = ?1"
      " AND json_each.key IN ('Fichier', 'File', 'OBJFile', 'MTLFile', 'Description') AND json_each.type = 'text'"
      " UNION SELECT surroundings ->> 'identifier' FROM scenes WHERE id = ?1",
      scene);
  while (rows.Next()) offers.emplace_back(rows.Text(0));
  return offers;
}
