/*
 * Tells what a person may do in a scene, lets its owner or an administrator give and take rights,
 * and finds accounts by address. Grant and Revoke both pass OwnScene before they touch
 * sceneRights, and leave the scene in `call.rightsChanged`. Check and Access read the same rights
 * through SceneToFind, which throws for a scene that is hidden from the asker.
 */
#include "service/routing/Backend.h"
#include "service/spaces/Rights.h"
#include "service/spaces/Spaces.h"

namespace {

HttpResponse Check(Call& call, Database& database) {
  SceneRights rights = SceneToFind(database, call.person, call.Number(0));
  // `permission` and `is_owner` can differ, because owns() is also true for administrators:
  // administrator 7 in a scene of person 3 gets "owner" and false. Who may only edit scenarios is
  // a "viewer" with `can_edit_scenarios` set.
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
  // SceneToFind comes first, so a hidden scene answers 404 here and the 403 below is only for
  // scenes that the asker can see anyway.
  SceneRights rights = SceneToFind(database, call.person, WholeOf(call.body, "sceneId"));
  if (!rights.owns(call.person)) throw Refusal{403, "forbidden", "This is not yours to decide."};
  return rights.scene;
}

HttpResponse Grant(Call& call, Database& database) {
  int64_t scene = OwnScene(call, database), person = WholeOf(call.body, "userId");
  call.rightsChanged = {scene};
  // The person column of sceneRights refers to no other table, so without this question a row for
  // an unknown number would be stored.
  if (!database.Ask("SELECT 1 FROM people WHERE id = ?", person).Next()) {
    throw Refusal{404, "not_found", "There is no such person."};
  }
  // A new row starts without the right to host. An existing row keeps that right, as the update
  // names only the two others. Granting with both flags off leaves a row of zeros rather than
  // none.
  database.Run(
      "INSERT INTO sceneRights VALUES (?, ?, ?, ?, 0) ON CONFLICT DO UPDATE SET"
      " editScene = excluded.editScene, editScenarios = excluded.editScenarios",
      scene, person, FlagOf(call.body, "canEditScene"), FlagOf(call.body, "canEditScenarios"));
  return Reply::Whole({{"success", true}, {"message", ""}});
}

HttpResponse Revoke(Call& call, Database& database) {
  const int64_t scene = OwnScene(call, database);
  call.rightsChanged = {scene};
  // The whole row goes, and the right to host with it. Where there was no row, the answer is still
  // success.
  database.Run("DELETE FROM sceneRights WHERE scene = ? AND person = ?", scene, WholeOf(call.body, "userId"));
  return Reply::Whole({{"success", true}, {"message", ""}});
}

// For its owner: who gets in, and who else may work on it.
HttpResponse Access(Call& call, Database& database) {
  const SceneRights rights = SceneToFind(database, call.person, call.Number(0));
  if (!rights.owns(call.person)) throw Refusal{403, "forbidden", "This is not yours to decide."};
  Json editors = Json::array();
  // A row that holds only the right to host doesn't make an editor, so it is left out.
  for (Rows rows = database.Ask("SELECT people.id, username FROM sceneRights JOIN people ON people.id = person"
                                " WHERE scene = ? AND (editScene OR editScenarios) ORDER BY username",
                                rights.scene);
       rows.Next();)
    editors.push_back({{"id", rows.Number(0)}, {"name", rows.Text(1)}});
  // Asks whether the space has a password at all. `rights.spaceAsks` can't serve here, as it is
  // false once the asker has opened the space.
  const bool spaceAsks =
      database.Ask("SELECT 1 FROM spaces WHERE id = ? AND password IS NOT NULL AND password <> ''", rights.space)
          .Next();
  return Reply::Data({{"visibility", rights.visibility},
                      {"isProtected", rights.isProtected || spaceAsks},
                      {"editors", std::move(editors)}});
}

// Finds the accounts of some addresses. Only makers of scenes may ask, to give the people they know their places.
HttpResponse Resolve(Call& call, Database& database) {
  constexpr size_t Most = 200;
  // One of three is enough: being an administrator, owning a space, or editing some scene. The
  // right to edit scenarios alone isn't.
  const bool makes = call.person.admin || database.Ask("SELECT 1 FROM spaces WHERE owner = ?", call.person.id).Next() ||
                     database.Ask("SELECT 1 FROM sceneRights WHERE person = ? AND editScene", call.person.id).Next();
  if (!makes) throw Refusal{403, "forbidden", "Only people who make scenes may ask this."};
  const Json& addresses = PartOf(call.body, "emails");
  // Checked before the loop, so a list that is too long costs no queries and counts no misses.
  if (!addresses.is_array() || addresses.size() > Most) throw Refusal{400, "invalid", "Ask for up to 200 addresses."};
  Json known = Json::array();
  for (const Json& one : addresses) {
    // An entry that gives no text is looked up as an empty one, instead of failing the whole
    // request.
    const std::string address = AsText(one).value_or("");
    Rows rows = database.Ask("SELECT id, email, first || ' ' || last FROM people WHERE email = ?", address);
    // Unknown addresses are left out without a word: of three with one unknown, two come back and
    // one miss is counted. So callers have to match by `email`, not by position.
    if (rows.Next())
      known.push_back({{"id", rows.Text(0)}, {"email", rows.Text(1)}, {"name", rows.Text(2)}});
    else
      call.backend.guesses.Missed(call.person.id);  // whoever tries many soon has to wait
  }
  return Reply::Data(std::move(known));
}

}  // namespace

void AddPermissions(Backend& backend) {
  backend.routes.Reads("GET /ScenePermissions/check/{}", Check);
  backend.routes.Reads("GET /ScenePermissions/access/{}", Access);
  // A read in spite of its POST: the addresses come in the body, and the handler only runs
  // SELECTs.
  backend.routes.Reads("POST /Users/resolve", Resolve);
  backend.routes.Writes("POST /ScenePermissions/grant", Grant);
  backend.routes.Writes("POST /ScenePermissions/revoke", Revoke);
}
