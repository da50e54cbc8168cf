#include "service/routing/Backend.h"
#include "service/spaces/Rights.h"
#include "service/spaces/Spaces.h"

namespace {

constexpr const char* Tables[] = {
    R"(CREATE TABLE animations (
         scene INTEGER NOT NULL REFERENCES scenes ON DELETE CASCADE, element TEXT NOT NULL, type TEXT NOT NULL,
         content TEXT NOT NULL, PRIMARY KEY (scene, element));)"};

std::string Record(int64_t scene, std::string_view element, std::string_view type, std::string_view animations) {
  return With({{"SceneId", std::to_string(scene)}, {"objectid", element}, {"objecttype", type}}, "animations",
              animations);
}

HttpResponse OfScene(Call& call, Database& database) {
  int64_t scene = SceneToEnter(database, call.person, WholeOf(call.body, "SceneId")).scene;
  JsonList all;
  Rows rows = database.Ask("SELECT element, type, content FROM animations WHERE scene = ? ORDER BY element", scene);
  while (rows.Next()) all.Add(Record(scene, rows.Text(0), rows.Text(1), rows.Text(2)));
  return Reply::Text(all.Whole());
}

HttpResponse OfElement(Call& call, Database& database) {
  int64_t scene = SceneToEnter(database, call.person, WholeOf(call.body, "SceneId")).scene;
  std::string element = TextOf(call.body, "objectid");
  Rows rows = database.Ask("SELECT type, content FROM animations WHERE scene = ? AND element = ?", scene, element);
  if (!rows.Next()) return Reply::Text(Record(scene, element, TextOf(call.body, "objecttype"), "[]"));
  return Reply::Text(Record(scene, element, rows.Text(0), rows.Text(1)));
}

void Keep(Call& call, Database& database, const Json& record) {
  int64_t scene = SceneToEdit(database, call.person, WholeOf(record, "SceneId")).scene;
  const Json& animations = PartOf(record, "animations");
  database.Run("REPLACE INTO animations VALUES (?, ?, ?, ?)", scene, TextOf(record, "objectid"),
               TextOf(record, "objecttype"), animations.is_array() ? WriteJson(animations) : "[]");
}

HttpResponse SaveAll(Call& call, Database& database) {
  for (const Json& record : call.body) Keep(call, database, record);
  for (const Json& record : call.body) CheckSceneSize(database, WholeOf(record, "SceneId"));
  return Reply::Whole({{"success", true}, {"message", ""}});
}

HttpResponse SaveOne(Call& call, Database& database) {
  Keep(call, database, call.body);
  return OfElement(call, database);
}

}  // namespace

void AddAnimations(Backend& backend) {
  backend.storage.Keep("animations", Tables);
  backend.routes.Reads("POST /animations/get", OfElement, Routes::Large);
  backend.routes.Reads("POST /animations/get2", OfScene, Routes::Large);
  backend.routes.Writes("POST /animations/save", SaveAll);
  backend.routes.Writes("POST /animations/saveAnimationObject", SaveOne);
}
