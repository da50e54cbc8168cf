#pragma once
#include <optional>

#include "app/people/headset/QueltXRRig.h"

class LineRenderer;

// The way of a teleport: an arc from the right hand, and a ring where it leads. Whoever lets go of the stick is there.
class TeleportArc final : public Component {
 public:
  static inline PerRun<bool> Wanted{true};  // people may do without
  Ref<QueltXRRig> rig;

  void Aim(float push, bool may);                               // each frame: how far the stick is pushed ahead
  const std::optional<Vector3>& goal() const { return goal_; }  // while it leads somewhere

  void OnCreate() override;
  void OnFrame() override;

 private:
  void Follow(const Node& hand);
  void Show(bool show);
  Ref<LineRenderer> line_, ring_;
  std::optional<Vector3> goal_, going_;
  double goesAt_ = 0;
  bool aiming_ = false;
};
