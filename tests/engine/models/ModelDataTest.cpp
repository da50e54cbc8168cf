/*
 * Builds small GLB files in memory and checks what ModelData::Read makes of them: the data it
 * fills in, or the sentence it returns when it refuses one, where an empty string means success.
 * Triangle() and Packed() give two sound files, one with plain buffers and one packed with Draco,
 * and the damage tests start from their bytes. Other tests put a file together with GlbFile. The
 * offsets and counts in Triangle()'s JSON are written by hand and must fit the bytes appended
 * beside them.
 */
#include <draco/compression/encode.h>
#include <draco/mesh/triangle_soup_mesh_builder.h>
#include <gtest/gtest.h>

#include <random>

#include "base/data/Json.h"
#include "engine/files/ModelData.h"
#include "tests/support/engine/GlbFile.h"

namespace {

using Bytes = std::vector<uint8_t>;

// Adds the raw bytes of the values, then zeros up to the next multiple of four. Three uint16_t
// take 6 bytes and get two zeros, which is why the block after the indices in Triangle() starts at
// 44 and not at 42.
template <class T>
void Append(Bytes& bytes, const std::vector<T>& values) {
  auto* from = reinterpret_cast<const uint8_t*>(values.data());
  bytes.insert(bytes.end(), from, from + values.size() * sizeof(T));
  while (bytes.size() % 4) bytes.push_back(0);
}

Bytes Glb(const std::string& json, const Bytes& binary) { return GlbFile::Pack(json, binary); }

// One triangle that looks along +z of the file, moved and turned, with a blend shape and a moving node.
Bytes Triangle() {
  Bytes binary;
  Append<float>(binary, {0, 0, 0, 1, 0, 0, 0, 1, 0});     // 0: positions
  Append<uint16_t>(binary, {0, 1, 2});                    // 36: indices
  Append<uint16_t>(binary, {0, 0, 65535, 0, 0, 65535});   // 44: texture places
  Append<float>(binary, {0.5f, 0, 0, 0, 0, 0, 0, 0, 0});  // 56: the shape's changes
  Append<float>(binary, {0, 2, 1, 0, 0, 3, 0, 0});        // 92: two times, two places
  // Accessors 4 and 5 share the last view: the times take its first 8 bytes and the places begin
  // behind them.
  return Glb(R"({"asset":{"version":"2.0"},"scene":0,"scenes":[{"nodes":[0]}],
    "nodes":[{"name":"Top","children":[1],"translation":[1,2,3],"rotation":[0,0.70710678,0,0.70710678]},{"name":"Leaf","mesh":0}],
    "meshes":[{"name":"M","extras":{"targetNames":["Smile"]},"primitives":[{"attributes":{"POSITION":0,"TEXCOORD_0":2},
      "indices":1,"material":0,"targets":[{"POSITION":3}]}]}],
    "materials":[{"name":"Red","pbrMetallicRoughness":{"baseColorFactor":[1,0,0,1],"metallicFactor":0}}],
    "animations":[{"name":"Slide","channels":[{"sampler":0,"target":{"node":1,"path":"translation"}}],
      "samplers":[{"input":4,"output":5}]}],
    "accessors":[{"bufferView":0,"componentType":5126,"count":3,"type":"VEC3"},
      {"bufferView":1,"componentType":5123,"count":3,"type":"SCALAR"},
      {"bufferView":2,"componentType":5123,"normalized":true,"count":3,"type":"VEC2"},
      {"bufferView":3,"componentType":5126,"count":3,"type":"VEC3"},
      {"bufferView":4,"componentType":5126,"count":2,"type":"SCALAR"},
      {"bufferView":4,"byteOffset":8,"componentType":5126,"count":2,"type":"VEC3"}],
    "bufferViews":[{"buffer":0,"byteOffset":0,"byteLength":36},{"buffer":0,"byteOffset":36,"byteLength":6},
      {"buffer":0,"byteOffset":44,"byteLength":12},{"buffer":0,"byteOffset":56,"byteLength":36},
      {"buffer":0,"byteOffset":92,"byteLength":32}],
    "buffers":[{"byteLength":124}]})",
             binary);
}

TEST(ModelData, ComesIntoOurWorldTheRightWayRound) {
  ModelData model;
  ASSERT_EQ(ModelData::Read(Triangle(), model), "");
  const ModelData::Part& part = model.meshes[0].parts[0];
  EXPECT_EQ(part.positions[1], (Vector3{-1, 0, 0}));
  // It was seen from +z, which is still +z; our front faces turn clockwise.
  Vector3 a = part.positions[part.indices[0]], b = part.positions[part.indices[1]], c = part.positions[part.indices[2]];
  // Mirroring x alone would give -1 here, as (-1, 0, 0) x (0, 1, 0) points along -z. It comes out
  // positive because the order of the corners is turned round too.
  EXPECT_GT(Cross(b - a, c - a).z, 0);
  // The file counts v downwards, so its (0, 1) becomes (0, 1 - 1).
  EXPECT_EQ(part.uv[0][2], (Vector2{0, 0}));
  EXPECT_EQ(part.shapes[0].positions[0], (Vector3{-0.5f, 0, 0}));
  EXPECT_EQ(model.meshes[0].shapeNames[0], "Smile");
  EXPECT_EQ(model.nodes[0].position, (Vector3{-1, 2, 3}));
  // The file's node looks along its +x, which is our -x.
  EXPECT_LT(Distance(model.nodes[0].rotation * Forward, {-1, 0, 0}), 1e-5f);
  EXPECT_EQ(model.nodes[1].parent, 0);
  EXPECT_EQ(model.clips[0].length, 2);
  // A key takes three values, so index 3 is the x of the second place.
  EXPECT_EQ(model.clips[0].tracks[0].values[3], -3);
}

// Packs a square of two triangles. They share two corners and the builder joins equal points, so
// six face corners end as the four positions that the accessor promises. The accessors have no
// buffer view, as their data comes out of the packed block.
Bytes Packed() {
  draco::TriangleSoupMeshBuilder builder;
  builder.Start(2);
  int id = builder.AddAttribute(draco::GeometryAttribute::POSITION, 3, draco::DT_FLOAT32);
  float corners[4][3] = {{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {1, 1, 0}};
  builder.SetAttributeValuesForFace(id, draco::FaceIndex(0), corners[0], corners[1], corners[2]);
  builder.SetAttributeValuesForFace(id, draco::FaceIndex(1), corners[2], corners[1], corners[3]);
  auto mesh = builder.Finalize();
  draco::Encoder encoder;
  draco::EncoderBuffer buffer;
  EXPECT_TRUE(encoder.EncodeMeshToBuffer(*mesh, &buffer).ok());
  Bytes packed(buffer.data(), buffer.data() + buffer.size());
  Json json = Json::parse(R"({"meshes":[{"primitives":[{"attributes":{"POSITION":0},"indices":1,
    "extensions":{"KHR_draco_mesh_compression":{"bufferView":0,"attributes":{"POSITION":0}}}}]}],
    "accessors":[{"componentType":5126,"count":4,"type":"VEC3"},{"componentType":5123,"count":6,"type":"SCALAR"}],
    "bufferViews":[{"buffer":0,"byteLength":0}],"buffers":[{}]})");
  // The packed size is known only after encoding.
  json["bufferViews"][0]["byteLength"] = packed.size();
  return Glb(json.dump(), packed);
}

TEST(ModelData, UnpacksDraco) {
  ModelData model;
  ASSERT_EQ(ModelData::Read(Packed(), model), "");
  EXPECT_EQ(model.Triangles(), 2u);
  EXPECT_EQ(model.meshes[0].parts[0].positions.size(), 4u);
}

TEST(ModelData, SaysWhatIsWrong) {
  struct Case {
    const char *change, *to, *problem;
  };
  // A change hits the first place where its text is found, so "count":3 means the positions: 4 *
  // 12 = 48 bytes no longer fit a view of 36. The huge count is 2^62; times 12 it wraps round to 0
  // in 64 bits, so a check of the product alone would let it pass.
  for (const Case& wrong : {
           Case{"\"byteLength\":36", "\"byteLength\":99999", "a buffer view leaves its buffer"},
           Case{"\"count\":3", "\"count\":4", "an accessor leaves its buffer view"},
           Case{"\"count\":3", "\"count\":4611686018427387904", "an accessor is too long"},
           Case{"\"count\":3,\"type\":\"SCALAR\"", "\"count\":2,\"type\":\"VEC9\"", "an element type is unknown"},
           Case{"\"children\":[1]", "\"children\":[0]", "its nodes hang in a ring"},
           Case{"\"children\":[1]", "\"children\":[7]", "a child is missing"},
           Case{"\"mesh\":0", "\"mesh\":5", "\"mesh\" points nowhere"},
           Case{"\"POSITION\":0,", "", "a mesh has no positions"},
       }) {
    // A GLB starts with 12 bytes of header. The JSON block has its length at 12, its kind at 16
    // and its text at 20. Another 8 bytes of length and kind follow the text, so the binary data
    // starts at 28 + length.
    Bytes file = Triangle();
    std::string text(file.begin() + 20, file.end());
    uint32_t length;
    std::memcpy(&length, file.data() + 12, 4);
    Bytes binary(file.begin() + 28 + length, file.end());
    text.resize(length);
    // The text must be there: with npos, replace throws.
    text.replace(text.find(wrong.change), std::strlen(wrong.change), wrong.to);
    ModelData model;
    EXPECT_EQ(ModelData::Read(Glb(text, binary), model), wrong.problem);
  }
  ModelData model;
  EXPECT_EQ(ModelData::Read({}, model), "it is no GLB file");
}

TEST(ModelData, RefusesWhatAFileOfItsSizeCannotHold) {
  GlbFile file;
  // An accessor without a buffer view needs no bytes in the file, so no view limits its count. One
  // of these asks for 50,000,000 * 12 bytes, which is 600 MB, and the four together for 2.4 GB.
  for (int i = 0; i < 4; ++i) {
    int positions = file.Add("accessors", {{"componentType", 5126}, {"count", 50'000'000}, {"type", "VEC3"}});
    file.Add("meshes", {{"primitives", {{{"attributes", {{"POSITION", positions}}}}}}});
  }
  ModelData model;
  EXPECT_EQ(ModelData::Read(file.Bytes(), model), "it claims to hold more than fits into a file of its size");
}

// What exporters write although they shouldn't, and what can be left out, hides nothing else.
TEST(ModelData, ReadsWhatExportersReallyWrite) {
  GlbFile file;
  file.json["extensionsRequired"] = {"KHR_lights_punctual"};
  file.json["nodes"] = {{{"children", {1}}}, {{"children", {2}}}, Json::object(), {{"children", {4}}}, Json::object()};
  file.json["scenes"] = {{{"nodes", {2, 0, 4, 0}}}};
  ModelData model;
  ASSERT_EQ(ModelData::Read(file.Bytes(), model), "");
  EXPECT_EQ(model.scenes[0].roots, (std::vector{0, 4}));  // 2 comes with 0; 4 without the one above it
  EXPECT_EQ(model.notes, std::vector<std::string>{"Its lamps don't shine"});
}

TEST(ModelData, KeepsTheFourStrongestBones) {
  GlbFile file;
  // The accessor is relabelled so that its four numbers count as the bones of one corner.
  auto joints = [&](std::vector<uint32_t> bones) {
    int list = file.Indices(bones);
    file.json["accessors"][static_cast<size_t>(list)].update({{"count", 1}, {"type", "VEC4"}});
    return list;
  };
  file.Add("meshes", {{"primitives",
                       {{{"attributes",
                          {{"POSITION", file.Floats({0, 0, 0}, 3)},
                           {"JOINTS_0", joints({1, 2, 3, 4})},
                           {"WEIGHTS_0", file.Floats({0.1f, 0.2f, 0.05f, 0.15f}, 4)},
                           {"JOINTS_1", joints({5, 6, 7, 8})},
                           {"WEIGHTS_1", file.Floats({0.3f, 0, 0.12f, 0.08f}, 4)}}}}}}});
  ModelData model;
  ASSERT_EQ(ModelData::Read(file.Bytes(), model), "");
  // Bone 5 has 0.3, bone 2 has 0.2, 4 has 0.15 and 7 has 0.12. Two come from each set, so both
  // sets have to be weighed together. Sorted, because the order they are kept in doesn't matter
  // here.
  std::array<uint16_t, 4> bones = model.meshes[0].parts[0].joints[0];
  std::ranges::sort(bones);
  EXPECT_EQ(bones, (std::array<uint16_t, 4>{2, 4, 5, 7}));
}

// With the sanitizers on, this finds what a hostile file could do; QUELT_MUTATIONS asks for more.
TEST(ModelData, SurvivesAnyDamage) {
  const char* wanted = std::getenv("QUELT_MUTATIONS");
  int rounds = wanted ? std::atoi(wanted) : 2000;
  // The seed is fixed, so a round that fails will fail again on the next run.
  std::mt19937 random(7);
  Bytes whole[] = {Triangle(), Packed()};
  for (int round = 0; round < rounds; ++round) {
    Bytes file = whole[round % 2];
    for (unsigned changes = 1 + random() % 4; changes > 0; --changes) {
      size_t at = random() % file.size();
      switch (random() % 4) {
        case 0: file[at] = static_cast<uint8_t>(random()); break;
        // Changes numbers while the JSON often stays readable, so that the damage gets past the
        // parser.
        case 1: file[at] = static_cast<uint8_t>("0123456789-"[random() % 11]); break;
        case 2: file.resize(at); break;
        case 3:
          file.insert(file.begin() + static_cast<ptrdiff_t>(at), file.begin(),
                      file.begin() + static_cast<ptrdiff_t>(random() % 9 % (file.size() + 1)));
          break;
      }
      // A cut at 0 leaves nothing, and the next change would divide by a size of 0. The empty file
      // is still read below.
      if (file.empty()) break;
    }
    ModelData model;
    ModelData::Read(file, model);
  }
}

}  // namespace
