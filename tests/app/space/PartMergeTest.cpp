/*
 * Checks that parts of a model which share a material are drawn as one mesh without a visible
 * difference. Attaching plans the merge for the model, then hides the original renderers behind a
 * merged one. While the parts stay alike and in place the merged mesh stands in for them; when one
 * moves, or gets a material of its own, the originals are drawn again. The tests compare hidden
 * counts, owners and rendered pictures.
 */
#include <gtest/gtest.h>

#include "app/files/models/QueltPartMerge.h"
#include "base/Workers.h"
#include "engine/device/Device.h"
#include "engine/device/RenderTarget.h"
#include "engine/render/Camera.h"
#include "engine/render/Light.h"
#include "tests/support/engine/GlbFile.h"
#include "tests/support/engine/Stage.h"

using QUELT::GlbTools::QueltPartMerge;

namespace {

// A shelf of triangles: five in one colour, turned and apart, and one in another.
class PartMergeTest : public testing::Test {
 protected:
  Stage stage;
  Own<Model> model;
  // Must be declared before the camera, whose setup already uses it: members are initialised in
  // the order of declaration.
  Own<RenderTarget> target = Make<RenderTarget>(96, 96);
  Camera& camera = stage.Add("Camera").Add<Camera>([this](Camera& made) {
    made.clear = Camera::Clear::Color;
    made.background = {0, 0, 0, 1};
    made.SetTarget(target);
  });

  void SetUp() override {
    GlbFile file;
    // Mesh 0 is reddish, mesh 1 greenish; apart from the material they are the same triangle.
    for (int i = 0; i < 2; ++i) {
      file.Add("materials", {{"pbrMetallicRoughness", {{"baseColorFactor", {1 - i, i, 0.2, 1}}}}});
      Json part = {{"attributes",
                    {{"POSITION", file.Floats({0, 0, 0, 1, 0, 0, 0, 1, 0}, 3)},
                     {"NORMAL", file.Floats({0, 0, 1, 0, 0, 1, 0, 0, 1}, 3)}}},
                   {"material", i}};
      file.Add("meshes", {{"primitives", Json::array({part})}});
    }
    file.json["scenes"] = Json::array({{{"nodes", Json::array()}}});
    for (int i = 0; i < 6; ++i) {
      Json node = {{"name", "Part " + std::to_string(i)},
                   {"mesh", i / 5},
                   {"translation", {i * 1.2 - 3, i % 2, 0}},
                   {"rotation", {0, 0, 0.1 * i, 1 - 0.02 * i}}};
      file.json["scenes"][0]["nodes"].push_back(file.Add("nodes", node));
    }
    model = Model::Load(file.Bytes());
    while (!model->Done()) Wait();
    stage.Add("Sun").Add<Light>([](Light& light) { light.kind = Light::Kind::Sun; });
    camera.node().SetLocalPosition({0, 0, 8});  // the file faces the other way
    camera.node().SetLocalRotation(Quaternion::Euler({0, 180, 0}));
  }
  void Wait() {
    Workers::Finish();
    stage.Frame();
  }
  // Puts a copy below a new element and runs enough rounds for the merge to be planned and shown.
  Node& Place(bool merged = true) {
    Node* placed = model->Place(stage.Add("Element"));
    placed->SetActive(true);
    if (merged) QueltPartMerge::Attach(model, Ref<Node>(placed)).Forget();
    for (int i = 0; i < 8; ++i) Wait();
    return *placed;
  }
  std::vector<uint8_t> Seen() {
    camera.Render();
    return Device::Read(*target).rgba;
  }
  static size_t Hidden(const Node& placed) {
    return static_cast<size_t>(
        std::ranges::count(placed.AllBelow<MeshRenderer>(), true, &MeshRenderer::hiddenByOthers));
  }
  // Searches the whole scene by name, so with several copies it tells no more than that one of
  // them is merged. It gives null once the parts are drawn by themselves again.
  MeshRenderer* Merged() {
    Node* parts = Scenes::Find("Parts");
    return parts ? parts->Get<MeshRenderer>() : nullptr;
  }
};

}  // namespace

TEST_F(PartMergeTest, PartsThatLookAlikeAreDrawnAsOne) {
  // Placed unmerged at first, to have a picture of the separate parts to compare with.
  Node& placed = Place(false);
  std::vector<uint8_t> before = Seen();
  QueltPartMerge::Attach(model, Ref<Node>(placed)).Forget();
  for (int i = 0; i < 8; ++i) Wait();
  ASSERT_TRUE(Merged());
  // The five reddish parts are hidden and make up five triangles; the sixth goes on drawing
  // itself.
  EXPECT_EQ(Hidden(placed), 5u);
  EXPECT_EQ(Merged()->mesh()->TriangleCount(), 5);
  EXPECT_EQ(Seen(), before);

  Own<Mesh> mesh = Merged()->mesh();
  // Switching off the element must take the merged renderer along, or the shelf would stay
  // visible.
  placed.parent()->SetActive(false);
  stage.Frame();
  EXPECT_FALSE(Merged()->node().shown());
  Node& second = Place();
  EXPECT_EQ(Hidden(second), 5u);
  EXPECT_EQ(mesh->owners(), 4u);  // both copies, the plan and this test
  // The second copy stands in the same place, so it alone must give the same picture, and must
  // outlive the first.
  DestroyNow(*placed.parent());
  stage.Frame();
  EXPECT_EQ(Seen(), before);
}

TEST_F(PartMergeTest, TheyFollowTheModelAndPartWhenOneChanges) {
  Node& placed = Place();
  Node &one = *placed.Find("Part 1"), &element = *placed.parent();
  element.SetLocalPosition({0.5f, 0, 0});
  element.SetLocalRotation(Quaternion::Euler({0, 10, 0}));
  // Half a millimetre is too little to count as a change, so the parts stay merged.
  one.SetLocalPosition(one.localPosition() + Vector3{0.0005f, 0, 0});
  for (int i = 0; i < 6; ++i) stage.Frame();
  ASSERT_TRUE(Merged());
  std::vector<uint8_t> merged = Seen();
  // A copy begins with its parts.
  Node& copy = element.Copy();
  for (int i = 0; i < 2; ++i) stage.Frame();
  EXPECT_EQ(Hidden(copy), 0u);
  DestroyNow(copy);

  // Two millimetres more are enough to take them apart.
  one.SetLocalPosition(one.localPosition() + Vector3{0.002f, 0, 0});
  for (int i = 0; i < 6; ++i) stage.Frame();
  EXPECT_FALSE(Merged());
  EXPECT_EQ(Hidden(placed), 0u);
  // Back where it was for the merged picture, so that both pictures show the same shelf.
  one.SetLocalPosition(one.localPosition() - Vector3{0.002f, 0, 0});
  std::vector<uint8_t> apart = Seen();
  size_t other = 0;
  for (size_t i = 0; i < apart.size(); ++i) other += std::abs(apart[i] - merged[i]) > 8;
  // Small differences in shade are ignored; of 96 x 96 x 4 = 36864 bytes fewer than 184 may be off
  // by more than 8.
  EXPECT_LT(other, apart.size() / 200);
}

TEST_F(PartMergeTest, WhatIsHiddenOrPaintedAloneIsDrawnAlone) {
  Node& placed = Place();
  // Switched off together, the parts are still alike, so the merge stays and its renderer is
  // switched off instead.
  for (MeshRenderer* part : placed.AllBelow<MeshRenderer>()) part->SetEnabled(false);
  for (int i = 0; i < 6; ++i) stage.Frame();
  ASSERT_TRUE(Merged());  // all alike
  EXPECT_FALSE(Merged()->enabled());
  for (MeshRenderer* part : placed.AllBelow<MeshRenderer>()) part->SetEnabled(true);
  for (int i = 0; i < 6; ++i) stage.Frame();
  EXPECT_TRUE(Merged()->enabled());
  // A material of its own, even a plain one, means this part can no longer share a draw with the
  // others.
  placed.Find("Part 3")->Get<MeshRenderer>()->SetMaterial(Make<Material>(Shader::Lit()));
  for (int i = 0; i < 6; ++i) stage.Frame();
  EXPECT_FALSE(Merged());
}
