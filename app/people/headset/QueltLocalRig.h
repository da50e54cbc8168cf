#pragma once
#include "app/people/headset/QueltXRRig.h"

class PlayerNetworkSetup;

// On the person who plays here with a headset: their body in the room stands where the headset's wearer does, so that
// everything that follows the one follows the other. What a flat screen needs is off.
class QueltLocalRig final : public Component {
 public:
  static constexpr float ExternalMoveMetres = 0.02f;  // further, it was somebody else who moved the person
  static constexpr int Order = 100;                   // after what moves the rig
  static QueltLocalRig* AttachIfHeadset(PlayerNetworkSetup& player);
  QueltXRRig* Rig() const { return rig_.Get(); }

  void OnLateFrame() override;
  void OnDestroy() override;

 private:
  void Bind(PlayerNetworkSetup& player, QueltXRRig& rig);
  void Take(QueltXRRig& rig);
  void SwitchOffScreenControls(PlayerNetworkSetup& player);
  Ref<QueltXRRig> rig_;
  Vector3 written_;
};
