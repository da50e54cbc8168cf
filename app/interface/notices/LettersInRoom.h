#pragma once
#include "base/Math.h"

class Camera;

namespace Quelt::UI {

// How large the letters are that hang in the room: names, prompts, counts, signs. On a screen they are about as large
// from everywhere, so that one can always read them; beyond `Farthest` words would only be many.
class LettersInRoom {
 public:
  static constexpr float Farthest = 9;  // metres
  // How far away something looks on this screen that is so many metres before the eye: a narrow lens brings it nearer.
  static float SeemsAway(const Camera& eye, float metres);
  // How high letters at a place have to be, in metres. Near ones are a little larger.
  static float HeightAt(const Camera& eye, Vector3 place);
  // For who builds, the names of things are all as large, from everywhere.
  static float OfNamesAt(const Camera& eye, Vector3 place);
  static float LargestAt(const Camera& eye, Vector3 place);  // as high as near ones
  // How many times larger words have to be that stand there with letters of this height, in metres, so that whoever
  // uses what they are about can read them: at least 1, and no more than a few metres away. They may lie: `up` is the
  // way to their upper edge, of length one.
  static float GrowthAt(const Camera& eye, Vector3 place, Vector3 up, float letters);
  // How high something there has to be for a finger, in metres; 0 where nobody has fingers on the screen.
  static float OfFingersAt(const Camera& eye, Vector3 place);
  // Whether somebody points at an area of the screen, in pixels. Fingers point nowhere: there, the middle of the view
  // does.
  static bool ArePointedAt(const Camera& eye, const Rect& area);
};

}  // namespace Quelt::UI
