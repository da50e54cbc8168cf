// Ready-made spaces: one can enter all of them, but no scene begins with a game.
#include "tests/service/Visitor.h"

TEST_F(AdaAndBob, AGameCanBeEnteredButIsNoSurroundings) {
  const int64_t game = backend.storage.Write([](Database& database) {
    database.Run("INSERT INTO worlds (identifier, name) VALUES ('hall', 'Hall')");
    return database.Add("INSERT INTO worlds (identifier, name, played) VALUES ('game', 'Game', 1)");
  });
  EXPECT_EQ(ada.Get("/queltSpaces").size(), 2u);
  const Json offered = ada.Post("/UnityEnvironments/getAll", Json::object());
  ASSERT_EQ(offered.size(), 1u);
  EXPECT_EQ(offered[0]["identifier"], "hall");

  // Whoever asks for it all the same begins on open ground.
  const Json space = ada.Post("/tps/add", {{"Type", "VR"}, {"Titre", "Hers"}, {"Description", ""}, {"See", 1}});
  const Json scene = ada.Post("/scenes/add", {{"idTp", TextOf(space, "id")},
                                              {"Titre", "First"},
                                              {"Description", ""},
                                              {"environnementUnity", std::to_string(game)}});
  const Json saved = ada.Post("/scenes/detailsScene/" + TextOf(scene, "id"), {{"limit", 10}})["data"];
  ASSERT_TRUE(saved.contains("environnementUnity")) << scene;
  EXPECT_EQ(TextOf(saved["environnementUnity"], "identifier"), "");
}
