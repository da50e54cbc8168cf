/*
 * Makes links that open a scene or a ready-made world in the program, and turns a scene's code
 * back into its numbers. Sharing a scene stores a code in sceneCodes the first time and finds the
 * same one later; looking up a code goes through that table the other way. The code only names the
 * scene: SceneToEnter is still asked whether this person may go in.
 */
#include "base/Random.h"
#include "base/Text.h"
#include "rooms/web/UrlPart.h"
#include "service/routing/Backend.h"
#include "service/spaces/Rights.h"
#include "service/spaces/Spaces.h"

namespace {

// Made when somebody first shares the scene. Nobody can guess one: it also leads to scenes that no list shows.
constexpr const char* SharingTables[] = {
    R"(CREATE TABLE sceneCodes (
         scene INTEGER PRIMARY KEY REFERENCES scenes ON DELETE CASCADE, code TEXT NOT NULL UNIQUE);)"};

std::string NewCode() {
  constexpr std::string_view Letters = "ABCDEFGHJKMNPQRSTUVWXYZ23456789";  // none that looks like another
  std::string code;
  // Each random byte picks one of 31 letters: 255 % 31 is 7, which gives H. The cast makes the
  // byte count from 0 to 255 also where char is signed.
  for (char byte : Secure::Bytes(8)) code += Letters[static_cast<uint8_t>(byte) % Letters.size()];
  return code;
}

// There is no web player here: the link opens the program itself.
HttpResponse Link(const char* mode, std::string_view id, std::string_view code) {
  return Reply::Data({{"url", std::string("quelt://openscene/") + mode + "/" + UrlPart(id)}, {"code", code}});
}

HttpResponse ShareScene(Call& call, Database& database) {
  int64_t scene = SceneToFind(database, call.person, WholeOf(call.body, "Id")).scene;
  // The scene is the primary key, so sharing again leaves the first code in place and links handed
  // out before go on working. That is why the code is read back and not taken from NewCode.
  database.Run("INSERT OR IGNORE INTO sceneCodes VALUES (?, ?)", scene, NewCode());
  Rows rows = database.Ask("SELECT code FROM sceneCodes WHERE scene = ?", scene);
  return Link("LearningMode", std::to_string(scene), rows.Next() ? rows.Text(0) : "");
}

HttpResponse ShareReadyMade(Call& call, Database& database) {
  Rows rows = database.Ask("SELECT name FROM worlds WHERE id = ?", WholeOf(call.body, "Id"));
  if (!rows.Next()) throw Refusal{404, "not_found", "There is no such space."};
  return Link("QueltSpace", rows.Text(0), "");
}

HttpResponse SceneOfCode(Call& call, Database& database) {
  Guesses::Try attempt = call.backend.guesses.Begin("code", "person " + std::to_string(call.person.id));
  const std::string code = TextOf(call.body, "Code");
  // Codes are made of capitals, so upper() also finds one typed in small letters.
  Rows rows = database.Ask("SELECT scene FROM sceneCodes WHERE code = upper(?)", code);
  const int64_t scene = rows.Next() ? rows.Number(0) : 0;
  if (scene) attempt.Right();
  SceneRights rights = SceneToEnter(database, call.person, scene);
  return Reply::Data({{"Id", std::to_string(rights.scene)}, {"idTp", std::to_string(rights.space)}});
}

}  // namespace

void AddSharing(Backend& backend) {
  backend.storage.Keep("sharing", SharingTables);
  backend.routes.Writes("POST /Scenes/shareLink", ShareScene);
  backend.routes.Reads("POST /QueltSpaces/shareLink", ShareReadyMade);
  backend.routes.Reads("POST /Scenes/byCode", SceneOfCode);
}
