#pragma once
#include "engine/interface/controls/Control.h"

namespace Quelt::UI {

// The keyboard's way through a screen: Tab and Shift+Tab go through everything that can be pressed, in reading order,
// and the arrows to a neighbour. What the keys mean to others comes first.
class QueltTabKey final : public Component {
 public:
  static constexpr int Order = 500;
  static void Install();
  static Node* Next(const Node* from, int direction);  // none where there is no other
  static bool Usable(const Control* control);
  static void Focus(Node& node);
  static void ScrollIntoView(Box* target, float margin);
  void OnFrame() override;

 private:
  void Turn(Node& from, Vector2 way);
  Ref<Node> last_;  // what had the focus, or was pressed: from there it goes on
};

}  // namespace Quelt::UI
