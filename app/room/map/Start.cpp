/*
 * Puts the map into rooms and the other people onto it. The player template is extended with a
 * component that adds a face as the mark, and a map is built under scene roots that carry
 * MainSceneUI.
 */
#include "app/people/players/PlayerFace.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/room/MainSceneUI.h"
#include "app/room/WorldScene.h"
#include "app/room/map/MapBlip.h"
#include "app/room/map/QueltMiniMap.h"
#include "engine/scene/Program.h"
#include "engine/scene/Scene.h"

namespace {

// The person who plays here stands in the middle anyway.
struct OthersOnMap final : Component {
  void OnStart() override {
    const auto* person = node().Get<PlayerNetworkSetup>();
    if (!person || person->mine) return;
    // Marks can be made after the person has gone; the reference is then empty and no face is
    // added.
    MapBlip::AddPerson(node(), [owner = Ref<RoomPlayer>(person->owner())](Node& mark, float size) {
      if (owner) PlayerFace::Add(mark, *owner, size);
    });
  }
};

}  // namespace

void StartRoomMap(Start& start) {
  start.Loaded([] { Templates::Extend("PC/Player", [](Node& player) { player.Add<OthersOnMap>(); }); });
  start.Loaded([] {
    AddToRooms([](Scene& scene) {
      for (Node* root : scene.top().children()) {
        if (root->Get<MainSceneUI>()) QueltMiniMap::Build(*root);
      }
    });
  });
}
