#pragma once
#include <optional>

#include "base/Math.h"
#include "base/PerRun.h"

class Camera;
class Node;

namespace Quelt::Interactables {

// Where somebody points while they carry a thing of the lab: with the mouse, or with a finger that taps there. Who
// wears a headset puts things down with their hands.
class LabAim {
 public:
  static inline PerRun<std::optional<Vector2>> Clicked;  // the pixel, while the click that puts the thing down is heard

  LabAim();  // as it is now
  // How far that is from a place, in pixels of a screen 720 high. Glass is thin, and racks stand before it: nobody hits
  // it exactly.
  float AwayFrom(Vector3 place) const;
  static constexpr float Near = 45;
  // On a bench, but not on the floor: there the pointer lies often enough by chance. `Carried`: the thing in the hand.
  std::optional<Vector3> OnBench(const Node& carried) const;

 private:
  bool IsInReach(Vector3 place) const;
  const Camera* camera_ = nullptr;  // none: they point nowhere
  Vector2 pixel_;
  Vector3 feet_;
};

}  // namespace Quelt::Interactables
