#include <gtest/gtest.h>

#include "app/space/surroundings/GroundShades.h"
#include "engine/render/Renderer.h"
#include "tests/support/app/ThingNames.h"
#include "tests/support/app/Visitor.h"

TEST(GroundShades, LieUnderWhatStandsAndLeaveWithIt) {
  Visitor mila;
  ASSERT_TRUE(mila.EnterStudio());
  const auto globe = std::ranges::find_if(RuntimeMadeObject::All.Get(),
                                          [](const auto* thing) { return IsCalled(thing->myName, "Globe"); });
  ASSERT_NE(globe, RuntimeMadeObject::All->end());
  Node& node = (*globe)->node();
  const Vector3 table = node.position();
  const auto isShaded = [&] {
    const MeshRenderer& spots = *mila.stage.Find("GroundShades").Get<MeshRenderer>();
    return spots.enabled() && std::ranges::any_of(spots.mesh()->positions,
                                                  [&](Vector3 corner) { return (corner - table).Length() < 0.3f; });
  };
  EXPECT_TRUE(mila.Until(isShaded, 10));
  (*globe)->SetMeshRenderer(false);
  EXPECT_TRUE(mila.Until([&] { return !isShaded(); }, 2));
  (*globe)->SetMeshRenderer(true);
  EXPECT_TRUE(mila.Until(isShaded, 10));
  node.SetPosition(table + Up);
  EXPECT_TRUE(mila.Until([&] { return !isShaded(); }, 2));
  mila.Run(1);
  EXPECT_FALSE(isShaded());  // it hangs in the air now
}
