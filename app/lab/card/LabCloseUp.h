#pragma once
#include "app/people/moving/CameraManager.h"
#include "base/AnyOf.h"

namespace Quelt::Interactables {

class LabObject;

// While the card of a lab object is open, the camera looks at the object from close by, and goes back afterwards. Only
// for those who see themselves from behind: in a headset, or with one's own eyes, one comes closer by oneself. Until it
// goes back it looks from one side, whatever it looks at.
class LabCloseUp {
 public:
  static constexpr float Nearest = 0.55f, Farthest = 1.5f;  // metres to the camera
  static constexpr float Pitch = 35;                        // degrees

  static void Begin(LabObject& lab);
  static void Around(const std::vector<LabObject*>& things);  // so that one can choose among them
  static void OnDrops(LabObject& lab);                        // nearer: each drop may change its colour
  static void End();
  static bool Active();
  static inline PerRun<AnyOf<>> stays;  // though the card closes: somebody still chooses what they see
  static void Boot();                   // follows the card
};

}  // namespace Quelt::Interactables
