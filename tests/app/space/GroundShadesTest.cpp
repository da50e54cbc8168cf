/*
 * Checks that a thing has a shade where it stands on something, and loses it when hidden, lifted
 * or set on too thin a post. All spots share one mesh, in which isShaded seeks a corner within 0.3
 * of place, so place must move along with the thing.
 */
#include <gtest/gtest.h>

#include "app/space/surroundings/GroundShades.h"
#include "engine/physics/Collider.h"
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
  Vector3 place = table;
  const auto isShaded = [&] {
    const MeshRenderer& spots = *mila.stage.Find("GroundShades").Get<MeshRenderer>();
    return spots.enabled() && std::ranges::any_of(spots.mesh()->positions,
                                                  [&](Vector3 corner) { return (corner - place).Length() < 0.3f; });
  };
  EXPECT_TRUE(mila.Until(isShaded, 10));
  (*globe)->SetMeshRenderer(false);
  EXPECT_TRUE(mila.Until([&] { return !isShaded(); }, 2));
  (*globe)->SetMeshRenderer(true);
  EXPECT_TRUE(mila.Until(isShaded, 10));
  node.SetPosition(table + Up);
  EXPECT_TRUE(mila.Until([&] { return !isShaded(); }, 2));
  place = node.position();
  // A shade needs time to appear, so its absence means nothing until a while has passed.
  mila.Run(1);
  EXPECT_FALSE(isShaded());  // it hangs in the air now
  // On a thin post its spot would, too.
  Node& post = Scenes::Active().Add("Post");
  post.SetPosition(place + Up);
  Collider& body = post.Add<Collider>();
  // Two high and centred one below the post's node, the box ends exactly where the globe is put
  // next.
  body.SetBox(-Up, {0.04f, 2, 0.04f});
  place += Up;
  node.SetPosition(place);
  mila.Run(1);
  EXPECT_FALSE(isShaded());
  body.SetBox(-Up, {1, 2, 1});
  node.SetPosition(place += Up * 0.001f);
  EXPECT_TRUE(mila.Until(isShaded, 10));
}
