/*
 * Measures how long a room with 1,000 elements takes to open. The files are made here and written
 * where the service finds them, then a scene is saved through an account whose documents link to
 * them. A visitor enters that scene, goes home and enters it again, and all of this happens for
 * two scenes with the same files. The slower entry into the second scene is the result.
 */
#include <cstdio>

#include "app/network/Multiplayer.h"
#include "app/space/elements/scene/SceneMaker.h"
#include "base/data/Files.h"
#include "engine/device/Device.h"
#include "engine/device/Texture.h"
#include "tests/bench/Bench.h"
#include "tests/support/app/Visitor.h"
#include "tests/support/engine/GlbFile.h"
#include "tests/support/engine/WavFile.h"
#include "tests/support/rooms/Account.h"

namespace {

// These are 60 files for 1000 elements, so the first 40 files are used 17 times and the other 20
// are used 16 times.
constexpr int Elements = 1000, Models = 45, Pictures = 10, Sounds = 5;

// The number shifts each byte by 40: at i = 64 the pattern gives 1, which picture 1 turns into 41.
// The sum wraps at 256, so the shifts come round again after 32 numbers.
std::vector<uint8_t> Picture(int number) {
  Pixels pixels(1024, 1024);
  for (size_t i = 0; i < pixels.rgba.size(); ++i)
    pixels.rgba[i] = static_cast<uint8_t>((i * i >> 12) + static_cast<size_t>(number) * 40);
  return pixels.EncodeJpeg(80);
}

// A dented plate of 5,000 triangles with a picture on it.
std::vector<uint8_t> Plate(int number) {
  // 50 cells a side need 51 x 51 corners, and two triangles for each of the 2500 cells make 5000.
  constexpr uint32_t Side = 50;
  GlbFile file;
  std::vector<float> corners, normals, places;
  std::vector<uint32_t> triangles;
  for (uint32_t y = 0; y <= Side; ++y) {
    for (uint32_t x = 0; x <= Side; ++x) {
      float u = static_cast<float>(x) / Side, v = static_cast<float>(y) / Side;
      // The number sets how many waves the plate has; plate 0 is flat, as its sine stays 0.
      corners.insert(corners.end(), {u, std::sin(u * static_cast<float>(number)) * 0.1f, v});
      normals.insert(normals.end(), {0, 1, 0});
      places.insert(places.end(), {u, v});
      uint32_t at = y * (Side + 1) + x;
      // The last row and column only close the cells before them and start none. The first cell
      // has the triangles 0, 51, 1 and 1, 51, 52, as a row is 51 corners long.
      if (x < Side && y < Side)
        triangles.insert(triangles.end(), {at, at + Side + 1, at + 1, at + 1, at + Side + 1, at + Side + 2});
    }
  }
  int texture = file.Texture(Picture(number), "image/jpeg");
  Json part = {
      {"attributes",
       {{"POSITION", file.Floats(corners, 3)},
        {"NORMAL", file.Floats(normals, 3)},
        {"TEXCOORD_0", file.Floats(places, 2)}}},
      {"indices", file.Indices(triangles)},
      {"material", file.Add("materials", {{"pbrMetallicRoughness", {{"baseColorTexture", {{"index", texture}}}}}})}};
  // A mesh is only shown through a node that the scene lists, so the mesh is added first, then its
  // node, then the index of that node.
  file.json["scenes"][0]["nodes"].push_back(
      file.Add("nodes", {{"mesh", file.Add("meshes", {{"primitives", Json::array({part})}})}}));
  return file.Bytes();
}

// What the elements of a large scene show, kept by the service.
std::vector<std::pair<std::string, const char*>> KeepFiles() {
  ServiceProcess& service = Visitor::Service();
  std::vector<std::pair<std::string, const char*>> files;
  // The number in the name runs on over all kinds, from thing-0.glb through thing-45.jpg to
  // thing-59.wav. The same name serves as the path beside the certificate and as the end of the
  // link, so both have to change together.
  auto keep = [&](const std::string& ending, const char* type, const std::vector<uint8_t>& bytes) {
    std::string name = "/assets/bench/thing-" + std::to_string(files.size()) + ending;
    Files::Write(service.Certificate().parent_path().string() + name, std::string(bytes.begin(), bytes.end()));
    files.emplace_back(service.address() + name, type);
  };
  for (int i = 0; i < Models; ++i) keep(".glb", "3D", Plate(i));
  for (int i = 0; i < Pictures; ++i) keep(".jpg", "IMG", Picture(i));
  SoundData tone{.rate = 44100, .samples = std::vector<float>(2 * 44100, 0.1f)};
  for (int i = 0; i < Sounds; ++i) keep(".wav", "AUDIO", WavFile(tone));
  return files;
}

TPScene Furnish(Visitor& mila, const std::string& title,
                const std::vector<std::pair<std::string, const char*>>& files) {
  Web web;
  // The certificate has to be known before the first request, which is the sign-in.
  web.Trust(Visitor::Service().address(), Visitor::Service().Certificate());
  Account account = Account::SignIn(web, Visitor::Service().address(), "mila", "hello mila");
  TPScene like = mila.FindScene("Morning in the studio");
  Json made = account.Post(
      "/scenes/add", {{"idTp", *like.IdTPS}, {"Titre", title}, {"Environnement", "1"}, {"environnementUnity", "1"}});
  Json documents = Json::array();
  for (int i = 0; i < Elements; ++i) {
    // The files repeat in order: element 100 shows file 40.
    const auto& [link, type] = files[static_cast<size_t>(i) % files.size()];
    // The elements stand in rows of 32, so element 100 is at x = 4 and z = 3. The randomNumber
    // differs for each of them.
    documents.push_back({{"Titre", "Thing " + std::to_string(i)},
                         {"Fichier", link},
                         {"Type", type},
                         {"Added", "1"},
                         {"randomNumber", std::to_string(20'000'000 + i)},
                         {"PositionX", std::to_string(i % 32)},
                         {"PositionY", "0"},
                         {"PositionZ", std::to_string(i / 32)},
                         {"ScaleX", "1"},
                         {"ScaleY", "1"},
                         {"ScaleZ", "1"},
                         {"isTrigger", false}});
  }
  account.Post("/scenes/saveObjects", {{"Id", made["id"]}, {"Documents", documents}});
  return mila.FindScene(title);
}

}  // namespace

// 1,000 elements from 60 files that are all on this device: from the join to the open room, for the first one there,
// who places everything, and for somebody who comes when it stands.
MEASURE("space.load", "s", Alone) {
  Device::Open();
  Visitor mila;
  auto files = KeepFiles();
  auto enter = [&](const TPScene& scene) {
    mila.Row(scene).startOnlineDirectly();
    mila.Accept([] { return Multiplayer::InRoom(); });
    // Set back here, so that the frames of joining don't count towards the longest one.
    mila.longestFrame = 0;
    double seconds = Quickest(1, [&] {
      if (!mila.Until(
              [&] {
                // The order matters: the maker of the scene is only asked whether it is done once
                // it is known to exist.
                return mila.In("GeneralScene") && SceneMaker::Instance.Get() &&
                       SceneMaker::Instance->IsSceneFullyLoaded;
              },
              60))
        std::fprintf(stderr, "Not in the room\n");
    });
    // This is printed even if the wait has run out; the time until then is returned all the same.
    std::fprintf(stderr, "%zu elements in %.2f s, the longest frame %.0f ms\n", RuntimeMadeObject::All->size(), seconds,
                 mila.longestFrame * 1000);
    return seconds;
  };
  double longest = 0;
  for (const char* title : {"Many things, fetched", "Many things"}) {
    TPScene scene = Furnish(mila, title, files);
    // This assigns and doesn't compare, so the times of the first scene are printed but dropped
    // from the result. That scene is there to bring the files onto this device.
    longest = enter(scene);
    mila.GoHome();
    // The scene now holds what the first entry has placed, so this is the case of somebody who
    // comes later.
    longest = std::max(longest, enter(scene));
    mila.GoHome();
  }
  return longest;
}
