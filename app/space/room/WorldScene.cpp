#include "app/space/room/WorldScene.h"

#include "app/entry/rooms/BundleSpawner.h"
#include "app/entry/rooms/VirtualWorldManager.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/people/players/PlayerTemplate.h"
#include "app/space/elements/SceneMaker.h"
#include "app/space/room/Surroundings.h"
#include "engine/people/PersonBody.h"
#include "engine/scene/Scene.h"

namespace {

// Brings in the person who plays on this device.
class Arrival final : public Component {
 public:
  Ref<Surroundings> surroundings;
  void OnStart() override {
    if (surroundings->ready()) return Come();
    surroundings->opened.Listen(this, &Arrival::Come);
  }

 private:
  void Come() {
    if (PlayerNetworkSetup::Instance.Get()) return;
    FurnishedSpace::Place place = surroundings->Arrival();
    Node& player = node().scene().top().AddHiddenChild("Player");
    player.SetLocalPose(place.position + Up * 0.05f, Quaternion::Euler({0, place.heading, 0}), One);
    BuildPlayer(player);
    PlayerNetworkSetup& setup = *player.Get<PlayerNetworkSetup>();
    setup.mine = true;
    setup.cam->node().SetActive(true);
    player.SetActive(true);
    setup.Wear(PersonBody(PersonModel(PersonLook{})).Stand(player));
  }
};

}  // namespace

void BuildWorldScene(Scene& scene) {
  scene.Add("VirtualWorldManager").Add<VirtualWorldManager>();
  scene.Add("BundleSpawner").Add<BundleSpawner>();
  Node& elements = scene.Add("AllObjects");
  scene.Add("SceneMaker").Add<SceneMaker>([&](SceneMaker& maker) { maker.AllObjectsParent = elements; });
  Surroundings& surroundings = scene.Add("Surroundings").Add<Surroundings>();
  scene.Add("Arrival").Add<Arrival>([&](Arrival& arrival) { arrival.surroundings = surroundings; });
}
