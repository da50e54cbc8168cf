/*
 * Works out what a person may do with a scene or a space, and throws a Refusal when that isn't
 * enough. SceneToFind asks the database and fills SceneRights; SceneToEnter, SceneToEdit and
 * SceneToScript call it first and then demand one thing more. So a hidden scene answers 404 before
 * a 403 could tell that it exists.
 */
#include "service/spaces/Rights.h"

#include "service/spaces/Removal.h"

namespace {

void Need(bool may) {
  if (!may) throw Refusal{403, "forbidden", "This is not yours to change."};
}

}  // namespace

SceneRights SceneToFind(Database& database, const Person& person, int64_t scene) {
  // The LEFT JOIN keeps the scene for people without a row in sceneRights, whose rights then count
  // as 0. A private scene isn't protected by its own password, as only people who work on it can
  // find it.
  Rows rows = database.Ask(
      "SELECT scenes.space, spaces.owner, visibility, scenes.password <> '' AND visibility <> 'private',"
      " EXISTS (SELECT 1 FROM unlocked WHERE scene = scenes.id AND person = ?1),"
      " coalesce(editScene, 0), coalesce(editScenarios, 0), coalesce(host, 0), spaces.password <> ''"
      " AND NOT EXISTS (SELECT 1 FROM openedSpaces WHERE space = spaces.id AND person = ?1)"
      " FROM scenes JOIN spaces ON spaces.id = scenes.space"
      " LEFT JOIN sceneRights ON sceneRights.scene = scenes.id AND sceneRights.person = ?1"
      " WHERE scenes.id = ?2 AND scenes.space <> ?3",
      person.id, scene, Removal::Nowhere);
  if (rows.Next()) {
    SceneRights rights{scene, rows.Number(0), rows.Number(1), std::string(rows.Text(2)), rows.Number(3) != 0};
    bool owns = rights.owns(person);
    rights.mayEdit = owns || rows.Number(5);
    rights.mayScript = owns || rows.Number(6);
    rights.mayHost = owns || rows.Number(7);
    rights.spaceAsks = rows.Number(8) != 0;
    // Who works on a scene needs no password, neither its own nor that of its space. This has to
    // come after `mayEdit` and `mayScript` are set; the right to host doesn't count.
    rights.unlocked = rows.Number(4) || rights.mayEdit || rights.mayScript;
    if (!rights.hidden()) return rights;
  }
  // The same answer for a scene that never was, one being removed and a private one, so that the
  // asker can't tell them apart.
  throw Refusal{.status = 404, .reason = "not_found", .error = "This scene is gone or private.", .isGuess = true};
}

SceneRights SceneToEnter(Database& database, const Person& person, int64_t scene) {
  SceneRights rights = SceneToFind(database, person, scene);
  if (rights.asks()) throw Refusal{403, "scene_password_required", "This scene asks for its password."};
  return rights;
}

SceneRights SceneToEdit(Database& database, const Person& person, int64_t scene) {
  SceneRights rights = SceneToFind(database, person, scene);
  Need(rights.mayEdit);
  return rights;
}

SceneRights SceneToScript(Database& database, const Person& person, int64_t scene) {
  SceneRights rights = SceneToFind(database, person, scene);
  Need(rights.mayScript);
  return rights;
}

void SpaceToChange(Database& database, const Person& person, int64_t space) {
  Rows rows = database.Ask("SELECT owner FROM spaces WHERE id = ?", space);
  if (!rows.Next()) throw Refusal{404, "not_found", "This space is gone."};
  Need(person.admin || rows.Number(0) == person.id);
}
