#pragma once
#include "engine/scene/Component.h"

class Box;

namespace Quelt::UI {

// Keeps an upright line in a row in the middle of what one sees on both sides: buttons without a frame have margins
// that nobody sees. Before a filled button there is no line.
class LineBetween final : public Component {
 public:
  bool countsGrounds = false;  // those beside it get a ground now and then, and the line stays where it is
  void OnEnable() override;
  void OnDisable() override;

 private:
  void Look();
  void Place(Box& line);
  uint32_t arranged_ = 0;
  double nextLook_ = 0;
};

}  // namespace Quelt::UI
