/*
 * Puts together the scene in which a world plays; an ordinary world is a ready-made space with an
 * empty name of its own. Nodes that others refer to are made first: AllObjects before SceneMaker,
 * Surroundings before Arrival. Arrival then holds back the spawner until the surroundings are
 * ready, since its positions come from them.
 */
#include "app/space/room/WorldScene.h"

#include "app/entry/rooms/BundleSpawner.h"
#include "app/entry/rooms/VirtualWorldManager.h"
#include "app/people/players/SpawnManager.h"
#include "app/people/players/Strollers.h"
#include "app/people/voice/PhotonRecorderManager.h"
#include "app/space/elements/SceneMaker.h"
#include "app/space/pictures/ViewImageOnClickManager.h"
#include "app/space/room/MainSceneUI.h"
#include "app/space/room/Surroundings.h"
#include "engine/interface/HitTester.h"
#include "engine/scene/Scene.h"

namespace {

// Brings in the person who plays on this device, once there is ground under their feet.
class Arrival final : public Component {
 public:
  Ref<Surroundings> surroundings;
  void OnStart() override {
    // Asked before listening: if the surroundings are ready already, opened may have been raised
    // earlier and waiting for it could leave the person out.
    if (surroundings->ready()) return Come();
    surroundings->opened.Listen(this, &Arrival::Come);
  }

 private:
  void Come() {
    node().Add<SpawnManager>([&](SpawnManager& spawner) {
      for (const FurnishedSpace::Place& place : surroundings->Arrivals()) {
        // A place at height 0 becomes a spawn position at 0.05, just above the floor.
        spawner.spawnPositions.push_back({place.position + Up * 0.05f, place.heading});
      }
    });
    // Strollers are added only when some are wanted, and get their walks from the same
    // surroundings.
    if (Strollers::Wanted > 0) node().Add<Strollers>([&](Strollers& guests) { guests.walks = surroundings->Walks(); });
  }
};

void BuildPictureViewer(Node& root) {
  root.Add<Canvas>([](Canvas& canvas) { canvas.SetScaler({Canvas::Scaling::Match, {1920, 1080}}); });
  root.Add<PointerTester>();
  ViewImageOnClickManager::Make(root);
}

}  // namespace

void BuildWorldScene(Scene& scene) { BuildReadyMadeSpace(scene, ""); }

void BuildReadyMadeSpace(Scene& scene, const std::string& own) {
  scene.Add("VirtualWorldManager").Add<VirtualWorldManager>();
  scene.Add("BundleSpawner").Add<BundleSpawner>();
  Node& elements = scene.Add("AllObjects");
  scene.Add("SceneMaker").Add<SceneMaker>([&](SceneMaker& maker) {
    maker.AllObjectsParent = elements;
    // Called once AllObjectsParent is set to the node made above; keep this order.
    maker.BuildParents();
  });
  Surroundings& surroundings = scene.Add("Surroundings").Add<Surroundings>([&](Surroundings& made) { made.own = own; });
  scene.Add("Arrival").Add<Arrival>([&](Arrival& arrival) { arrival.surroundings = surroundings; });
  BuildPictureViewer(scene.Add("PictureViewer"));
  scene.Add("Voice").Add<PhotonRecorderManager>();
  MainSceneUI::Build(scene.Add("MainSceneUI"));
}
