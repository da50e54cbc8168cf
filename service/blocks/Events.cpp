/*
 * Keeps the event list and the task list of a scene as JSON text, one row for each scene and list
 * name. Saving has two steps: Prepare lays the request over the stored list in a LaidOver, and
 * Save, inside the write, hands that the text stored by then and saves what it answers. Events are
 * read in pages, tasks all at once. Saving asks for SceneToScript, reading for SceneToEnter.
 */
#include <map>

#include "base/data/Merge.h"
#include "service/blocks/Pages.h"
#include "service/routing/Backend.h"
#include "service/spaces/Rights.h"
#include "service/spaces/SceneSize.h"
#include "service/storage/LaidOver.h"

namespace {

// Lists that the older editor writes for a scene. They are kept as they came.
constexpr const char* EventTables[] = {
    R"(CREATE TABLE olderLists (
         scene INTEGER NOT NULL REFERENCES scenes ON DELETE CASCADE, name TEXT NOT NULL, content TEXT NOT NULL,
         PRIMARY KEY (scene, name)) WITHOUT ROWID;)",
    R"(ALTER TABLE olderLists ADD COLUMN bytes INTEGER NOT NULL DEFAULT 0;
       UPDATE olderLists SET bytes = length(CAST(content AS BLOB));
       CREATE INDEX olderListSizes ON olderLists (scene, bytes);)",
    // They count among all that their scene holds.
    "UPDATE scenes SET bytes = bytes + (SELECT total(bytes) FROM olderLists WHERE scene = scenes.id)"};

// Named arrays, because Save and Prepare take them as template arguments, which a string literal
// can't be.
constexpr char Events[] = "events", Tasks[] = "tasks";

// A scene that has no such row reads as an empty list, so callers needn't tell the two apart.
std::string Stored(Database& database, int64_t scene, const char* name) {
  Rows rows = database.Ask("SELECT content FROM olderLists WHERE scene = ? AND name = ?", scene, name);
  return rows.Next() ? std::string(rows.Text(0)) : "[]";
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
    // Counts within one event: two tasks of event "7" become "7 1" and "7 2". The id thus depends
    // on their order in the list.
    task["id"] = event + " " + std::to_string(++times[event]);
    // Without this, a task that merely moved up or down would look changed to the merge. Over
    // numbers them again.
    task.erase("order");
  }
  return Under(Tasks, std::move(tasks));
}

// Two rooms may save one after the other: what was changed in one is laid over what the other has saved. Who doesn't
// say what he had read replaces all of it.
Json Over(const Json& stored, const Json& before, const Json& list, std::string_view name) {
  if (!before.is_array()) return list;
  if (name != Tasks) return Merge::Onto(Under(name, stored), Under(name, before), Under(name, list))[std::string(name)];
  Json tasks = Merge::Onto(WithIds(stored), WithIds(before), WithIds(list))[Tasks];
  // The ids served only the merge and go. The order is counted from 0 in the merged list, and
  // entries that are no objects don't use up a number.
  int order = 0;
  for (Json& task : tasks) {
    if (!task.is_object()) continue;
    task.erase("id");
    task["order"] = order++;
  }
  return tasks;
}

// Makes the changes that a request brings to one of the lists ready to be stored.
template <const char* Name>
void Prepare(Call& call) {
  call.CheckRoom();
  const int64_t scene = WholeOf(call.body, "sceneId");
  const Json& list = PartOf(call.body, Name);
  if (!list.is_array()) throw Refusal{400, "unreadable", std::string("The request has no ") + Name + "."};
  // Holds the call by reference, so it mustn't outlive it. It is kept in that same call's
  // `prepared`.
  auto both = std::make_shared<LaidOver>([&call](std::string_view stored) {
    std::string text =
        WriteJson(Over(ReadJson(stored).OrDefault(), PartOf(call.body, "before"), PartOf(call.body, Name), Name));
    // 16777216 bytes, measured on the merged text and not on the request, since both sides may add
    // to it.
    constexpr size_t Largest = 16 << 20;
    if (text.size() > Largest) throw Refusal{413, "too_large", "The scene holds too much. Please begin another one."};
    return text;
  });
  // The right is asked for before anything is merged, and again by Save, as it may have changed by
  // the time of the write.
  call.backend.storage.Read([&](Database& database) {
    SceneToScript(database, call.person, scene);
    both->Prepare(Stored(database, scene, Name));
  });
  // std::any takes only what can be copied, which a shared pointer can. Save must name exactly
  // this type, or its any_cast throws.
  call.prepared = std::move(both);
}

template <const char* Name>
HttpResponse Save(Call& call, Database& database) {
  const int64_t scene = SceneToScript(database, call.person, WholeOf(call.body, "sceneId")).scene;
  const std::string& text =
      std::any_cast<const std::shared_ptr<LaidOver>&>(call.prepared)->On(Stored(database, scene, Name));
  // Made before the row changes and checked after it, so the two must stay on either side of the
  // write.
  const SceneSize size(database, scene, call.person);
  // The values follow the order of the columns: scene, name, content, bytes. The size is in bytes,
  // not characters, as in the UPDATE that first filled the column.
  database.Run("REPLACE INTO olderLists VALUES (?, ?, ?, ?)", scene, Name, text, std::ssize(text));
  size.Check(database);
  Json answer = Json::object();
  for (const auto& [name, value] : call.body.items()) {
    // The rest of the request goes back as it came. "before" is left out, and the list is the
    // stored one, which may hold more than was sent.
    if (name != "before" && name != Name) answer[name] = value;
  }
  return Reply::Text(With(answer, Name, text));
}

Json ListOf(Call& call, Database& database, const char* name) {
  const int64_t scene = SceneToEnter(database, call.person, WholeOf(call.body, "sceneId")).scene;
  return ReadJson(Stored(database, scene, name)).OrDefault();
}

// With 1200 events there are (1200 + 499) / 500 = 3 pages, and page 2 holds the events 1000 to
// 1199. An empty list has 0 pages.
HttpResponse EventsByPage(Call& call, Database& database) {
  constexpr int64_t Most = 500;
  Json all = ListOf(call, database, Events), some = Json::array();
  // Held to the number of events, so that page * Most stays small. A page behind the last one
  // comes out empty.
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
  // Both halves of a route must get the same list name: Save lays the stored list of its name
  // under what Prepare has merged.
  backend.routes.Writes("POST /unityevents/save", Save<Events>, Prepare<Events>);
  backend.routes.Reads("POST /unityevents/get", EventsByPage, Routes::Large);
  backend.routes.Writes("POST /unitytasks/save", Save<Tasks>, Prepare<Tasks>);
  backend.routes.Reads("POST /unitytasks/get", AllTasks, Routes::Large);
}
