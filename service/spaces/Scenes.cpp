/*
 * Lists, saves, deletes and unlocks scenes, and serves the ready-made worlds that they can begin
 * with. The handlers that show a scene get its rights from SceneToFind or SceneToEnter first, so
 * people see only what is meant for them. SaveScene and Unlock check in a read, do the slow work
 * with passwords outside the database, and then write, where they check again what may have
 * changed in between. Saving and deleting leave the scene in `call.rightsChanged`.
 */
#include "base/Text.h"
#include "service/accounts/Keys.h"
#include "service/accounts/Secrets.h"
#include "service/accounts/StockWords.h"
#include "service/routing/Backend.h"
#include "service/spaces/Removal.h"
#include "service/spaces/Rights.h"
#include "service/spaces/Spaces.h"
#include "service/storage/NewNumber.h"

namespace {

// These steps build on each other, so their order matters: wrongPasswords is made by the first and
// dropped by a later one. The present shape of a table is its CREATE with all the ALTERs below;
// `scenes` gets `approval`, `place` and `bytes` that way. Columns that are added as NOT NULL need
// a default for the rows that already exist.
constexpr const char* SceneTables[] = {
    R"(CREATE TABLE worlds (  -- ready-made surroundings that a scene can begin with
         id INTEGER PRIMARY KEY, identifier TEXT NOT NULL UNIQUE, name TEXT NOT NULL, image TEXT NOT NULL DEFAULT '');
       CREATE TABLE scenes (
         id INTEGER PRIMARY KEY AUTOINCREMENT, space INTEGER NOT NULL REFERENCES spaces ON DELETE CASCADE,
         title TEXT NOT NULL, description TEXT NOT NULL, kind TEXT NOT NULL, world TEXT NOT NULL,
         surroundings TEXT NOT NULL DEFAULT '{}',  -- the world with its place, as clients keep it
         visibility TEXT NOT NULL DEFAULT 'listed', password TEXT NOT NULL DEFAULT '', image TEXT NOT NULL DEFAULT '');
       CREATE INDEX scenesOfSpace ON scenes (space);
       CREATE TABLE sceneRights (
         scene INTEGER NOT NULL REFERENCES scenes ON DELETE CASCADE, person INTEGER NOT NULL,
         editScene INTEGER NOT NULL, editScenarios INTEGER NOT NULL, host INTEGER NOT NULL,
         PRIMARY KEY (scene, person)) WITHOUT ROWID;
       CREATE TABLE unlocked (  -- who knew the password of a scene
         scene INTEGER NOT NULL REFERENCES scenes ON DELETE CASCADE, person INTEGER NOT NULL,
         PRIMARY KEY (scene, person)) WITHOUT ROWID;
       CREATE TABLE wrongPasswords (
         scene INTEGER NOT NULL REFERENCES scenes ON DELETE CASCADE, person INTEGER NOT NULL,
         times INTEGER NOT NULL, until INTEGER NOT NULL, PRIMARY KEY (scene, person)) WITHOUT ROWID;)",
    // "draft", "sent", "approved", "rejected" or "revoked"
    "ALTER TABLE scenes ADD COLUMN approval TEXT NOT NULL DEFAULT 'approved'", "DROP TABLE wrongPasswords",
    // Numbers are random; `place` is their order in a space.
    R"(ALTER TABLE scenes ADD COLUMN place INTEGER NOT NULL DEFAULT 0;
       UPDATE scenes SET place = id;)",
    // Games: one enters them, but no scene can begin with them.
    "ALTER TABLE worlds ADD COLUMN played INTEGER NOT NULL DEFAULT 0",
    // Of all that stands in it, as it was saved last.
    "ALTER TABLE scenes ADD COLUMN bytes INTEGER NOT NULL DEFAULT 0",
    R"(CREATE TABLE addedByOthers (  -- by how much somebody else than its owner has made a scene larger
         scene INTEGER NOT NULL REFERENCES scenes ON DELETE CASCADE, person INTEGER NOT NULL, bytes INTEGER NOT NULL,
         PRIMARY KEY (scene, person)) WITHOUT ROWID;
       CREATE INDEX addedByPerson ON addedByOthers (person, bytes);)"};

Json Worlds(Database& database) {
  Json worlds = Json::array();
  // Games are left out, because this list offers what a scene can begin with.
  Rows rows = database.Ask("SELECT id, identifier, name, image FROM worlds WHERE NOT played ORDER BY id");
  while (rows.Next()) {
    Json world{{"id", rows.Text(0)}, {"identifier", rows.Text(1)}, {"name", rows.Text(2)}, {"image", rows.Text(3)}};
    for (const char* part : {"position", "rotation", "scale"}) {
      // Only "scale" begins with an s, so `scaleX` is "1" while `positionX` and `rotationX` are
      // "0": the world at its own size, in the middle and not turned.
      for (const char* axis : {"X", "Y", "Z"}) world[std::string(part) + axis] = *part == 's' ? "1" : "0";
    }
    worlds.push_back(std::move(world));
  }
  return worlds;
}

HttpResponse ListWorlds(Call&, Database& database) { return Reply::Whole(Worlds(database)); }

// The same worlds as spaces to walk into, without a scene that somebody has made in them.
HttpResponse ListReadyMade(Call&, Database& database) {
  Json spaces = Json::array();
  // Games are included here, unlike in Worlds, since these are places to enter.
  Rows rows = database.Ask("SELECT id, identifier, name, image FROM worlds ORDER BY id");
  while (rows.Next()) {
    spaces.push_back({{"id", rows.Number(0)},
                      {"sceneId", nullptr},
                      {"sceneName", rows.Text(2)},
                      {"sceneObjectName", rows.Text(1)},
                      {"image", rows.Text(3)},
                      {"isQuest", 1},
                      {"isRiff", 1},
                      {"isMobile", 1},
                      {"isPc", 1},
                      {"link", ""},
                      {"etat", 1}});
  }
  return Reply::Whole(spaces);
}

// Spaces whose content comes from a place of its own: none.
HttpResponse ListSpacesApart(Call&, Database&) { return Reply::Whole(Json::array()); }

// Goes through all scenes of a space in their order and drops those that the asker may not see.
// Two things decide: SceneToFind throws for what is hidden, and of the rest, people who don't work
// on a scene get only what is open to all.
HttpResponse ListScenes(Call& call, Database& database) {
  Json scenes = Json::array();
  const auto people = call.backend.people();
  const int64_t space = WholeOf(call.body, "Id");
  // Without the password of a space, people see only the scenes on which they work there.
  Rows locked = database.Ask(
      "SELECT 1 FROM spaces WHERE id = ?1 AND password <> '' AND owner <> ?2 AND NOT ?3"
      " AND NOT EXISTS (SELECT 1 FROM openedSpaces WHERE space = ?1 AND person = ?2)",
      space, call.person.id, call.person.admin);
  // True when the space has no password, or when the asker owns it, is an administrator or has
  // opened it. A space that doesn't exist counts as open too, but has no scenes to show.
  const bool open = !locked.Next();
  const StockWords words(call, StockWords::Spaces);
  // The reason and the message are those of the latest approval, the one with the highest id.
  // Scenes with the same place are ordered by id, so the list doesn't change between two calls.
  Rows rows = database.Ask(
      "SELECT scenes.id, space, scenes.title, scenes.description, category, tags, scenes.image, see, kind, owner, "
      "world,"
      " approval, (SELECT code FROM sceneCodes WHERE scene = scenes.id),"
      " (SELECT reason FROM approvals WHERE scene = scenes.id ORDER BY id DESC LIMIT 1),"
      " (SELECT message FROM approvals WHERE scene = scenes.id ORDER BY id DESC LIMIT 1)"
      " FROM scenes JOIN spaces ON spaces.id = space WHERE space = ? ORDER BY scenes.place, scenes.id",
      space);
  while (rows.Next()) {
    SceneRights rights;
    // Here a refusal only means that this scene is left out; without the catch, one private scene
    // would fail the whole list.
    try {
      rights = SceneToFind(database, call.person, rows.Number(0));
    } catch (const Refusal&) {
      continue;
    }
    // All three must hold. An approved scene that is "unlisted", or a listed one that is still a
    // draft, is shown only to those who may edit it or its scenarios. The right to host isn't
    // enough.
    const bool forAll = open && rights.visibility == "listed" && rows.Text(11) == "approved";
    if (!forAll && !rights.mayEdit && !rights.mayScript) continue;
    // The counts are kept under keys such as "scene:42". A scene without an entry has nobody
    // inside.
    auto inside = people.find("scene:" + std::string(rows.Text(0)));
    // `Ordre` counts the scenes that this person gets and isn't the stored place: if the second of
    // three is hidden, the others are "1" and "2". The size is read before the new entry is added,
    // hence the + 1.
    scenes.push_back({{"Id", rows.Text(0)},
                      {"IdTPS", rows.Text(1)},
                      {"Titre", words(rows.Text(2))},
                      {"Description", words(rows.Text(3))},
                      {"Categorie", rows.Text(4)},
                      {"Tags", words.Tags(rows.Text(5))},
                      {"Image", rows.Text(6)},
                      {"See", rows.Text(7)},
                      {"Download", "0"},
                      {"Environnement", rows.Text(8)},
                      {"bgColor", ""},
                      {"idUser", rows.Text(9)},
                      {"Price", "0"},
                      {"Ordre", std::to_string(scenes.size() + 1)},
                      {"environnementUnity", rows.Text(10)},
                      {"player_count", inside == people.end() ? 0 : inside->second},
                      {"ApprovalStatus", rows.Text(11)},
                      {"Visibility", rights.visibility},
                      {"Protected", rights.isProtected},
                      {"Secured", rights.asks()}});
    // The key is missing, not empty, for a scene without a code.
    if (!rows.Empty(12)) scenes.back()["Code"] = rows.Text(12);
    // The reasons of an approval are between the scene's makers and the administrators.
    if (rights.mayEdit) scenes.back().update({{"ApprovalReason", rows.Text(13)}, {"ApprovalMessage", rows.Text(14)}});
  }
  return Reply::Data(std::move(scenes));
}

HttpResponse SceneInShort(Call& call, Database& database) {
  // A link never spares the password: who doesn't know it yet is asked for it, and then comes back.
  SceneRights rights = SceneToEnter(database, call.person, WholeOf(call.body, "Id"));
  // A scene without an image of its own shows that of its space.
  Rows rows = database.Ask(
      "SELECT scenes.title, spaces.title, scenes.description, username, iif(scenes.image = '', spaces.image,"
      " scenes.image), approval, (SELECT code FROM sceneCodes WHERE scene = scenes.id) FROM scenes JOIN spaces ON "
      "spaces.id = space JOIN people ON people.id = owner"
      " WHERE scenes.id = ?",
      rights.scene);
  rows.Next();
  const StockWords words(call, StockWords::Spaces);
  Json scene{{"Id", std::to_string(rights.scene)},
             {"idTp", std::to_string(rights.space)},
             {"Titre", words(rows.Text(0))},
             {"TitreTp", words(rows.Text(1))},
             {"Description", words(rows.Text(2))},
             {"Owner", rows.Text(3)},
             {"OwnerId", std::to_string(rights.owner)},
             {"secured", rights.asks()},
             {"Image", rows.Text(4)},
             {"ApprovalStatus", rows.Text(5)}};
  if (!rows.Empty(6)) scene["Code"] = rows.Text(6);
  return Reply::Data(std::move(scene));
}

void CheckScenePassword(const std::string& password) {
  // Eight spaces are long enough but blank, and are refused with the same reason as a short
  // password.
  if (Text::Length(password) < 8 || Text::IsBlank(password)) {
    throw Refusal{400, "password_too_short", "The password needs 8 characters."};
  }
  // This limit is in bytes: 40 characters of 2 bytes each make 80 and are too many.
  if (password.size() > 72) throw Refusal{400, "password_too_long", "The password is too long."};
}

// Adds a scene, or changes what is sent of the one that the request names. A password that is sent as null is taken
// away.
HttpResponse SaveScene(Call& call) {
  // A scene of 0 means a new one. Both the adding and the editing route come here, and this number
  // alone decides between them; `space` matters only for a new scene.
  int64_t scene = WholeOf(call.body, "Id"), space = WholeOf(call.body, "idTp");
  std::optional<std::string> title = ChangedText(call.body, "Titre", LongestTitle);
  const StockWords words(call, StockWords::Spaces);
  // Trimmed before the check below, so a title of nothing but spaces counts as empty.
  if (title) title = words.InEnglish(Text::Trim(*title));
  std::string visibility = TextOf(call.body, "Visibility");
  // A title that is sent must not be empty; one that isn't sent is fine only for a scene that
  // exists. Scene 5 without a title keeps its old one, while a new scene without a title is
  // refused.
  if (title ? title->empty() : !scene) throw Refusal{400, "title_required", "The scene needs a title."};
  // An empty visibility passes, and leaves the scene as it is.
  if (visibility != "" && visibility != "listed" && visibility != "unlisted" && visibility != "private") {
    throw Refusal{400, "bad_visibility", "Nobody knows this visibility."};
  }
  // Refuses people without the right before a password is locked or an image kept for them. It
  // doesn't replace the checks in the write below, as rights can change until then.
  call.backend.storage.Read([&](Database& database) {
    // The two functions return different types; the cast makes both sides void, which the
    // conditional operator needs.
    scene ? (void)SceneToEdit(database, call.person, scene) : SpaceToChange(database, call.person, space);
  });
  if (!scene) call.CheckRoom();
  // `locked` stays empty unless a new password comes, and `image` unless a file does. The write
  // below relies on both.
  std::string password = TextOf(call.body, "Password"), locked, image;
  if (!password.empty()) {
    CheckScenePassword(password);
    locked = Secrets::Locked(password);
  }
  if (const Form::File* file = call.form.FileIn("image")) image = call.Keep(*file);
  const std::optional<std::string> world = ChangedText(call.body, "environnementUnity", LongestTitle),
                                   kind = ChangedText(call.body, "Environnement", LongestTitle);
  std::optional<std::string> description = ChangedText(call.body, "Description", LongestDescription);
  if (description) description = words.InEnglish(*description);

  return call.Write([&](Database& database) {
    if (!scene) {
      // Asked again inside the write, since the space may have been deleted or changed hands after
      // the first check.
      SpaceToChange(database, call.person, space);
      constexpr int64_t Most = 200;
      Rows count = database.Ask("SELECT count(*) FROM scenes WHERE space = ?", space);
      // Counted in the same write that adds the scene, so two requests can't both take the last
      // place: with 199 scenes one more is added, with 200 none.
      if (count.Next() && count.Number(0) >= Most)
        throw Refusal{409, "too_many", "This space has as many scenes as it can hold. Please begin another one."};
      // The new scene goes to the end: after places 1, 2 and 5 it gets 6. In an empty space max()
      // is NULL and it gets 1; the aggregate still gives one row, so the insert takes place. The
      // title is filled in by the update below, which new and old scenes share. "draft" is set
      // here because the column's default is "approved".
      scene = database.Add(
          "INSERT INTO scenes (id, place, space, title, description, kind, world, approval)"
          " SELECT ?1, coalesce(max(place), 0) + 1, ?2, '', '', '1', '', 'draft' FROM scenes WHERE space = ?2",
          NewNumber(database, "scenes"), space);
    }
    // The right to edit a scene doesn't include the right to decide who sees it.
    SceneRights rights = SceneToEdit(database, call.person, scene);
    if (!rights.owns(call.person)) throw Refusal{403, "forbidden", "This is not yours to change."};
    // What wasn't sent arrives as NULL and keeps the old value. An empty kind, image or visibility
    // keeps it too, but an empty description does clear the old one.
    database.Run(
        "UPDATE scenes SET title = coalesce(?1, title), description = coalesce(?2, description),"
        " kind = coalesce(nullif(?3, ''), kind), image = iif(?4 = '', image, ?4),"
        " visibility = iif(?5 = '', visibility, ?5) WHERE id = ?6",
        title, description, kind, image, visibility, scene);
    // Whether the key was sent decides, not its value: null leaves `locked` empty and so removes
    // the password, while a request without the key doesn't touch it.
    if (call.body.contains("Password")) database.Run("UPDATE scenes SET password = ? WHERE id = ?", locked, scene);
    // With a new password, those who knew the old one have to give it again.
    if (!locked.empty()) database.Run("DELETE FROM unlocked WHERE scene = ?", scene);
    // Run answers how many rows changed. Saving the same world again changes none, so the
    // surroundings, with the place that was given to them, aren't reset.
    if (world && database.Run("UPDATE scenes SET world = ?1 WHERE id = ?2 AND world <> ?1", world, scene)) {
      // Clients may send either the number of a world or its identifier. If neither fits, or it is
      // a game, the surroundings become an empty object.
      Rows rows =
          database.Ask("SELECT identifier FROM worlds WHERE (id = ?1 OR identifier = ?1) AND NOT played", *world);
      Json surroundings = Json::object();
      if (rows.Next()) {
        surroundings["identifier"] = rows.Text(0);
        for (const char* part : {"position", "scale", "rotation"}) {
          for (const char* axis : {"X", "Y", "Z"}) surroundings[std::string(part) + axis] = *part == 's' ? "1" : "0";
        }
      }
      database.Run("UPDATE scenes SET surroundings = ? WHERE id = ?", WriteJson(surroundings), scene);
    }
    // Read again after the updates, so that the answer has the new visibility and protection and
    // not those from before.
    rights = SceneToFind(database, call.person, scene);
    call.rightsChanged = {scene};
    return Reply::Whole({{"Success", true},
                         {"success", true},
                         {"id", std::to_string(scene)},
                         {"Visibility", rights.visibility},
                         {"Protected", rights.isProtected}});
  });
}

HttpResponse DeleteScene(Call& call, Database& database) {
  SceneRights rights = SceneToEdit(database, call.person, WholeOf(call.body, "Id"));
  // Being allowed to edit a scene isn't enough to delete it.
  if (!rights.owns(call.person)) throw Refusal{403, "forbidden", "This is not yours to change."};
  // The last number would take all scenes of a space; -1 matches none, so only this one goes.
  Removal::Scenes(call.backend.storage, database, rights.scene, -1);
  call.rightsChanged = {rights.scene};
  return Reply::Data(Json::array());
}

HttpResponse Unlock(Call& call) {
  int64_t scene = WholeOf(call.body, "Id"), person = call.person.id;
  // A scene without a password of its own asks for that of its space.
  std::string locked = call.backend.storage.Read([&](Database& database) {
    // Called only for its refusal: a scene that is hidden from this person can't be unlocked, even
    // with the right password.
    SceneToFind(database, call.person, scene);
    Rows rows = database.Ask(
        "SELECT iif(scenes.password <> '', scenes.password, spaces.password) FROM scenes"
        " JOIN spaces ON spaces.id = space WHERE scenes.id = ?",
        scene);
    rows.Next();
    return std::string(rows.Text(0));
  });
  // Without any password there is nothing to guess, and no attempt is counted.
  if (!locked.empty()) {
    // The attempt begins before the password is compared, and Right() is reached only when it
    // fits; a wrong one leaves by the throw without it.
    Guesses::Try attempt =
        call.backend.guesses.Begin("scene " + std::to_string(scene), "person " + std::to_string(person));
    if (!Secrets::Opens(TextOf(call.body, "password"), locked)) {
      throw Refusal{403, "scene_password_invalid", "This is not the password."};
    }
    attempt.Right();
  }
  return call.Write([&](Database& database) {
    // Compares with the stored password once more: if it was changed after the read above, no row
    // is added, and knowing the old one doesn't open the scene. Unlocking twice is harmless. The
    // row covers this scene alone, even when the password was that of its space.
    database.Run(
        "INSERT OR IGNORE INTO unlocked SELECT scenes.id, ? FROM scenes JOIN spaces ON spaces.id = space"
        " WHERE scenes.id = ? AND iif(scenes.password <> '', scenes.password, spaces.password) = ?",
        person, scene, locked);
    return Reply::Done();
  });
}

}  // namespace

void AddScenes(Backend& backend) {
  backend.storage.Keep("scenes", SceneTables);
  // An owner pays 1,000 for each scene and for its bytes without those that others added: 50,000
  // bytes with 20,000 from others count as 31,000. A deleted scene stops counting at once, as its
  // new space Nowhere belongs to person 0.
  backend.storageUse.Count(
      "SELECT sum(1000 + max(0, bytes - (SELECT total(bytes) FROM addedByOthers WHERE scene = scenes.id)))"
      " FROM spaces JOIN scenes ON space = spaces.id WHERE owner = ?");
  // The other side of the count above: these 20,000 fall to the people who added them.
  backend.storageUse.Count("SELECT sum(bytes) FROM addedByOthers WHERE person = ?");
  backend.routes.Reads("POST /UnityEnvironments/getAll", ListWorlds);
  backend.routes.Reads("GET /queltSpaces", ListReadyMade);
  backend.routes.Reads("POST /spaces/getAll", ListSpacesApart);
  backend.routes.Reads("POST /scenes/getAll", ListScenes, Routes::Large);
  backend.routes.Reads("POST /scenes/details_mini", SceneInShort);
  // Handlers under Works get no database and open their own reads and writes, so locking or trying
  // a password holds up no write.
  backend.routes.Works("POST /scenes/add", SaveScene, Routes::Slow);
  backend.routes.Works("POST /scenes/edit", SaveScene, Routes::Slow);
  backend.routes.Writes("POST /scenes/delete", DeleteScene);
  backend.routes.Works("POST /scenes/unlock", Unlock, Routes::Slow);
}
