/*
 * Places ready-made things by name and checks that they are still there for somebody who leaves
 * the space and comes back. Both tests keep everything, go home, forget the rooms and enter again.
 * The thing is then looked up by its objectApiID, since a reference from the first visit says
 * nothing about the reloaded one. Placing runs as a task, so a result is read after Until has seen
 * it done.
 */
#include <gtest/gtest.h>

#include "app/making/catalogue/PrefabPhotonSpawnManager.h"
#include "app/making/saving/SceneSaver.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "app/space/nodes/EditBounds.h"
#include "engine/render/ParticleRenderer.h"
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
  EXPECT_FALSE(studio->objectData->isTrigger);
  ASSERT_TRUE(space.KeepAll());
  ASSERT_TRUE(space.GoHome());
  space.ForgetRooms();
  ASSERT_TRUE(space.Enter());
  ASSERT_TRUE(RuntimeMadeObject::WithId(id));
  EXPECT_GT(RuntimeMadeObject::WithId(id)->node().AllBelow<Renderer>().size(), 3u);

  // This task finishes with an empty result, so the wait is on Done alone; waiting for a result as
  // well would run until the time is up.
  auto missing = PrefabPhotonSpawnManager::SpawnObject("Chair", PrefabPhotonSpawnManager::obj, "Chair");
  ASSERT_TRUE(space.Until([&] { return missing.Done(); }));
  EXPECT_FALSE(missing.Result());
}

// A fire stands on the ground and can be taken hold of. It is still one for who comes back.
TEST(ReadyMade, AnEffectBurnsOnForWhoComesBack) {
  OwnSpace space((TP()));
  ASSERT_TRUE(space.Enter());
  auto placing = PrefabPhotonSpawnManager::SpawnObject("Fire", PrefabPhotonSpawnManager::effect, "Campfire");
  ASSERT_TRUE(space.Until([&] { return placing.Done() && placing.Result(); }));
  const std::string id = placing.Result()->objectApiID;
  // Looks the fire up by its id at each call, so the same check serves before leaving and after
  // the reload.
  const auto burns = [&] {
    const RuntimeMadeObject* fire = RuntimeMadeObject::WithId(id);
    return fire && fire->mytype == "myeffect" && fire->node().Below<ParticleRenderer>() &&
           fire->node().Below<ParticleRenderer>()->shows() && EditBounds::TryMeasureWorld(fire->node()).has_value();
  };
  ASSERT_TRUE(space.Until(burns));
  EXPECT_NEAR(placing.Result()->node().position().y, 0, 0.1f);
  ASSERT_TRUE(space.KeepAll());
  ASSERT_TRUE(space.GoHome());
  space.ForgetRooms();
  ASSERT_TRUE(space.Enter());
  EXPECT_TRUE(space.Until(burns));
  EXPECT_EQ(RuntimeMadeObject::WithId(id)->myName, "Campfire");
}
