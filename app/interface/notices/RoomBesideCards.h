#pragma once

class Camera;

namespace Quelt::UI {

// Panels and cards stand at the sides of the screen, over the room. The view turns a little meanwhile: what one looks
// at stands in the middle of what panels leave free, and a sign that a bar or card would cut comes out beside it.
class RoomBesideCards {
 public:
  // By how many degrees the view turns to the right in this frame.
  static float Turn(const Camera& view, bool isTurned);
  static float Turned();  // in the last one
  // The same, for a view that has nothing but this in its middle.
  static float TurnBesidePanels(const Camera& view);
};

}  // namespace Quelt::UI
