#pragma once
#include "app/interface/widgets/QueltButton.h"

namespace Quelt::UI {

// A word below the icon of a button in a bar.
class BarWord {
 public:
  static void AddToRail(QueltButton& button, std::string_view key);
  // It is as wide as its word needs, and has room for a light before that.
  static void AddToTop(QueltButton& button, std::string_view key, bool light = false);
  static void Fit(const Node& window);  // after that has got another size
  // At home, where there is no room beside the icon. A button without words takes those of its tip.
  static void PutBelow(QueltButton& button);
  static void PutBelowQuiet(const Node& bar);        // all quiet buttons of a row; under fingers, all there are
  static constexpr float High = 16, LightRoom = 12;  // the line at the top
};

}  // namespace Quelt::UI
