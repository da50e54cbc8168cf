/*
 * Measures the lab at three levels: the bare arithmetic of pouring and reacting, the drawing of a
 * hundred filled glasses, and a pour that twenty people share over the network. The first works on
 * mixes alone, without any glass. The second times the same kind of frames before and after the
 * glasses are added and returns the difference. The third lets guests send their wishes to the
 * master and waits until each of them reads the new volume from the room.
 */
#include "app/Start.h"
#include "app/lab/chemistry/LabChem.h"
#include "app/lab/chemistry/LabSubstances.h"
#include "app/lab/glass/LabContainer.h"
#include "app/lab/glass/LabLiquid.h"
#include "app/making/catalogue/PrefabPhotonSpawnManager.h"
#include "app/network/Multiplayer.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "engine/device/Device.h"
#include "engine/physics/Collider.h"
#include "engine/render/Camera.h"
#include "engine/scene/Screen.h"
#include "tests/bench/Furnished.h"
#include "tests/support/app/Learners.h"
#include "tests/support/app/Visitor.h"
#include "tests/support/rooms/Guest.h"

using namespace Quelt::Interactables;
using Net = Quelt::Creator::QueltCreatorNet;

// A pour between two mixes of 10 liquids, with 100 reactions known.
MEASURE("lab.react", "us") {
  Stage stage{StartQuelt};
  Json scene{{"subs", Json::array()}, {"reactions", Json::array()}};
  const auto id = [](int number) { return "sub" + std::to_string(number); };
  for (int i = 0; i < 40; ++i) scene["subs"].push_back({{"id", id(i)}, {"c", 0.1}, {"h", i % 2 ? 0.01 : -0.01}});
  for (int i = 0; i < 96; ++i) {
    // The two that are used always differ, since i and 7i + 3 are never both even or both odd.
    // Number 20 uses sub20 and sub23 and makes sub7.
    Json uses{{id(i % 40), 1}, {id((i * 7 + 3) % 40), 2}};
    scene["reactions"].push_back({{"id", "rx" + std::to_string(i)}, {"uses", uses}, {"makes", {{id(i % 13), 1}}}});
  }
  LabSubstances::Carry(scene);
  LabMix first, second;
  for (int i = 0; i < 10; ++i) {
    // Here sub0 to sub9 go into one mix and sub15 to sub24 into the other, so the two share
    // nothing at first.
    first.Add(id(i), 10);
    second.Add(id(i + 15), 10);
  }
  // Each mix reacts on its own before the timing, so that the pour is timed with what the two do
  // to each other.
  LabChem::React(first, 0);
  LabChem::React(second, 0);
  constexpr int Pours = 100;
  std::vector<std::pair<LabMix, LabMix>> pairs;
  return 1e6 / Pours * Quickest(20, [&] {
           for (int i = 0; i < Pours; ++i) {
             // Fresh copies keep the pours alike, as Take and Merge change the mixes they work on.
             LabMix from(first), into(second);
             into.Merge(from.Take(5, 1));
             LabChem::React(into, 1);
           }
         });
}

// What 100 filled glasses in view add to a frame, drawn in software at 1280 x 720.
MEASURE("lab.draw", "ms", Alone) {
  Stage stage{StartQuelt};
  Screen::Set({1280, 720});
  Device::SetScreenSize(1280, 720);
  Frames::SetDrawsScreen(true);
  stage.Add("Eye").Add<Camera>([](Camera& camera) {
    camera.depth = 10;
    camera.clear = Camera::Clear::Color;
    camera.near = 0.05f;
    camera.node().SetLocalPose({0, 0.6f, -1.2f}, Quaternion::Around(Right, 20), One);
  });
  const auto frame = [&] {
    constexpr int Frames = 20;
    return 1000.0 / Frames * Quickest(8, [&] {
             for (int i = 0; i < Frames; ++i) {
               Device::NoteChange();
               stage.Frame();
             }
             // Reading the screen makes drawing that is still under way end before the time is
             // taken.
             Device::Read(Device::Screen());
           });
  };
  stage.Run(1);
  const double without = frame();
  for (int i = 0; i < 100; ++i) {
    Node& node = PutThing(stage, InRows(i, 10, 0.12f) - Vector3{0.55f, 0, 0.2f}, nullptr).node();
    node.Add<Collider>();
    auto& glass = node.Add<LabContainer>();
    node.Add<LabLiquid>();
    node.Add<LabObject>([](LabObject& lab) { lab.kind = "beaker"; });
    stage.Frame();
    glass.Fill(i % 2 ? "cuso4" : "water", 150);
  }
  stage.Run(2);
  Expect(LabContainer::Present()[0]->Volume() > 100, "The glasses are empty");
  return frame() - without;
}

// 20 people drop into one beaker at once, until all see the sum, 99 of 100 times.
MEASURE("lab.pour", "ms") {
  Visitor mila;
  if (!mila.EnterStudio()) return 1e9;
  const auto put = [&](const char* kind, float x) {
    auto made = PrefabPhotonSpawnManager::Place(LabKinds::Get(kind)->prefab, kind, {{x, 1, 0}, {}, One});
    mila.Until([&] { return made.Done(); });
    return made.Result()->node().Get<LabContainer>();
  };
  LabContainer &beaker = *put("beaker", 0), &bottle = *put("bottle", 0.3f);
  Learners learners(mila);
  if (!learners.Come(19) || !learners.Until([&] { return !bottle.Lab().Id().empty(); })) return 1e9;
  const std::string key = "lb." + beaker.Lab().Id();
  const Json things{bottle.Lab().Id(), beaker.Lab().Id()};
  std::vector<double> took;
  for (int run = 1; run <= 100; ++run) {
    // The beaker is never emptied: each run adds 19 drops from the guests and one from the
    // visitor, so run 3 waits for 60 drops in all. What stood there before is 20 drops short and
    // cannot pass for the new sum.
    const double sum = run * 20 * LabMix::MlPerDrop;
    const Json wish{{"number", run}, {"name", "glass.pour"}, {"things", things}, {"with", {{"drops", 1}}}};
    const double start = NetLoop::Now();
    for (auto& guest : learners.guests)
      guest->client->post.Raise(70, RoomList{"lab.do", WriteJson(wish)}, Protocol::To::Master);
    bottle.DropInto(beaker, 1);
    const auto sees = [&](const Own<Guest>& guest) {
      const std::string* live = guest->client->room()->properties.Get<std::string>(key);
      return live && std::abs(LabMix::FromJson((*ReadJson(*live))["s.mix"]).Volume() - sum) < 1e-3;
    };
    if (!learners.Until([&] { return std::ranges::all_of(learners.guests, sees); })) return 1e9;
    took.push_back((NetLoop::Now() - start) * 1000);
  }
  std::ranges::sort(took);
  // Index 98 of 100 sorted times is the 99th, so a single slower run is left out.
  return took[98];
}
