#pragma once
#include "engine/interface/canvas/Box.h"

namespace Quelt::Creator {

// Hangs a card at the left edge of the screen, and moves the picture of the room to the other side meanwhile: whom one
// looked at, in the middle, stands in the middle of what the card leaves free. Where it leaves too little, as on
// phones, the card hangs in the middle as others do.
class RoomBeside final : public Component {
 public:
  static void On(Box& card);  // which hangs from the top, whenever it is shown
  static bool Fits(const Box& card);

  void OnLateFrame() override;
  void OnDisable() override;

 private:
  static void Leave(float covered);  // a share of the screen's width
};

}  // namespace Quelt::Creator
