#include "tests/service/Visitor.h"

TEST(Pages, AreSavedOnlyOverTheVersionThatTheSaverKnows) {
  Place place;
  Backend backend(place.folder);
  Visitor ada{backend}, bob{backend};
  ada.Register("ada");
  bob.Register("bob");
  std::string space = TextOf(ada.Post("/tps/add", {{"Titre", "Harbour"}, {"See", 1}}), "id");
  std::string scene = TextOf(ada.Post("/scenes/add", {{"idTp", space}, {"Titre", "Quay"}}), "id");
  Json page{
      {"sceneId", scene}, {"pageId", "main page?"}, {"pageName", "Main"}, {"version", 1}, {"roots", Json::array()}};

  Json saved = ada.Post("/SceneScenarios", page);
  EXPECT_EQ(saved["success"], true);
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

  Json read = bob.Get("/SceneScenarios/" + scene + "?pageId=main page?");
  EXPECT_EQ(read["data"]["scenario_json"]["version"], version + 1);
  EXPECT_EQ(bob.Get("/SceneScenarios/" + scene)["data"].size(), 1u);
  ada.Send("DELETE", "/API/v1/SceneScenarios/" + scene + "?pageId=main page?");
  EXPECT_EQ(ada.status, 200);
  EXPECT_EQ(bob.Get("/SceneScenarios/" + scene)["data"], Json::array());
}
