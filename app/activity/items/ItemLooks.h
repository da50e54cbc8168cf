#pragma once
#include "app/activity/items/QueltItemRoom.h"
#include "engine/render/Renderer.h"
#include "rooms/RoomPlayer.h"

class PlayerNetworkSetup;

namespace Quelt::Creator {

// Shows what lies on the floor, and what people hold.
class ItemLooks {
 public:
  static void Lay(WorldItem& lying);
  static Node* HeldBy(int actor);  // 0: by the person here, outside of a room
  static void Boot();
};

// An item on the floor, for those who look for things to take.
class QueltLyingItem final : public Component {
 public:
  Ref<WorldItem> item;
};

// An item that follows the person who holds it.
class QueltItemHold final : public Component {
 public:
  static inline PerRun<bool> leftHand{false};  // in a headset, the hand that holds one's own
  Ref<RoomPlayer> player;                      // none: the person here, outside of a room
  std::string type;
  void OnLateFrame() override;

  struct Spot {
    Vector3 place;
    float yaw = 0;
  };
  // Where something is put down: on the surface at this distance before the person, or below the hand that holds it in
  // a headset.
  static std::optional<Spot> PlaceAhead(float distance);

 private:
  void FillHands(bool both);
  void HideWith(const PlayerNetworkSetup& holder);
  Live<std::vector<Renderer::Hide>> hidden_;
};

}  // namespace Quelt::Creator
