#pragma once
#include "engine/scene/Node.h"

class Animator;
class PlayerNetworkSetup;

namespace Quelt::Creator {
class Body;
}

namespace Quelt::Interactables {

// Shows on a person in the room what they wear in the lab.
class LabWearOutfit final : public Component {
 public:
  static void Boot();
  void OnCreate() override;
  void OnLateFrame() override;
  void OnDestroy() override { TakeOff(); }

 private:
  void Dress();
  void TakeOff();
  void PutOnCoat(const Creator::Body& body, const Animator& animator);
  void PutOnGoggles(const Creator::Body& body);
  void PutOnGloves(const Animator& animator);

  Ref<PlayerNetworkSetup> person_;
  Live<std::vector<Ref<Node>>> pieces_;
  Live<std::string> worn_;
  Ref<Node> model_;  // that wears it
  bool stale_ = true;
};

}  // namespace Quelt::Interactables
