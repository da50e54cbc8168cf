/*
 * Checks who owns what in a scene's bookkeeping. Loaded models are entered in the maker's list by
 * link and element, so several elements can share a link, and an entry goes when its element is
 * deleted or destroyed. The saver of the chosen scene is a single instance, and a later one gives
 * way to it.
 */
#include <gtest/gtest.h>

#include "app/backend/session/TPSaver.h"
#include "app/space/elements/scene/SceneMaker.h"
#include "tests/support/engine/Stage.h"

TEST(LoadedModels, AreSharedByAddressUntilTheLastOneGoes) {
  Stage stage;
  SceneMaker& maker = stage.Add("SceneMaker").Add<SceneMaker>();
  auto load = [&](std::string link) {
    auto model = Make<SpawnedObject>();
    model->runtimemade = stage.Add("Element").Add<RuntimeMadeObject>();
    model->link = std::move(link);
    maker.AddSpawnedObject(model);
    return model;
  };
  // Two entries share a link and the third has none. An empty link finds nothing, even though such
  // an entry stays in the list.
  auto first = load("a/chair.v2.glb"), second = load("a/chair.v2.glb"), made = load("");
  EXPECT_EQ(maker.findObjectByLink("a/chair.v2.glb"), first.Get());
  // The link exists but belongs to other elements, so nothing may be removed: both have to match.
  EXPECT_FALSE(maker.DeleteObjectByLinkAndModel("a/chair.v2.glb", *made->runtimemade));
  EXPECT_TRUE(maker.DeleteObjectByLinkAndModel("a/chair.v2.glb", *first->runtimemade));
  EXPECT_EQ(maker.findObjectsByLink("a/chair.v2.glb"), std::vector{second});
  EXPECT_TRUE(maker.DeleteObjectByLinkAndModel("a/chair.v2.glb", *second->runtimemade));
  EXPECT_EQ(maker.findObjectByLink("a/chair.v2.glb"), nullptr);
  EXPECT_EQ(maker.findObjectByLink(""), nullptr);
  EXPECT_EQ(maker.my3DModels, std::vector{made});
  // The format is what follows the last dot, so "chair.v2.glb" gives "glb"; without a dot the
  // whole name comes back.
  EXPECT_EQ(SceneMaker::getFileFormat("a/chair.v2.glb"), "glb");
  EXPECT_EQ(SceneMaker::getFileFormat("chair"), "chair");
}

TEST(LoadedModels, AnElementTakesItsOwnAlong) {
  Stage stage;
  SceneMaker& maker = stage.Add("SceneMaker").Add<SceneMaker>();
  std::vector<Node*> elements;
  for (int i = 0; i < 2; ++i) {
    auto model = Make<SpawnedObject>();
    auto& element = stage.Add("Element").Add<RuntimeMadeObject>();
    model->runtimemade = element;
    model->link = element.spawnedLink = "a/chair.glb";
    maker.AddSpawnedObject(model);
    elements.push_back(&element.node());
  }
  Own<SpawnedObject> second = maker.my3DModels[1];
  // Destroying the element is enough to remove its entry, with no call to the maker.
  DestroyNow(*elements[0]);
  EXPECT_EQ(maker.findObjectByLink("a/chair.glb"), second.Get());
  DestroyNow(*elements[1]);
  EXPECT_TRUE(maker.my3DModels.empty());
}

TEST(TPSaver, TheFirstOneStaysWithWhatWasChosen) {
  Stage stage;
  stage.Add("Chosen").Add<TPSaver>().sceneID = 12;
  Node& later = stage.Add("Later");
  later.Add<TPSaver>();
  Ref<Node> gone(later);
  stage.Frame();
  EXPECT_FALSE(gone);
  EXPECT_EQ(TPSaver::Instance->sceneID, 12);
}
