/*
 * Runs the routes for scenario pages, events and tasks as two people: ada, who owns the scene,
 * writes, and bob reads or is turned away. Both groups of tests start with a new space and a scene
 * in it. They check that a save resting on an older state is refused for pages and merged for
 * events and tasks.
 */
#include "tests/service/Visitor.h"

namespace {
// Ada's scene, which Bob can only look at.
struct SceneOfAda : AdaAndBob {
  SceneOfAda() {
    space = TextOf(ada.Post("/tps/add", {{"Titre", "Harbour"}, {"See", 1}}), "id");
    scene = TextOf(ada.Post("/scenes/add", {{"idTp", space}, {"Titre", "Quay"}}), "id");
  }
  std::string space, scene;
};
using Pages = SceneOfAda;
using OlderEvents = SceneOfAda;
}  // namespace

TEST_F(Pages, AreSavedOnlyOverTheVersionThatTheSaverKnows) {
  Json page{
      {"sceneId", scene}, {"pageId", "main page?"}, {"pageName", "Main"}, {"version", 1}, {"roots", Json::array()}};

  Json saved = ada.Post("/SceneScenarios", page);
  EXPECT_EQ(saved["success"], true);
  // The test takes the server's number as it comes and measures from it: a later save has to send
  // the current version, and raises it by one.
  int64_t version = WholeOf(saved, "version");
  // A device that never saw the page sends 1 as well.
  Json stale = ada.Post("/SceneScenarios", page);
  EXPECT_EQ(ada.status, 409);
  EXPECT_EQ(stale["currentVersion"], version);
  EXPECT_FALSE(TextOf(stale, "error").empty());
  page["version"] = version;
  EXPECT_EQ(ada.Post("/SceneScenarios", page)["version"], version + 1);
  page["version"] = version + 1;
  EXPECT_EQ(bob.Post("/SceneScenarios", page)["reason"], "forbidden");

  // With a pageId, data is that one page. Without it, data is a list, which is empty rather than
  // an error once the page is deleted.
  Json read = bob.Get("/SceneScenarios/" + scene + "?pageId=main page?");
  EXPECT_EQ(read["data"]["scenario_json"]["version"], version + 1);
  EXPECT_EQ(bob.Get("/SceneScenarios/" + scene)["data"].size(), 1u);
  ada.Send("DELETE", "/API/v1/SceneScenarios/" + scene + "?pageId=main page?");
  EXPECT_EQ(ada.status, 200);
  EXPECT_EQ(bob.Get("/SceneScenarios/" + scene)["data"], Json::array());
}

TEST_F(OlderEvents, ComeBackPageByPageAndTheirTasksWhole) {
  Json events = Json::array();
  for (int i = 0; i < 1200; ++i) events.push_back({{"id", std::to_string(i)}});
  Json saved{{"sceneId", scene}, {"tpId", space}, {"totalPages", nullptr}, {"page", nullptr}, {"events", events}};
  const auto hasEvents = [&] {
    return bob.Post("/scenes/detailsScene/" + scene, {{"Id", scene}})["data"]["OlderEvents"];
  };
  EXPECT_EQ(hasEvents(), false);
  EXPECT_EQ(bob.Post("/unityevents/save", saved)["reason"], "forbidden");
  EXPECT_EQ(ada.Post("/unityevents/save", saved), saved);
  EXPECT_EQ(hasEvents(), true);
  Json read = Json::array();
  // Starting pages at 1 makes the loop ask for page 0; from then on the totalPages of the answers
  // says how far it goes.
  for (int page = 0, pages = 1; page < pages; ++page) {
    Json answer =
        bob.Post("/unityevents/get", {{"sceneId", scene}, {"page", std::to_string(page)}, {"events", nullptr}});
    pages = static_cast<int>(ToNumber(TextOf(answer, "totalPages")));
    for (Json& event : answer["events"]) read.push_back(event);
  }
  EXPECT_EQ(read, events);
  // Event 8 stands in "before" but not in "events", so it goes; 7 stands in both and is changed.
  // The others are named in neither and stay: 1200 - 1 = 1199.
  Json changed{{"sceneId", scene}, {"before", {{{"id", "7"}}, {{"id", "8"}}}}, {"events", {{{"id", "7"}, {"n", 1}}}}};
  EXPECT_EQ(ada.Post("/unityevents/save", changed)["events"].size(), 1199u) << "another room has the others";
  events.erase(8);
  events[7]["n"] = 1;
  EXPECT_EQ(bob.Post("/unityevents/get", {{"sceneId", scene}, {"page", "0"}})["events"][7], events[7]);

  Json tasks{{{"eventid", "3"}, {"order", 0}, {"duration", 60}}};
  ada.Post("/unitytasks/save", {{"sceneId", scene}, {"tasks", tasks}});
  EXPECT_EQ(bob.Post("/unitytasks/get", {{"sceneId", scene}})["tasks"], tasks);
  // Two rooms have read that; each adds a task.
  for (const char* event : {"4", "5"}) {
    // Both saves start from the same list and ask for order 1. The second one doesn't mention task
    // 4, which must survive all the same: 5 gets order 1, and 4 moves on to 2.
    Json more = tasks;
    more.push_back({{"eventid", event}, {"order", 1}, {"duration", 9}});
    ada.Post("/unitytasks/save", {{"sceneId", scene}, {"before", tasks}, {"tasks", more}});
  }
  std::string all;
  const Json both = bob.Post("/unitytasks/get", {{"sceneId", scene}});
  for (const Json& task : both["tasks"]) all += TextOf(task, "eventid") + ":" + TextOf(task, "order") + " ";
  EXPECT_EQ(all, "3:0 5:1 4:2 ");
}
