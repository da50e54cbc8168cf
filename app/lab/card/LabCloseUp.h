#pragma once
#include "app/people/moving/CameraManager.h"

namespace Quelt::Interactables {

class LabObject;

// While the card of a lab object is open, the camera looks at the object from close by, and goes back afterwards. Only
// for those who see themselves from behind: in a headset, or with one's own eyes, one comes closer by oneself.
class LabCloseUp {
 public:
  // Metres to the camera. On the optics bench one also wants to see where the light goes.
  static constexpr float Nearest = 0.55f, NearestForOptics = 1.5f, Farthest = 1.5f;
  static constexpr float Pitch = 35;  // degrees

  static void Begin(LabObject& lab);
  static void Around(LabObject& lab);  // from as far as it goes, to see what stands beside it
  static void End();
  static bool Active();
  static void Boot();  // follows the card
};

}  // namespace Quelt::Interactables
