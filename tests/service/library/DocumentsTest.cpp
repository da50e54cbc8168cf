#include "tests/service/Visitor.h"

TEST(Documents, RefuseToSaveOverAVersionThatSomebodyElseMade) {
  Place place;
  Backend backend(place.folder);
  Visitor ada{backend}, bob{backend};
  ada.Register("ada");
  bob.Register("bob");
  Json body{{"content", {{"question", "Why?"}}},
            {"title", {{"en", "Whys"}}},
            {"sub", nullptr},
            {"tags", {"a"}},
            {"thumb", nullptr},
            {"uses", {"items:7@3"}}};
  std::string id = TextOf(ada.Post("/Library/create/quizzes", body)["data"], "id");
  body["content"]["question"] = "Why not?";
  body["baseVersion"] = 1;
  EXPECT_EQ(ada.Post("/Library/save/quizzes/" + id, body)["data"]["version"], 2);
  EXPECT_EQ(ada.Post("/Library/save/quizzes/" + id, body)["reason"], "stale_version");
  EXPECT_EQ(bob.Post("/Library/save/quizzes/" + id, body)["reason"], "forbidden");

  EXPECT_EQ(bob.Get("/Library/get/quizzes/" + id)["data"]["content"]["question"], "Why not?");
  EXPECT_EQ(bob.Get("/Library/get/quizzes/" + id + "/1")["data"]["content"]["question"], "Why?");
  EXPECT_EQ(bob.Get("/Library/get/dialogues/" + id)["reason"], "not_found");
  EXPECT_EQ(ada.Get("/Library/list/quizzes?limit=100")["data"]["items"][0]["id"], id);
  EXPECT_EQ(ada.Get("/Library/list/kits")["data"], Json::array());
  Json batch = bob.Post("/Library/batch", {{"refs", {"quizzes:999", "quizzes:" + id}}});
  ASSERT_EQ(batch["data"]["items"].size(), 1u);
  EXPECT_EQ(batch["data"]["items"][0]["version"], 2);
  EXPECT_EQ(ada.Get("/Library/usage/items/7")["data"][0]["title"]["en"], "Whys");

  std::string copy = TextOf(bob.Post("/Library/duplicate/quizzes/" + id, Json::object())["data"], "id");
  EXPECT_EQ(ada.Post("/Library/delete/quizzes/" + id, Json::object())["success"], true);
  EXPECT_EQ(bob.Get("/Library/get/quizzes/" + copy)["data"]["content"]["question"], "Why not?");
  EXPECT_EQ(ada.Get("/Library/usage/items/7")["data"].size(), 1u);
}
