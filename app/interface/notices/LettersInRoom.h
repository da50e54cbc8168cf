#pragma once
#include "base/Math.h"

class Camera;

namespace Quelt::UI {

// How large the letters are that hang in the room: names, prompts, counts, signs. On a screen they are about as large
// from everywhere, so that one can always read them; beyond `Farthest` words would only be many.
class LettersInRoom {
 public:
  static constexpr float Farthest = 9;  // metres
  // How high letters at a place have to be, in metres. Near ones are a little larger.
  static float HeightAt(const Camera& eye, Vector3 place);
  static float LargestAt(const Camera& eye, Vector3 place);  // as high as near ones
  // Whether somebody points at an area of the screen, in pixels. Fingers point nowhere: there, the middle of the view
  // does.
  static bool ArePointedAt(const Camera& eye, const Rect& area);
};

}  // namespace Quelt::UI
