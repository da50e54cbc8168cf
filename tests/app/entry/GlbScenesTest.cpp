/*
 * Small models are written in memory, loaded, and placed into a stage to check which nodes come
 * out and which scene is picked. A second group shows pictures from disk in an Image and checks
 * what happens on files that cannot be read. Both rest on work done by the workers, so the tests
 * drive Workers::Finish themselves before they look at a result.
 */
#include <gtest/gtest.h>

#include "app/files/models/GlbScenes.h"
#include "app/files/pictures/QueltLocalImage.h"
#include "base/Workers.h"
#include "base/data/Files.h"
#include "engine/device/Texture.h"
#include "tests/support/engine/GlbFile.h"
#include "tests/support/engine/Stage.h"

using namespace QUELT::GlbTools;

namespace {

// Nodes with a mesh each, one below the other where a name begins with ">".
Own<Model> Load(Stage& stage, std::vector<std::string> names, Json more = Json::object()) {
  GlbFile file;
  // One triangle, three corners of three numbers each, which all nodes share as mesh 0.
  Json part = {{"attributes", {{"POSITION", file.Floats({0, 0, 0, 1, 0, 0, 0, 1, 0}, 3)}}}};
  file.Add("meshes", {{"primitives", Json::array({part})}});
  file.json["scenes"] = Json::array({{{"nodes", Json::array()}}});
  for (std::string& name : names) {
    bool below = name.starts_with(">");
    int index = file.Add("nodes", {{"name", below ? name.substr(1) : name}, {"mesh", 0}});
    // The parent is the node added just before, so the first name must not begin with ">": 0 - 1
    // would wrap round. Two such names in a row make a chain.
    if (below)
      file.json["nodes"][static_cast<size_t>(index) - 1]["children"] = {index};
    else
      file.json["scenes"][0]["nodes"].push_back(index);
  }
  // Whole keys are replaced: "scenes" given by a test takes the place of the list built above.
  file.json.update(more);
  Own<Model> model = Model::Load(file.Bytes());
  while (!model->Done()) {
    Workers::Finish();
    stage.Frame();
  }
  return model;
}

}  // namespace

TEST(GlbScenes, NobodySeesCollisionShapesUnlessAsked) {
  Stage stage;
  Own<Model> model = Load(stage, {"Chair", "COL_seat", ">COL_inner", "col_kept", "COL_back"});
  Node& parent = stage.Add("Here");
  auto place = [&](const Own<Model>& from, bool colliders = false) {
    return GlbScenes::InstantiateAsync(from, parent, colliders).Result().Get();
  };
  Node* plain = place(model);
  ASSERT_TRUE(plain);
  // Chair and col_kept are left. COL_inner goes along with its parent COL_seat, and the small
  // letters of col_kept do not count as the mark.
  EXPECT_EQ(plain->children().size(), 2u);
  EXPECT_TRUE(plain->Child("col_kept"));
  Node* kept = place(model, true);
  EXPECT_EQ(GlbColliders::Find(kept).size(), 3u);
  EXPECT_EQ(place(nullptr), nullptr);
  EXPECT_TRUE(GlbColliders::Find(nullptr).empty());
}

TEST(GlbScenes, OneSceneIsChosenByItself) {
  Stage stage;
  Json two = Json::parse(R"([{"nodes":[0]},{"nodes":[0]}])");
  // A scene is picked only if the file has a single one and does not name a default itself;
  // otherwise there is no value, and placing the model still works.
  EXPECT_EQ(GlbScenes::Pick(*Load(stage, {"A"})), 0);
  EXPECT_EQ(GlbScenes::Pick(*Load(stage, {"A"}, {{"scene", 0}})), std::nullopt);
  EXPECT_EQ(GlbScenes::Pick(*Load(stage, {"A"}, {{"scenes", two}})), std::nullopt);
  EXPECT_TRUE(GlbScenes::InstantiateAsync(Load(stage, {"A"}, {{"scenes", two}}), stage.Add("Here")).Result());
}

TEST(QueltLocalImage, ShowsAFileOfThisDevice) {
  Stage stage;
  std::string folder = Files::Data();
  // It has the ending of a picture but not the content, so the ending alone must not be believed.
  Files::Write(folder + "/text.png", "text");
  ASSERT_TRUE(Pixels(4, 2).SavePng(folder + "/a b.png"));
  Image& image = stage.Add("Image").Add<Image>();
  auto show = [&](const std::string& path) {
    Task<bool> shown = QueltLocalImage::Show(path, image);
    while (!shown.Done()) Workers::Finish();
    return shown.Result();
  };
  EXPECT_TRUE(show(folder + "/a b.png"));
  EXPECT_EQ(image.sprite()->name, "a b.png");
  EXPECT_FALSE(show(folder + "/text.png"));
  EXPECT_FALSE(show(folder + "/none.png"));
  EXPECT_FALSE(QueltLocalImage::IsLocal("HTTPS://a/b.png"));
  EXPECT_FALSE(show(folder));
  // The failed attempts above leave the earlier picture in place.
  EXPECT_EQ(image.sprite()->size(), (Vector2{4, 2}));

  // The next one frees it; one that was let go before it was read never comes.
  Ref<Texture> first = image.sprite()->texture();
  EXPECT_TRUE(show(folder + "/a b.png"));
  EXPECT_FALSE(first);
  Task<bool> late = QueltLocalImage::Show(folder + "/a b.png", image);
  // Forget has to come before the workers finish, so that the answer finds its request withdrawn.
  // It also takes away the picture already shown.
  QueltLocalImage::Forget(image);
  Workers::Finish();
  EXPECT_FALSE(late.Result());
  EXPECT_FALSE(image.sprite());
}
