#include "service/routing/Backend.h"
#include "service/spaces/Rights.h"
#include "service/spaces/Spaces.h"

namespace {

HttpResponse Check(Call& call, Database& database) {
  SceneRights rights = SceneToFind(database, call.person, call.Number(0));
  return Reply::Data({{"scene_id", rights.scene},
                      {"user_id", call.person.id},
                      {"permission", rights.owns(call.person) ? "owner"
                                     : rights.mayEdit         ? "editor"
                                                              : "viewer"},
                      {"is_owner", call.person.id == rights.owner},
                      {"can_edit_scene", rights.mayEdit},
                      {"can_edit_scenarios", rights.mayScript},
                      {"can_host", rights.mayHost},
                      {"has_required_permission", rights.mayEdit}});
}

// Only who owns a scene lets others work on it.
int64_t OwnScene(Call& call, Database& database) {
  SceneRights rights = SceneToFind(database, call.person, WholeOf(call.body, "sceneId"));
  if (!rights.owns(call.person)) throw Refusal{403, "forbidden", "This is not yours to decide."};
  return rights.scene;
}

HttpResponse Grant(Call& call, Database& database) {
  int64_t scene = OwnScene(call, database), person = WholeOf(call.body, "userId");
  call.rightsChanged = {scene};
  if (!database.Ask("SELECT 1 FROM people WHERE id = ?", person).Next()) {
    throw Refusal{404, "not_found", "There is no such person."};
  }
  database.Run(
      "INSERT INTO sceneRights VALUES (?, ?, ?, ?, 0) ON CONFLICT DO UPDATE SET"
      " editScene = excluded.editScene, editScenarios = excluded.editScenarios",
      scene, person, FlagOf(call.body, "canEditScene"), FlagOf(call.body, "canEditScenarios"));
  return Reply::Whole({{"success", true}, {"message", ""}});
}

HttpResponse Revoke(Call& call, Database& database) {
  const int64_t scene = OwnScene(call, database);
  call.rightsChanged = {scene};
  database.Run("DELETE FROM sceneRights WHERE scene = ? AND person = ?", scene, WholeOf(call.body, "userId"));
  return Reply::Whole({{"success", true}, {"message", ""}});
}

}  // namespace

void AddPermissions(Backend& backend) {
  backend.routes.Reads("GET /ScenePermissions/check/{}", Check);
  backend.routes.Writes("POST /ScenePermissions/grant", Grant);
  backend.routes.Writes("POST /ScenePermissions/revoke", Revoke);
}
