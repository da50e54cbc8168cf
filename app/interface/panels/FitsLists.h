#pragma once
#include "engine/interface/canvas/Box.h"

namespace Quelt::Creator {

class CreatorModal;

// For a window that fills itself with lists: it is only as high as they need. While it is open it grows when they do,
// and doesn't shrink, so that nothing moves away from the pointer. Disabled, it is as high as it was made.
class FitsLists final : public Component {
 public:
  static void On(CreatorModal& modal);  // after `FillWindow`
  // No more than this. Ask in each frame.
  float Most();
  void OnDisable() override { needed_ = 0; }

 private:
  float Needed() const;
  Ref<Box> body_;
  float needed_ = 0;  // the most since it was opened
  double nextLook_ = 0;
};

}  // namespace Quelt::Creator
