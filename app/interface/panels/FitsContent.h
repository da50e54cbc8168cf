#pragma once
#include "engine/interface/canvas/Box.h"

namespace Quelt::Creator {

class CreatorModal;

// Every window that was made with a height has this: it is no higher than what it holds needs. While it is open it
// grows when that does, and doesn't shrink, so that nothing moves away from the pointer.
class FitsContent final : public Component {
 public:
  static void On(CreatorModal& modal);
  static void Not(CreatorModal& modal);  // as high as it was made: for what takes any room, or changes its pages
  // No more than this. Ask in each frame.
  float Most();
  void OnDisable() override { Forget(); }

 private:
  float Needed() const;
  void Forget() { needed_ = high_ = 0, nextLook_ = 0; }
  Ref<Box> body_;
  float needed_ = 0, high_ = 0;  // the most since it was opened, and how far it has grown
  double nextLook_ = 0;
};

}  // namespace Quelt::Creator
