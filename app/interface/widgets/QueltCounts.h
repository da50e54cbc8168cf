#pragma once
#include "app/interface/widgets/QueltButton.h"

namespace Quelt::UI {

// Two numbers on an icon button: how many there are, beside the icon, and in red how many wait. None is shown at 0.
// What needs nobody now has a dot in place of a number.
class QueltCounts final : public Component {
 public:
  static void Show(QueltButton& button, int count, int waiting);
  static Image& Dot(QueltButton& button, ColorRole role);
  static void ShowDot(QueltButton& button, bool shown);

 private:
  Ref<Label> count_, waiting_;
  int shownCount_ = 0, shownWaiting_ = 0;
};

}  // namespace Quelt::UI
