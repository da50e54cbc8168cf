// Another file for a thing that stands in the space: the thing itself stays, whatever comes of the file.
#include "app/files/downloads/CacheSystem.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/making/inspector/ReplaceTab.h"
#include "app/space/elements/ElementReach.h"
#include "app/space/elements/QueltObjectRecord.h"
#include "app/space/elements/QueltRecords.h"
#include "tests/support/app/ElementsTest.h"
#include "tests/support/engine/GlbFile.h"

using namespace Quelt::Creator;

namespace {

// Puts new model files behind a thing already standing in the space and checks that its size,
// records and identity survive. The models are tiny GLB files built in memory and kept in the
// download cache under made-up links, so a replacement finds its bytes there. The first test goes
// one way, from a level to a failed replacement, a good one and an undo, and compares captured
// records between the steps. The second asks which things have a file to replace at all.
struct ReplaceTest : ElementsTest {
  static std::string Keep(const char* name, const std::string& bytes) {
    const std::string link = std::string("https://files.invalid/") + name + ".glb";
    CacheSystem::Instance->Keep(link, bytes);
    return link;
  }
  static std::string Triangle(float size) {
    GlbFile file;
    const Json part = {{"attributes", {{"POSITION", file.Floats({0, 0, 0, size, 0, 0, 0, size, 0}, 3)}}}};
    file.Add("meshes", {{"primitives", Json::array({part})}});
    // The node is added while the scene is written, and the scene lists it by what Add returns.
    // The node itself points at mesh 0, the only one in the file.
    file.json["scenes"] = Json::array({{{"nodes", {file.Add("nodes", {{"mesh", 0}})}}}});
    const std::vector<uint8_t> bytes = file.Bytes();
    return {bytes.begin(), bytes.end()};
  }
  static RuntimeMadeObject& It() { return *RuntimeMadeObject::WithId("13"); }
  // The longest side of what is seen, in world size. The triangle has two legs of the given length
  // along x and y, so a file of 0.5 at scale 2 measures 1.
  static float Size() {
    const Vector3 size = ElementReach::Seen(It().node()).size();
    return std::max({size.x, size.y, size.z});
  }
};

TEST_F(ReplaceTest, AModelKeepsItsSizeAndComesBackWithOneStep) {
  Enter();
  const std::string small = Keep("small", Triangle(0.5f)), large = Keep("large", Triangle(4)),
                    broken = Keep("broken", "glTF but nothing else");
  TP level = Level();
  level.Documents[0].Type = "3D";
  level.Documents[0].Fichier = small;
  level.Documents[0].properties = R"({"info":{"text":"Hello"}})";
  Furnish(level);
  const auto shows = [&](float metres) {
    return Until([&] { return It().node().Below<MeshRenderer>() && std::abs(Size() - metres) < 0.01f; });
  };
  ASSERT_TRUE(Until([&] { return maker->IsSceneFullyLoaded; }));
  ASSERT_TRUE(shows(1)) << "twice as large as its file";
  QueltEditPresenter::Ensure().Session().SetEditing(true);
  stage.Run(0.2);
  const auto replace = [&](const std::string& link) {
    Task<bool> done = ReplaceTab::Replace(Ref<RuntimeMadeObject>(It()), link);
    EXPECT_TRUE(Until([&] { return done.Done(); }));
    return done.Result();
  };
  const Ref<RuntimeMadeObject> before(It());
  const std::shared_ptr<IQueltRecord> saved = QueltObjectRecord::Capture(It());
  // A file that can't be read has to leave the thing untouched: the record taken before and the
  // one taken now differ in nothing.
  EXPECT_FALSE(replace(broken));
  EXPECT_EQ(QueltObjectRecord::Diff(*saved, *QueltObjectRecord::Capture(It())), 0);
  EXPECT_TRUE(replace(large));
  // Waiting for exactly one renderer makes sure the old model is gone too, not just that the new
  // one has come.
  ASSERT_TRUE(Until([&] { return It().spawnedLink == large && It().node().AllBelow<MeshRenderer>().size() == 1; }));
  EXPECT_TRUE(shows(1));
  // The scale makes up for the larger file: 0.5 times 2 was 1, and 4 times 0.25 is 1 again.
  EXPECT_NEAR(It().node().localScale().x, 0.25f, 0.01f);
  EXPECT_TRUE(before) << "it is the same thing";
  EXPECT_EQ(QueltRecords::Read(It(), "info"), Json({{"text", "Hello"}}));
  const int32_t changes = QueltObjectRecord::Diff(*saved, *QueltObjectRecord::Capture(It()));
  EXPECT_EQ(changes, QueltObjectRecord::File | QueltObjectRecord::Resized) << "an unsaved change like any other";
  QueltEditPresenter::Ensure().UndoOnce();
  ASSERT_TRUE(Until([&] { return It().spawnedLink == small; }));
  EXPECT_TRUE(shows(1));
  EXPECT_NEAR(It().node().localScale().x, 2, 0.01f);
}

TEST_F(ReplaceTest, OnlyThingsWithAFileHaveOneToReplace) {
  Enter();
  Furnish();
  ASSERT_TRUE(Until([&] { return maker->IsSceneFullyLoaded; }));
  EXPECT_EQ(ReplaceTab::TypeOf(It()), "IMG");
  EXPECT_EQ(ReplaceTab::TypeOf(*RuntimeMadeObject::WithId("11")), "");
  EXPECT_EQ(ReplaceTab::TypeOf(*RuntimeMadeObject::WithId("12")), "");
  // An item record alone takes the file type away, though the thing was an IMG a moment ago.
  QueltRecords::Write(It(), "item", Json::object());
  EXPECT_EQ(ReplaceTab::TypeOf(It()), "") << "items look the same everywhere";
}

}  // namespace
