#include "service/blocks/Pages.h"
#include "service/routing/Backend.h"
#include "service/spaces/Rights.h"

namespace {

// What happens in a scene as the older editor wrote it: lists that are kept as they came.
constexpr const char* Tables[] = {
    R"(CREATE TABLE olderLists (
         scene INTEGER NOT NULL REFERENCES scenes ON DELETE CASCADE, name TEXT NOT NULL, content TEXT NOT NULL,
         PRIMARY KEY (scene, name)) WITHOUT ROWID;)"};

constexpr char Events[] = "events", Tasks[] = "tasks";

template <const char* Name>
HttpResponse Save(Call& call, Database& database) {
  int64_t scene = SceneToScript(database, call.person, WholeOf(call.body, "sceneId")).scene;
  const Json& list = PartOf(call.body, Name);
  if (!list.is_array()) throw Refusal{400, "unreadable", std::string("The request has no ") + Name + "."};
  database.Run("REPLACE INTO olderLists VALUES (?, ?, ?)", scene, Name, WriteJson(list));
  return Reply::Whole(call.body);
}

Json ListOf(Call& call, Database& database, const char* name) {
  int64_t scene = SceneToEnter(database, call.person, WholeOf(call.body, "sceneId")).scene;
  Rows rows = database.Ask("SELECT content FROM olderLists WHERE scene = ? AND name = ?", scene, name);
  return rows.Next() ? ReadJson(rows.Text(0)).OrDefault() : Json::array();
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
  backend.storage.Keep("events", Tables);
  backend.routes.Writes("POST /unityevents/save", Save<Events>);
  backend.routes.Reads("POST /unityevents/get", EventsByPage, Routes::Large);
  backend.routes.Writes("POST /unitytasks/save", Save<Tasks>);
  backend.routes.Reads("POST /unitytasks/get", AllTasks, Routes::Large);
}
