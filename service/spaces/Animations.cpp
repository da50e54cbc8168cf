/*
 * Keeps the animations of scene elements, one JSON list for each element of a scene, and answers
 * them for one element or a whole scene. The lists pass through as text: Keep stores them and
 * Record sets them into an answer. Both ways of saving first check the right to edit, then take a
 * SceneSize, write, and check that size last. They need the flag that AskForRoom puts into
 * call.prepared.
 */
#include "service/routing/Backend.h"
#include "service/spaces/Rights.h"
#include "service/spaces/SceneSize.h"
#include "service/spaces/Spaces.h"

namespace {

constexpr const char* AnimationTables[] = {
    R"(CREATE TABLE animations (
         scene INTEGER NOT NULL REFERENCES scenes ON DELETE CASCADE, element TEXT NOT NULL, type TEXT NOT NULL,
         content TEXT NOT NULL, PRIMARY KEY (scene, element));)"};

// `animations` must be JSON text already, as Keep stores it; the other values become strings.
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
  // An element without a row is no error: it gets an empty list and the type that the asker named.
  if (!rows.Next()) return Reply::Text(Record(scene, element, TextOf(call.body, "objecttype"), "[]"));
  return Reply::Text(Record(scene, element, rows.Text(0), rows.Text(1)));
}

// Scene and element are the primary key, so REPLACE leaves one row for each pair. What is no list
// is stored as an empty one.
void Keep(Database& database, int64_t scene, const Json& record) {
  const Json& animations = PartOf(record, "animations");
  database.Run("REPLACE INTO animations VALUES (?, ?, ?, ?)", scene, TextOf(record, "objectid"),
               TextOf(record, "objecttype"), animations.is_array() ? WriteJson(animations) : "[]");
}

// Leaves a bool, the type that any_cast in both saving handlers asks for; with another one they
// would throw.
void AskForRoom(Call& call) { call.prepared = call.IsFull(); }

HttpResponse SaveAll(Call& call, Database& database) {
  if (call.body.size() > MostElements) throw SceneTooLarge();
  std::set<int64_t> scenes;
  for (const Json& record : call.body) scenes.insert(WholeOf(record, "SceneId"));
  // One request may touch several scenes: the right to each is checked before the first row is
  // written.
  for (int64_t scene : scenes) SceneToEdit(database, call.person, scene);
  const bool isFull = std::any_cast<bool>(call.prepared);
  std::vector<SceneSize> sizes;
  for (int64_t scene : scenes) sizes.emplace_back(database, scene, call.person, isFull);
  for (const Json& record : call.body) Keep(database, WholeOf(record, "SceneId"), record);
  for (const SceneSize& size : sizes) size.Check(database);
  return Reply::Whole({{"success", true}, {"message", ""}});
}

HttpResponse SaveOne(Call& call, Database& database) {
  const int64_t scene = SceneToEdit(database, call.person, WholeOf(call.body, "SceneId")).scene;
  const SceneSize size(database, scene, call.person, std::any_cast<bool>(call.prepared));
  Keep(database, scene, call.body);
  size.Check(database);
  return OfElement(call, database);
}

}  // namespace

void AddAnimations(Backend& backend) {
  backend.storage.Keep("animations", AnimationTables);
  backend.routes.Reads("POST /animations/get", OfElement, Routes::Large);
  backend.routes.Reads("POST /animations/get2", OfScene, Routes::Large);
  backend.routes.Writes("POST /animations/save", SaveAll, AskForRoom);
  backend.routes.Writes("POST /animations/saveAnimationObject", SaveOne, AskForRoom);
}
