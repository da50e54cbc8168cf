#pragma once
#include "engine/interface/graphics/Image.h"
#include "engine/scene/Component.h"

namespace Quelt::UI {

class QueltButton;

// Where several choices can be on at once, each has a box before its words, with a tick while it is on.
class QueltTick final : public Component {
 public:
  static QueltButton& Add(QueltButton& button);
  // The same box for what is no such button, such as a tile with a picture: first in the row of its name.
  static Image& Before(Node& row, bool on, const Color& colour);
  void Show(bool on, const Color& colour);

 private:
  Ref<Image> box_;
};

}  // namespace Quelt::UI
