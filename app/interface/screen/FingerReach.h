#pragma once
#include "engine/interface/canvas/Visual.h"

namespace Quelt::UI {

// On something small that people drag: fingers take hold of it beside it, too, whatever its size and zoom.
// Where two of them reach the same place, the nearer one answers. It draws nothing.
class FingerReach final : public Visual {
 public:
  static constexpr float Held = 2;  // how much larger what a finger covers is drawn while it is dragged
  static void ShowHeld(Node& dot, bool held);
  // What is dragged has one size in all studios, so large that one still sees it beside a finger.
  static float Dot();             // from which links are pulled
  static float BesideCard();      // how far its middle lies beyond the edge of a card: it covers no words there
  static float End(float usual);  // of a piece of time, with which one makes it shorter
  float around = 4;               // millimetres; more, where it stands free
  bool Hit(Vector2 point) const override;

 private:
  float DistanceTo(Vector3 place) const;
};

}  // namespace Quelt::UI
