#pragma once
#include <map>

#include "engine/animation/Animator.h"
#include "engine/scene/Component.h"

class PlayerNetworkSetup;

namespace Quelt::Creator {

// Keeps the others on their seats: their bodies are where they sit, whatever place came over the line.
class SeatRemotePose final : public Component {
 public:
  static void Boot();
  void OnLateFrame() override;

 private:
  struct Seen {
    Ref<Animator> animator;
    const void* body = nullptr;  // only compared
    float weight = 0, seatedFor = 0;
    std::optional<Vector3> hips;  // from the feet, once the body has settled
  };
  void Follow(PlayerNetworkSetup& player, Seen& seen, float time);
  std::map<uint32_t, Seen> seen_;  // by nodes
};

}  // namespace Quelt::Creator
