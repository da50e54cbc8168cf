// Elements whose files can't be shown, or hardly: none of them holds up the others.
#include <gtest/gtest.h>

#include "app/Start.h"
#include "app/files/downloads/CacheSystem.h"
#include "app/space/elements/QueltSpawnPlaceholder.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "base/Workers.h"
#include "engine/device/Texture.h"
#include "engine/physics/Collider.h"
#include "engine/render/Renderer.h"
#include "tests/support/app/SmallWeb.h"
#include "tests/support/engine/GlbFile.h"
#include "tests/support/engine/Stage.h"

namespace {

std::string Text(const std::vector<uint8_t>& bytes) { return {bytes.begin(), bytes.end()}; }

// Builds a whole GLB with one mesh in one node. Corners come as three floats each, and a picture,
// if there is one, becomes the base colour texture.
std::string Triangle(std::vector<float> corners, Json material = Json::object(), std::vector<uint8_t> picture = {}) {
  GlbFile file;
  if (!picture.empty()) material["pbrMetallicRoughness"]["baseColorTexture"] = {{"index", file.Texture(picture)}};
  Json part = {{"attributes", {{"POSITION", file.Floats(corners, 3)}}}, {"material", file.Add("materials", material)}};
  file.Add("meshes", {{"primitives", Json::array({part})}});
  file.json["scenes"] = Json::array({{{"nodes", {file.Add("nodes", {{"mesh", 0}})}}}});
  return Text(file.Bytes());
}

TEST(ModelFaults, TheRestStands) {
  Stage stage{StartQuelt};
  CacheSystem& files = *CacheSystem::Instance.Get();
  const std::string good = Triangle({0, 0, 0, 1, 0, 0, 0, 1, 0});
  std::vector<uint8_t> endless = Pixels(1, 1).EncodePng();
  // In a PNG the width begins at byte 16, after the signature and the length and name of the first
  // chunk, highest byte first. The 1 thus becomes 0x7f000001, or 2130706433.
  endless[16] = 0x7f;  // a picture two thousand million pixels wide
  struct Case {
    const char* name;
    std::string file;
    bool shown;
  };
  // A file that can't be read at all gets a box. Bad corners or a bad picture in a readable file
  // must not cost the model itself: "odd" and "wide" are still shown.
  const Case cases[] = {{"good", good, true},
                        {"cut", good.substr(0, good.size() - 30), false},
                        {"page", "<html>Sorry</html>", false},
                        {"odd", Triangle({NAN, 0, 0, 1, INFINITY, 0, 0, 1, 0}), true},
                        {"wide", Triangle({0, 0, 0, 1, 0, 0, 0, 1, 0}, Json::object(), endless), true},
                        {"empty", "", false}};
  std::vector<RuntimeMadeObject*> elements;
  for (const Case& one : cases) {
    std::string link = std::string("https://files.invalid/") + one.name + ".glb";
    files.DropDamaged(link);  // it was fetched again already: that is how the server has it
    files.Keep(link, one.file);
    // Both copies ask for the same link, so the second must get its result even when the first
    // reading failed.
    for (int copy = 0; copy < 2; ++copy) {  // a file is read once, whatever came of it
      RuntimeMadeObject& element = stage.Add(one.name).Add<RuntimeMadeObject>();
      element.mytype = "myobject";
      element.myName = one.name;
      element.spawnedLink = link;
      element.CreateObject();
      elements.push_back(&element);
    }
  }
  // Reading, building and the fallback to a box take several steps on workers and in frames, hence
  // many rounds.
  for (int i = 0; i < 30; ++i) {
    Workers::Finish();
    stage.Frame();
  }
  for (size_t i = 0; i < elements.size(); ++i) {
    // Two elements were made for each case in order: elements 0 and 1 belong to "good", 10 and 11
    // to "empty".
    const Case& one = cases[i / 2];
    auto* shown = elements[i]->node().Below<MeshRenderer>();
    // A box stands where there is nothing to show.
    ASSERT_TRUE(shown) << one.name;
    // The placeholder component must be there exactly when the file could not be shown.
    EXPECT_EQ(elements[i]->node().Get<QueltSpawnPlaceholder>() == nullptr, one.shown) << one.name;
    if (!one.shown) continue;
    EXPECT_TRUE(shown->node().Get<Collider>()) << one.name;
    // Corners that are NaN or infinite must not reach the bounds, since one such value would spoil
    // the size computed from them.
    EXPECT_TRUE(std::isfinite(shown->WorldBounds().size().Length())) << one.name;
  }
}

TEST(ModelFaults, APictureWhoseCopyIsDamagedIsFetchedAgain) {
  const std::string picture = Text(Pixels(4, 4).EncodePng());
  // Declared before the stage and so destroyed after it: the server is still there while the stage
  // is taken down.
  SmallWeb web([&](const HttpRequest&) { return HttpResponse{.type = "image/png", .body = picture}; });
  Stage stage{StartQuelt};
  CacheSystem& files = *CacheSystem::Instance.Get();
  auto row = std::make_shared<ElementsEnvironnement>();
  row->Nom = "Scene";  // as the model calls itself
  row->MTLFile = web.Link("/wood.png");
  // Twenty bytes hold the signature but not the complete header, so the copy in the cache can't be
  // decoded.
  files.Keep(*row->MTLFile, picture.substr(0, 20));
  RuntimeMadeObject& element = stage.Add("Table").Add<RuntimeMadeObject>();
  element.mytype = "myobject";
  element.spawnedLink = "https://files.invalid/table.glb";
  element.objectData = row;
  // The model is whole and already in the cache, so the picture is all that has to come from the
  // web.
  files.Keep(element.spawnedLink, Triangle({0, 0, 0, 1, 0, 0, 0, 1, 0}));
  element.CreateObject();
  EXPECT_TRUE(SmallWeb::Until(stage, [&] {
    auto* shown = element.node().Below<MeshRenderer>();
    return shown && shown->material() && shown->material()->picture();
  }));
  // The damaged copy is replaced by a single request, not asked for again with each try.
  EXPECT_EQ(web.Asked("GET /wood.png"), 1);
}

}  // namespace
