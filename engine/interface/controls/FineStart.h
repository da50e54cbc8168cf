#pragma once
#include <algorithm>
#include <cmath>

#include "engine/scene/Node.h"

// On a slider for values that are mostly small: they have more of its track than large ones.
class FineStart final : public Component {
 public:
  // How far along the track of a control a share of its range stands, and back.
  static float OnTrack(const Node& control, float share) { return Bent(control, share, 1 / Bend); }
  static float OfRange(const Node& control, float along) { return Bent(control, along, Bend); }

 private:
  static constexpr float Bend = 3;
  static float Bent(const Node& control, float share, float bend) {
    return control.Get<FineStart>() ? std::pow(std::max(share, 0.0f), bend) : share;
  }
};
