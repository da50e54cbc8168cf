#include <gtest/gtest.h>

#include "app/making/catalogue/PrefabPhotonSpawnManager.h"
#include "app/making/saving/SceneSaver.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "engine/render/Renderer.h"
#include "tests/support/app/OwnSpace.h"

// A whole place of the program's own can be put into a space; it is there for who comes back.
TEST(ReadyMade, APlaceStaysWhereItWasPut) {
  OwnSpace space((TP()));
  ASSERT_TRUE(space.Enter());
  auto placing = PrefabPhotonSpawnManager::SpawnObject("studio", PrefabPhotonSpawnManager::env, "Studio");
  ASSERT_TRUE(space.Until([&] { return placing.Done(); }));
  Ref<RuntimeMadeObject> studio = placing.Result();
  ASSERT_TRUE(studio);
  const std::string id = studio->objectApiID;
  ASSERT_TRUE(space.Until([&] { return studio->node().AllBelow<Renderer>().size() > 3; }));
  EXPECT_FALSE(studio->objectData->grabbable);
  ASSERT_TRUE(space.KeepAll());
  ASSERT_TRUE(space.GoHome());
  space.ForgetRooms();
  ASSERT_TRUE(space.Enter());
  ASSERT_TRUE(RuntimeMadeObject::WithId(id));
  EXPECT_GT(RuntimeMadeObject::WithId(id)->node().AllBelow<Renderer>().size(), 3u);

  auto missing = PrefabPhotonSpawnManager::SpawnObject("Chair", PrefabPhotonSpawnManager::obj, "Chair");
  ASSERT_TRUE(space.Until([&] { return missing.Done(); }));
  EXPECT_FALSE(missing.Result());
}
