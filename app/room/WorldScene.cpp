/*
 * Builds the nodes of a world and brings in the person who plays here. BuildReadyMadeSpace adds
 * the parts in a fixed order and then runs what features have registered. Once started, Arrival
 * has the saved objects loaded, waits for surroundings if some are expected, and only then adds
 * the spawner with its places.
 */
#include "app/room/WorldScene.h"

#include "app/home/entering/QueltInitScreenSkin.h"
#include "app/interface/cover/RoomOpening.h"
#include "app/network/BundleSpawner.h"
#include "app/network/VirtualWorldManager.h"
#include "app/people/arriving/SpawnManager.h"
#include "app/people/arriving/Strollers.h"
#include "app/people/voice/PhotonRecorderManager.h"
#include "app/room/MainSceneUI.h"
#include "app/space/elements/QueltElementProps.h"
#include "app/space/elements/scene/SavedElements.h"
#include "app/space/elements/scene/SceneMaker.h"
#include "app/space/surroundings/QueltGround.h"
#include "app/space/surroundings/Surroundings.h"
#include "engine/scene/Scene.h"
#include "engine/scene/Waits.h"

namespace {

PerRun<std::vector<std::function<void(Scene&)>>> additions;

// The arrival points that the makers of the scene have chosen.
std::vector<FurnishedSpace::Place> ChosenArrivals(const SceneMaker* maker) {
  std::vector<FurnishedSpace::Place> places;
  if (!maker || !maker->myTP) return places;
  // Only elements whose properties mark them as a spawn point count; the other texts are passed
  // over.
  for (const TPTexte& text : maker->myTP->Textes) {
    if (QueltElementProps::Read(text.properties).spawnpoint)
      places.push_back({SavedElement::Position(text), SavedElement::Rotation(text).ToEuler().y});
  }
  return places;
}

// Has the saved scene fetched, and brings in the person who plays on this device, once there is ground under their
// feet.
class Arrival final : public Component {
 public:
  void OnStart() override {
    // Needs a SceneMaker in the scene, as there is no check for null; BuildReadyMadeSpace adds one
    // before the Arrival.
    SceneMaker::Instance->LoadObjects();
    Run(Come());
  }

 private:
  Routine Come() {
    // Held until the routine ends, so it also spans the last frame of waiting below.
    const RoomOpening::Wait player("your player");
    Ref<SceneMaker> maker = SceneMaker::Instance.Get();
    // Ends as well when no surroundings are there, coming or expected. Then `ground` is null, and
    // the code below does without it.
    while (!Surroundings::Here.Get() && (Surroundings::Coming || (maker && maker->ExpectsSurroundings())))
      co_await NextFrame();
    Surroundings* ground = Surroundings::Here.Get();
    std::vector<FurnishedSpace::Place> places = ground ? ground->Arrivals() : std::vector<FurnishedSpace::Place>();
    // Chosen points replace those of the surroundings, they aren't added to them. Without either,
    // one default place is used, so the spawner has at least one.
    if (std::vector<FurnishedSpace::Place> chosen = ChosenArrivals(maker.Get()); !chosen.empty()) places = chosen;
    if (places.empty()) places.emplace_back();
    node().Add<SpawnManager>([&](SpawnManager& spawner) {
      // Slightly above the ground: a place at height 2 gives 2.05.
      for (const FurnishedSpace::Place& place : places)
        spawner.spawnPositions.push_back({place.position + Up * 0.05f, place.heading});
    });
    if (Strollers::Wanted > 0)
      node().Add<Strollers>(
          [&](Strollers& guests) { guests.walks = ground ? ground->Walks() : FurnishedSpace::Walks(); });
    co_await NextFrame();  // by then the spawner counts by itself
  }
};

}  // namespace

void BuildWorldScene(Scene& scene) { BuildReadyMadeSpace(scene, ""); }

void BuildReadyMadeSpace(Scene& scene, const std::string& own) {
  scene.Add("VirtualWorldManager").Add<VirtualWorldManager>();
  scene.Add("BundleSpawner").Add<BundleSpawner>();
  Node& elements = scene.Add("AllObjects");
  scene.Add("SceneMaker").Add<SceneMaker>([&](SceneMaker& maker) {
    // Set before BuildParents is called, and `elements` is made before the maker for this.
    maker.AllObjectsParent = elements;
    maker.BuildParents();
  });
  scene.Add("LoadingCover").Add<QueltInitScreenSkin>();
  scene.Add("EmptyScene").Add<QueltGround>();
  if (!own.empty()) scene.Add("Surroundings").Add<Surroundings>([&](Surroundings& made) { made.identifier = own; });
  scene.Add("Arrival").Add<Arrival>();
  scene.Add("Voice").Add<PhotonRecorderManager>();
  MainSceneUI::Build(scene.Add("MainSceneUI"));
  // Last, in the order of registration, so that additions find all the parts above. One registered
  // later only reaches worlds built after it.
  for (const auto& add : *additions) add(scene);
}

void AddToRooms(std::function<void(Scene&)> add) { additions->push_back(std::move(add)); }
