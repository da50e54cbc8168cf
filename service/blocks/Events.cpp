#include <map>

#include "base/Merge.h"
#include "service/blocks/Pages.h"
#include "service/routing/Backend.h"
#include "service/spaces/Rights.h"

namespace {

// Lists that the older editor writes for a scene. They are kept as they came.
constexpr const char* EventTables[] = {
    R"(CREATE TABLE olderLists (
         scene INTEGER NOT NULL REFERENCES scenes ON DELETE CASCADE, name TEXT NOT NULL, content TEXT NOT NULL,
         PRIMARY KEY (scene, name)) WITHOUT ROWID;)"};

constexpr char Events[] = "events", Tasks[] = "tasks";

Json Stored(Database& database, int64_t scene, const char* name) {
  Rows rows = database.Ask("SELECT content FROM olderLists WHERE scene = ? AND name = ?", scene, name);
  return rows.Next() ? ReadJson(rows.Text(0)).OrDefault() : Json::array();
}

Json Under(std::string_view name, Json list) {
  Json all = Json::object();
  all[std::string(name)] = std::move(list);
  return all;
}

// Tasks have no ids of their own: each is that of its event, and there may be several.
Json WithIds(Json tasks) {
  std::map<std::string, int> times;
  for (Json& task : tasks) {
    if (!task.is_object()) continue;
    const std::string event = TextOf(task, "eventid");
    task["id"] = event + " " + std::to_string(++times[event]);
    task.erase("order");
  }
  return Under(Tasks, std::move(tasks));
}

// Two rooms may save one after the other: what was changed in one is laid over what the other has saved. Who doesn't
// say what he had read replaces all of it.
Json LaidOver(const Json& stored, const Json& before, const Json& list, std::string_view name) {
  if (!before.is_array()) return list;
  if (name != Tasks) return Merge::Onto(Under(name, stored), Under(name, before), Under(name, list))[std::string(name)];
  Json tasks = Merge::Onto(WithIds(stored), WithIds(before), WithIds(list))[Tasks];
  int order = 0;
  for (Json& task : tasks) {
    if (!task.is_object()) continue;
    task.erase("id");
    task["order"] = order++;
  }
  return tasks;
}

template <const char* Name>
HttpResponse Save(Call& call, Database& database) {
  int64_t scene = SceneToScript(database, call.person, WholeOf(call.body, "sceneId")).scene;
  const Json& list = PartOf(call.body, Name);
  if (!list.is_array()) throw Refusal{400, "unreadable", std::string("The request has no ") + Name + "."};
  Json all = LaidOver(Stored(database, scene, Name), PartOf(call.body, "before"), list, Name);
  const std::string text = WriteJson(all);
  constexpr size_t Largest = 16 << 20;
  if (text.size() > Largest) throw Refusal{413, "too_large", "The scene holds too much. Please begin another one."};
  database.Run("REPLACE INTO olderLists VALUES (?, ?, ?)", scene, Name, text);
  Json answer = call.body;
  answer.erase("before");
  answer[Name] = std::move(all);
  return Reply::Whole(answer);
}

Json ListOf(Call& call, Database& database, const char* name) {
  return Stored(database, SceneToEnter(database, call.person, WholeOf(call.body, "sceneId")).scene, name);
}

HttpResponse EventsByPage(Call& call, Database& database) {
  constexpr int64_t Most = 500;
  Json all = ListOf(call, database, Events), some = Json::array();
  int64_t count = std::ssize(all), page = std::clamp<int64_t>(WholeOf(call.body, "page"), 0, count);  // from 0
  for (int64_t i = page * Most; i < std::min(count, (page + 1) * Most); ++i)
    some.push_back(all[static_cast<size_t>(i)]);
  return Reply::Whole({{"sceneId", TextOf(call.body, "sceneId")},
                       {"tpId", TextOf(call.body, "tpId")},
                       {"totalPages", std::to_string((count + Most - 1) / Most)},
                       {"page", std::to_string(page)},
                       {Events, std::move(some)}});
}

HttpResponse AllTasks(Call& call, Database& database) {
  return Reply::Whole({{"sceneId", TextOf(call.body, "sceneId")},
                       {"tpId", TextOf(call.body, "tpId")},
                       {Tasks, ListOf(call, database, Tasks)}});
}

}  // namespace

void AddEvents(Backend& backend) {
  backend.storage.Keep("events", EventTables);
  backend.routes.Writes("POST /unityevents/save", Save<Events>);
  backend.routes.Reads("POST /unityevents/get", EventsByPage, Routes::Large);
  backend.routes.Writes("POST /unitytasks/save", Save<Tasks>);
  backend.routes.Reads("POST /unitytasks/get", AllTasks, Routes::Large);
}
