/*
 * Checks that listed materials give way to headset versions while these are shown, and return when
 * the component is switched off.
 */
#include <gtest/gtest.h>

#include "app/space/surroundings/QueltHeadsetSurfaces.h"
#include "tests/support/engine/Stage.h"

TEST(HeadsetSurfaces, AreWornInAHeadsetAlone) {
  Stage stage;
  auto lit = Make<Material>(Shader::Lit(), "Floor"), other = Make<Material>(Shader::Lit(), "Wall");
  Own<Material> plain = Material::Of("Unlit/Color");
  auto add = [&](std::vector<Own<Material>> materials) -> Renderer& {
    return stage.Add("Thing").Add<MeshRenderer>([&](MeshRenderer& made) { made.materials = std::move(materials); });
  };
  Renderer &both = add({other, lit}), &wall = add({other}), &flat = add({plain}), &gone = add({lit});
  flat.node().SetActive(false);
  auto& surfaces = stage.Add("Room").Add<QueltHeadsetSurfaces>([&](QueltHeadsetSurfaces& made) {
    // The second row for the same material must not override the first, whose 0.3 and 0.2 are
    // expected below, and the row without a material is passed over.
    made.surfaces = {{lit, 0.3f, 0.2f}, {lit, 9, 9}, {plain, 0.1f, 0.1f}, {nullptr, 1, 1}};
  });
  EXPECT_EQ(both.materials[1], lit);  // a desktop
  surfaces.Show(true);
  EXPECT_EQ(both.materials[0], other);
  EXPECT_EQ(both.materials[1]->name, "Floor (headset)");
  EXPECT_FLOAT_EQ(both.materials[1]->GetFloat("_BumpScale"), 0.3f);
  EXPECT_FLOAT_EQ(both.materials[1]->GetFloat("_Smoothness"), 0.2f);
  EXPECT_EQ(wall.materials[0], other);
  // An inactive thing is changed too, or it would look wrong once switched on.
  EXPECT_NE(flat.materials[0], plain);
  EXPECT_EQ(add({lit}).materials[0], lit);  // came later
  // Putting back must cope with a renderer that has been destroyed since the change.
  DestroyNow(gone);
  surfaces.node().SetActive(false);
  EXPECT_EQ(both.materials[1], lit);
  EXPECT_EQ(flat.materials[0], plain);
}
