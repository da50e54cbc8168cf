#pragma once
#include "engine/interface/canvas/Box.h"

namespace Quelt::Creator {

class CreatorModal;

// On phones, a window as wide as the screen takes all of it: of what lies around it, one would see only slivers. It
// begins at the top, and its ground reaches over every edge.
class WholeScreen final : public Component {
 public:
  static constexpr float FromTop = 16;
  static void On(CreatorModal& modal);
  static void Not(CreatorModal& modal);  // for a card that is a picture itself
  bool taken() const { return ground_.Get(); }
  void OnLateFrame() override;

 private:
  void Take();
  void GiveRoomToList(float left);
  Ref<CreatorModal> modal_;
  Ref<Box> ground_;
};

}  // namespace Quelt::Creator
