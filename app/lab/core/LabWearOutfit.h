#pragma once
#include "engine/scene/Node.h"

class Animator;
class PlayerNetworkSetup;

namespace Quelt::Interactables {

// Shows on a person in the room what they wear in the lab.
class LabWearOutfit final : public Component {
 public:
  // Dresses a model in what these letters stand for, see LabWear. Whoever destroys the pieces takes it off.
  static std::vector<Ref<Node>> PutOn(std::string_view letters, const Node& model, const Animator& animator);

  static void Boot();
  void OnCreate() override;
  void OnLateFrame() override;
  void OnDestroy() override { TakeOff(); }

 private:
  void Dress();
  void TakeOff();
  Ref<PlayerNetworkSetup> person_;
  Live<std::vector<Ref<Node>>> pieces_;
  Live<std::string> worn_;
  Ref<Node> model_;  // that wears it
  bool stale_ = true;
};

}  // namespace Quelt::Interactables
