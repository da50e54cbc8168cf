#pragma once
#include "engine/scene/Node.h"

// The burner. What has to stay free of germs is done close to its flame.
class SDK_Chimie_BecBusen final : public Component {
 public:
  float distance = 0.3f;  // metres that count as close
  Ref<Node> Lumiere;      // the flame

  bool activate() const { return lit_; }
  void ActivateBecBusen() { Light(true); }
  void DesactivateBecBusen() { Light(false); }
  bool DansLaZone(const Node& object) const {
    return lit_ && Distance(node().position(), object.position()) < distance;
  }
  void OnStart() override { Light(lit_); }

 private:
  void Light(bool on) {
    lit_ = on;
    if (Lumiere) Lumiere->SetActive(on);
  }
  bool lit_ = false;
};
