/*
 * Prepares a service and a bare program for tests in rooms. Places, pages and most rights are
 * written straight into the service's database file, while `LetWrite` and the `LetOnlyPlay` for
 * one scene go through its web routes. `AddPlaces` comes before anybody registers, because a
 * trigger gives people their rights at that moment. On the program's side `AddScenes` comes first,
 * then `SignIn`, then `Enter`, and the caller's `Until` lets time pass while they wait.
 */
#include "tests/support/app/PlainWorld.h"

#include "app/backend/client/Login.h"
#include "app/backend/session/SceneData.h"
#include "app/backend/session/TPSaver.h"
#include "app/backend/session/UserData.h"
#include "app/network/BundleSpawner.h"
#include "app/network/Multiplayer.h"
#include "app/network/RoomManager.h"
#include "app/network/VirtualWorldManager.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "engine/render/Camera.h"
#include "service/storage/Database.h"
#include "tests/support/rooms/Account.h"

using Quelt::Creator::QueltCreatorNet;

namespace {
std::string FileOf(const ServiceProcess& service) { return service.Certificate().parent_path() / "quelt.db"; }
// As an administrator does it, so that the rooms hear of it.
void Let(const ServiceProcess& service, const std::string& route, int scene, const std::string& name) {
  // Each call registers a keeper of its own, keeper1, then keeper2, so that names don't clash.
  static int keepers = 0;
  const std::string keeper = "keeper" + std::to_string(++keepers);
  Web web;
  web.Trust(service.address(), service.Certificate());
  Account account = Account::Register(web, service.address(), keeper, "secret of " + keeper);
  Database database(FileOf(service), Database::Use::Write);
  // The account must exist before this, and must be an administrator before the request below.
  database.Run("UPDATE people SET admin = 1 WHERE username = ?", keeper);
  int64_t person = 0;
  {
    Rows rows = database.Ask("SELECT id FROM people WHERE username = ?", name);
    if (rows.Next()) person = rows.Number(0);
  }
  // Still 0 if nobody has that name, and then nothing is asked of the service.
  if (person)
    account.Post(route, {{"sceneId", scene}, {"userId", person}, {"canEditScene", true}, {"canEditScenarios", true}});
}
}  // namespace

void PlainWorld::AddPlaces(const ServiceProcess& service) {
  Database database(FileOf(service), Database::Use::Write);
  // The recursion counts from 1 and adds one while n is below 300, so the scenes are 1 to 300. The
  // trigger then gives each new person a row of rights for every scene; people who were there
  // before get none.
  database.RunAll(
      "INSERT INTO spaces (id, owner, type, title, description, category, tags, see) VALUES (1, 0, '', 'Space', '', '',"
      " '', 1);"
      "WITH RECURSIVE numbers (n) AS (VALUES (1) UNION ALL SELECT n + 1 FROM numbers WHERE n < 300)"
      " INSERT INTO scenes (id, space, title, description, kind, world) SELECT n, 1, 'Scene', '', '1', '' FROM "
      "numbers;"
      "CREATE TRIGGER editors AFTER INSERT ON people BEGIN"
      " INSERT INTO sceneRights SELECT id, NEW.id, 1, 0, 0 FROM scenes; END;");
}

void PlainWorld::KeepPage(const ServiceProcess& service, int scene, const UnifiedPageDocument& page) {
  Database database(FileOf(service), Database::Use::Write);
  // Name and version stand in columns of their own as well as in the document, and both come from
  // the same page, so they agree.
  database.Run(
      "REPLACE INTO pages (scene, page, name, person, version, made, changed, document)"
      " VALUES (?, ?, ?, 0, ?, '', '', ?)",
      scene, page.PageId, page.PageName, page.Version, Record::Write(page));
}

void PlainWorld::LetWrite(const ServiceProcess& service, int scene, const std::string& name) {
  Let(service, "/ScenePermissions/grant", scene, name);
}

void PlainWorld::LetOnlyPlay(const ServiceProcess& service, int scene, const std::string& name) {
  Let(service, "/ScenePermissions/revoke", scene, name);
}

void PlainWorld::LetOnlyPlay(const ServiceProcess& service, const std::string& maker) {
  // `AddPlaces` must have run, or there is no trigger to drop. The maker must have registered
  // already: whoever comes later gets 0 from the new trigger, the maker too. The update takes the
  // right from those who are already there.
  Database database(FileOf(service), Database::Use::Write);
  database.RunAll(
      "DROP TRIGGER editors;"
      "CREATE TRIGGER editors AFTER INSERT ON people BEGIN"
      " INSERT INTO sceneRights SELECT id, NEW.id, 0, 0, 0 FROM scenes; END;");
  database.Run("UPDATE sceneRights SET editScene = 0 WHERE person NOT IN (SELECT id FROM people WHERE username = ?)",
               maker);
}

void PlainWorld::LetHost(const ServiceProcess& service, const std::string& name) {
  Database database(FileOf(service), Database::Use::Write);
  // Changes only rows that exist, so the person must have registered after `AddPlaces`.
  database.Run("UPDATE sceneRights SET host = 1 WHERE person = (SELECT id FROM people WHERE username = ?)", name);
}

void PlainWorld::AddScenes() {
  for (const char* name : {"HomeScene", "GeneralScene"}) {
    // Compared as a string, since two `const char*` would be compared by address. The result is
    // kept in the function, which builds either scene.
    Scenes::Add(name, [home = name == std::string("HomeScene")](Scene& scene) {
      Node& eye = scene.Add("Eye");
      eye.tag = "MainCamera";
      eye.Add<Camera>();  // until there is one, the loading cover stays
      if (home) {
        scene.Add("RoomManager").Add<RoomManager>();
      } else {
        scene.Add("Keeper").Add<VirtualWorldManager>();
        scene.Add("Spawner").Add<BundleSpawner>();
      }
    });
  }
}

void PlainWorld::SignIn(const std::string& name, const Until& until) {
  // Registers rather than connects, so the name must be new to the service.
  Task<Login> login = Login::Ask("/users/register", {.Nom = "Tester",
                                                     .Prenom = name,
                                                     .Username = name,
                                                     .Password = "secret of " + name,
                                                     .Email = name + "@example.org"});
  Expect(until([&] { return login.Done(); }) && login.Result().user, name + " can't sign in");
  UserData& user = *UserData::Instance.Get();
  user.isLoggedIn = true;
  user.token = login.Result().user->token.value_or("");
  user.id = login.Result().user->Id.value_or("");
}

void PlainWorld::Enter(int scene, const Until& until) {
  // Which scene is meant is set before the button is pressed, as the call below passes only a
  // title and the name of the program's scene.
  SceneData::instance.Get()->SceneToLoadName = "GeneralScene";
  TPSaver::Instance->sceneID = scene;
  Expect(until([] { return Multiplayer::Client().ready(); }), "No line to the rooms");
  RoomManager::Instance->OnEnterButtonClicked("Fire drill", "GeneralScene");
  // The scene can be active before the room's net is there, so both are awaited.
  const auto here = [] { return Scenes::Active().name == "GeneralScene" && QueltCreatorNet::Here(); };
  Expect(until(here), "No way into a room");
}

Ref<SceneMaker> PlainWorld::Open(Stage& stage) {
  Node& all = stage.Add("AllObjects");
  return stage.Add("SceneMaker").Add<SceneMaker>([&](SceneMaker& made) {
    // The parent is set before `BuildParents` is called.
    made.AllObjectsParent = all;
    made.BuildParents();
  });
}
