/*
 * Measures how models load, with files that are made in memory. A large hall is loaded once in
 * small steps between frames, for the longest of them, and once without a break, for the whole
 * time. A machine of 20,000 parts comes into a running room through an element and is destroyed
 * again, for the longest frame of all that.
 */
#include <thread>

#include "app/Start.h"
#include "app/files/downloads/CacheSystem.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "engine/device/Device.h"
#include "engine/device/Texture.h"
#include "engine/models/Model.h"
#include "engine/physics/Body.h"
#include "engine/physics/Collider.h"
#include "tests/bench/Bench.h"
#include "tests/support/engine/GlbFile.h"
#include "tests/support/engine/Stage.h"

namespace {

// A large hall: a million triangles in eight meshes, one of them with half of all, and eight pictures.
const std::vector<uint8_t>& Hall() {
  // Made at the first call and kept until the program ends, so later calls cost nothing and the
  // reference stays valid.
  static const std::vector<uint8_t> made = [] {
    GlbFile file;
    Pixels pixels(2048, 2048);
    for (size_t i = 0; i < pixels.rgba.size(); ++i) pixels.rgba[i] = static_cast<uint8_t>(i * i >> 12);
    // Encoded once for all, but added to the file anew for each mesh, so the loader still has
    // eight textures to read.
    std::vector<uint8_t> picture = pixels.EncodeJpeg(80);
    for (int i = 0; i < 8; ++i) {
      // The first mesh has 500 x 500 x 2 = 500,000 triangles. The other seven have 189 x 189 x 2 =
      // 71,442 each, which together make 500,094.
      uint32_t side = i ? 189 : 500;
      std::vector<float> corners, normals, places;
      std::vector<uint32_t> triangles;
      for (uint32_t y = 0; y <= side; ++y) {
        for (uint32_t x = 0; x <= side; ++x) {
          float u = static_cast<float>(x) / static_cast<float>(side),
                v = static_cast<float>(y) / static_cast<float>(side);
          corners.insert(corners.end(), {u, std::sin(u * 9) * 0.1f, v});
          normals.insert(normals.end(), {0, 1, 0});
          places.insert(places.end(), {u, v});
          // Corners are counted row by row, so the one below is side + 1 further on. In the first
          // mesh the first cell has the triangles 0, 501, 1 and 1, 501, 502.
          uint32_t at = y * (side + 1) + x;
          if (x < side && y < side)
            triangles.insert(triangles.end(), {at, at + side + 1, at + 1, at + 1, at + side + 1, at + side + 2});
        }
      }
      int texture = file.Texture(picture, "image/jpeg");
      // One texture serves for both colour and normals, so the loader meets the same picture in
      // two roles.
      Json material = {{"pbrMetallicRoughness", {{"baseColorTexture", {{"index", texture}}}}},
                       {"normalTexture", {{"index", texture}}}};
      Json part = {{"attributes",
                    {{"POSITION", file.Floats(corners, 3)},
                     {"NORMAL", file.Floats(normals, 3)},
                     {"TEXCOORD_0", file.Floats(places, 2)}}},
                   {"indices", file.Indices(triangles)},
                   {"material", file.Add("materials", material)}};
      Json node = {{"mesh", file.Add("meshes", {{"primitives", Json::array({part})}})}};
      file.json["scenes"][0]["nodes"].push_back(file.Add("nodes", node));
    }
    return file.Bytes();
  }();
  return made;
}

double SecondsSince(std::chrono::steady_clock::time_point since) {
  return std::chrono::duration<double>(std::chrono::steady_clock::now() - since).count();
}

}  // namespace

// While people look at the scene, and it is placed there.
MEASURE("model.frame", "ms, the longest of a large model") {
  Device::Open();
  double longest = 0;
  Program program(StartEngine, "");
  // The hall is made here, before the clock of the first frame starts.
  Own<Model> model = Model::Load(Hall());
  for (bool placed = false; !placed;) {
    std::this_thread::sleep_for(std::chrono::milliseconds(16));  // loading ends after half a minute of frames
    auto start = std::chrono::steady_clock::now();
    if (model->Done()) {
      Expect(model->problem.empty(), model->problem);
      // Placing happens within the timed part, together with the frame that follows it, so a slow
      // placement shows in the result. The loop ends after that frame.
      model->Place(Scenes::Active().Add("Hall"))->SetActive(true);
      placed = true;
    }
    program.Frame(1 / 60.0);
    longest = std::max(longest, SecondsSince(start));
  }
  return 1000 * longest;
}

MEASURE("model.load", "ms, a large model while nobody looks") {
  Program program(StartEngine, "");
  return 1000 * Quickest(3, [&] {
           // The first of the three runs also makes the hall, while the others find it ready.
           Own<Model> model = Model::Load(Hall(), {.unbroken = true});
           while (!model->Done()) {
             // This sleep is part of the time, unlike the one in the measure above.
             std::this_thread::sleep_for(std::chrono::milliseconds(1));
             program.Frame(1 / 60.0);
           }
         });
}

// Each part has a node, a mesh and a collider of its own.
MEASURE("model.parts", "ms, the longest frame while a model of 20,000 parts comes into an open room and goes again") {
  constexpr int Parts = 20'000;
  GlbFile file;
  // A small tetrahedron: four corners, shared by four triangles.
  int corners = file.Floats({0, 0, 0, 0.1f, 0, 0, 0, 0.1f, 0, 0, 0, 0.1f}, 3),
      triangles = file.Indices({0, 1, 2, 0, 3, 1, 1, 3, 2, 0, 2, 3});
  Json part = {{"attributes", {{"POSITION", corners}}},
               {"indices", triangles},
               {"material", file.Add("materials", {{"name", "Steel"}})}};
  // This node is the first in the file and so has the index 0, under which the loop below hangs
  // the parts.
  file.json["scenes"] = {{{"nodes", {file.Add("nodes", {{"name", "Machine"}})}}}};
  for (int i = 0; i < Parts; ++i) {
    // The parts share corners, triangles and material, but each gets a mesh entry of its own, so
    // that the loader can't treat them as one mesh shown many times.
    int mesh = file.Add("meshes", {{"primitives", Json::array({part})}});
    // A block of 100 x 100 x 2 parts: part 12,345 is at 9, 4.6 and 0.2.
    Json place = {i % 100 * 0.2, i / 100 % 100 * 0.2, i / 10'000 * 0.2};
    file.json["nodes"][0]["children"].push_back(
        file.Add("nodes", {{"name", "Part"}, {"mesh", mesh}, {"translation", place}}));
  }
  std::vector<uint8_t> bytes = file.Bytes();
  const std::string link = "https://files.invalid/machine.glb";

  Device::Open();
  Stage stage(StartQuelt);
  stage.Run(2);
  // The bytes are kept under the link that the element gets below, so it has no need of the
  // network. No host can have a name that ends in .invalid.
  CacheSystem::Instance->Keep(link, std::string(bytes.begin(), bytes.end()));
  Node& node = stage.Add("Machine");
  node.Add<Body>([](Body& body) { body.SetKinematic(true); });
  auto& element = node.Add<RuntimeMadeObject>();
  // The type, name and link have to be set before CreateObject.
  element.mytype = "myobject";
  element.myName = "Machine";
  element.spawnedLink = link;
  element.CreateObject();
  double longest = 0;
  auto frame = [&] {
    // The pause gives other threads time to work and is not part of the frame's time.
    std::this_thread::sleep_for(std::chrono::milliseconds(2));
    auto start = std::chrono::steady_clock::now();
    stage.Frame();
    longest = std::max(longest, SecondsSince(start));
  };
  while (node.AllBelow<Collider>().size() < Parts) frame();
  // All colliders are there by now; these frames catch work that is only done after that.
  for (int i = 0; i < 60; ++i) frame();
  Destroy(node);
  // What the removal leaves to the next frame is timed here, as the call above is outside the
  // clock.
  frame();
  return 1000 * longest;
}
