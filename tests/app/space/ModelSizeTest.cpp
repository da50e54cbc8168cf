// Models brought to a size by their files alone, and by how they look.
#include <gtest/gtest.h>

#include "app/Start.h"
#include "app/files/models/GlbHeaderRewriter.h"
#include "app/files/models/GlbNormalizer.h"
#include "base/data/Files.h"
#include "tests/support/engine/Stage.h"

using namespace QUELT::GlbTools;
using Bytes = GlbHeaderRewriter::Bytes;

namespace {

// Scene 1 is the one in use. Node 0 is a box of 2 moved by 1, so x runs from 0 to 2; node 2, below
// node 1, is the same box doubled, from -2 to 2. The second primitive has no positions and adds
// nothing to the bounds.
constexpr const char* BoxFile = R"({"asset":{"version":"2.0"},"scene":1,"scenes":[{"nodes":[0]},{"nodes":[0,1]}],
  "nodes":[{"mesh":0,"translation":[1,0,0]},{"children":[2]},{"mesh":0,"scale":[2,2,2]}],
  "meshes":[{"primitives":[{"attributes":{"POSITION":0}},{"attributes":{}}]}],
  "accessors":[{"componentType":5126,"min":[-1,-1,-1],"max":[1,1,1]}]})";

// Lays out a GLB: 12 bytes of header, 8 of chunk header, the JSON padded to a multiple of four,
// then perhaps a binary chunk. The binary is left unpadded, so ten bytes stay ten and the code
// under test has to cope.
Bytes File(std::string json, const std::string& binary = {}, char pad = ' ') {
  json.resize((json.size() + 3) / 4 * 4, pad);
  Bytes glb;
  const auto all = static_cast<uint32_t>(20 + json.size() + (binary.empty() ? 0 : 8 + binary.size()));
  for (const uint32_t value :
       {GlbHeaderRewriter::MagicGltf, 2u, all, static_cast<uint32_t>(json.size()), GlbHeaderRewriter::ChunkJson})
    GlbHeaderRewriter::WriteUInt32(glb, value);
  glb.insert(glb.end(), json.begin(), json.end());
  if (binary.empty()) return glb;
  GlbHeaderRewriter::WriteUInt32(glb, static_cast<uint32_t>(binary.size()));
  GlbHeaderRewriter::WriteUInt32(glb, GlbHeaderRewriter::ChunkBin);
  glb.insert(glb.end(), binary.begin(), binary.end());
  return glb;
}

// GLB numbers are stored lowest byte first, whatever the machine.
uint32_t Number(const Bytes& glb, size_t at) {
  return glb[at] | static_cast<uint32_t>(glb[at + 1]) << 8 | static_cast<uint32_t>(glb[at + 2]) << 16 |
         static_cast<uint32_t>(glb[at + 3]) << 24;
}
// The JSON length stands at byte 12 and its text begins at byte 20. The result is dereferenced
// unchecked, so this is for files that parse.
Json Document(const Bytes& glb) { return *ReadJson({reinterpret_cast<const char*>(glb.data()) + 20, Number(glb, 12)}); }

// Replaces the first match alone. Should the text be missing, the expectation names it before
// replace throws.
std::string Changed(std::string text, const std::string& from, const std::string& to) {
  const size_t at = text.find(from);
  EXPECT_NE(at, std::string::npos) << from;
  return text.replace(at, from.size(), to);
}

}  // namespace

TEST(ModelSize, TheHeaderGetsANewRootAndTheRestStays) {
  std::string why;
  const std::string binary = "0123456789";  // ten bytes, which need two more
  // The JSON is padded with zero bytes instead of spaces here, and must be read all the same.
  const Bytes made = GlbHeaderRewriter::Normalize(File(BoxFile, binary, '\0'), 3, why);
  ASSERT_EQ(why, "");
  const Json document = Document(made);
  // The new root is appended as node 3, after nodes 0 to 2, so old indices stay valid. Scene 0,
  // which is not in use, keeps its own root.
  EXPECT_EQ(WriteJson(document["scenes"]), R"([{"nodes":[0]},{"nodes":[3]}])");
  const Json& root = document["nodes"][3];
  EXPECT_EQ(root["name"], "NormalizedRoot");
  EXPECT_EQ(WriteJson(root["children"]), "[0,1]");
  // The two boxes reach from -2 to 2: four metres become three.
  EXPECT_FLOAT_EQ(root["scale"][0].get<float>(), 0.75f);
  EXPECT_NEAR(root["translation"][0].get<float>(), 0, 1e-6f);
  // The members keep the order they had in the file instead of being sorted.
  EXPECT_EQ(document.begin().key(), "asset");
  const size_t second = 20 + Number(made, 12);
  EXPECT_EQ(Number(made, 8), made.size());
  // The chunk length now counts the two zero bytes of padding, 10 + 2 = 12.
  EXPECT_EQ(Number(made, second), 12u);
  EXPECT_EQ(std::string(made.begin() + static_cast<ptrdiff_t>(second) + 8, made.end()), binary + std::string(2, '\0'));

  // A second pass wraps the root once more, as node 4; the model is already 3 large, so its scale
  // is 1.
  const Bytes again = GlbHeaderRewriter::Normalize(made, 3, why);
  EXPECT_NEAR(Document(again)["nodes"][4]["scale"][1].get<float>(), 1, 1e-5f);
}

TEST(ModelSize, WhatTheHeaderCantTellIsRefusedWithAReason) {
  struct Case {
    Bytes file;
    const char* reason;
  };
  const std::string box = BoxFile;
  Bytes cut = File(box), longer = File(box), old = File(box);
  // The total length in the header now promises eight bytes more than there are.
  cut.resize(cut.size() - 8);
  // These are the low bytes of the JSON length, which now claims at least 65535 bytes.
  longer[12] = longer[13] = 255;
  old[4] = 1;
  // Each case spoils one thing in a file that would otherwise pass, so the reason shows which
  // check stopped it. The last needs two changes: with min equal to max the boxes shrink to
  // points, but two points apart still have a size, so the scene is cut down to node 0.
  for (const Case& one : {
           Case{{}, "GLB too short."},
           {cut, "Not a valid GLB 2.0 binary."},
           {old, "Not a valid GLB 2.0 binary."},
           {longer, "The JSON chunk runs past the end of the file."},
           {File("{nonsense"), "JSON parse failed: "},
           {File("{}"), "Missing required glTF top-level arrays."},
           {File(Changed(box, R"("scene":1)", R"("scene":7)")), "Scene has no root nodes."},
           {File(Changed(box, R"([0,1])", R"([])")), "Scene has no root nodes."},
           {File(Changed(box, R"([0,1])", R"([0,9])")), "Node index out of range."},
           {File(Changed(box, R"("children":[2])", R"("children":[1])")), "Node graph is circular or too deep."},
           {File(Changed(box, R"({"mesh":0,"t)", R"({"mesh":0,"skin":0,"t)")), "Skinned node detected; falling back."},
           {File(Changed(box, R"("POSITION":0)", R"("POSITION":0,"JOINTS_0":1)")),
            "Skinned primitive detected; falling back."},
           {File(Changed(box, "5126", "5123")), "Non-FLOAT POSITION accessor (quantized?); falling back."},
           {File(Changed(box, R"("min":[-1,-1,-1],)", "")), "POSITION accessor missing min/max."},
           {File(Changed(box, R"("POSITION":0)", "")), "No geometry found in scene."},
           {File(Changed(Changed(box, "[-1,-1,-1]", "[1,1,1]"), "[0,1]", "[0]")), "Degenerate bounds (zero size)."},
       }) {
    std::string why;
    EXPECT_TRUE(GlbHeaderRewriter::Normalize(one.file, 1, why).empty()) << one.reason;
    // Just the beginning is compared, because the parser's own message follows some reasons.
    EXPECT_TRUE(why.starts_with(one.reason)) << why << " instead of " << one.reason;
  }
}

// Somebody with bones, whom the header can't measure, becomes a metre high, also in the file that is written.
TEST(ModelSize, AModelIsMeasuredAsItIsSeen) {
  Stage stage(StartQuelt);
  // The sample is found from the running program's own path, two folders up, so the working
  // directory doesn't matter.
  const std::string sample =
      std::filesystem::read_symlink("/proc/self/exe").parent_path().parent_path() / "samples/mila.glb";
  // The tasks need frames to go on, so the stage runs until they are done.
  const auto wait = [&](const auto& task) {
    EXPECT_TRUE(stage.Until([&] { return task.Done(); }));
    return task.Result();
  };
  const std::optional<Bytes> made = wait(GlbNormalizer::NormalizeFileToBytesAsync(sample, 1));
  ASSERT_TRUE(made);
  // The model placed for measuring must be gone again once the bytes are written.
  EXPECT_FALSE(stage.Has("GlbNormalizeTemp"));
  const Ref<Node> person = wait(GlbNormalizer::ImportAsync(*made, "Person"));
  ASSERT_TRUE(person);
  stage.Run(0.1);
  Bounds bounds;
  ASSERT_TRUE(GlbNormalizer::TryGetCombinedBounds(*person, bounds));
  const Vector3 size = bounds.size();
  // The longest side is what is brought to one metre, and the middle of the model goes to the
  // origin.
  EXPECT_NEAR(std::max({size.x, size.y, size.z}), 1, 0.05f);
  EXPECT_LT(bounds.center().Length(), 0.05f);
  // Bytes that are no model end in an empty reference, not in a task that hangs.
  EXPECT_FALSE(wait(GlbNormalizer::ImportAsync({1, 2, 3}, "Nothing")));
}
