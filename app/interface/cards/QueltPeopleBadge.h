#pragma once
#include <optional>

#include "engine/interface/canvas/Box.h"

namespace Quelt::UI {

// Says in the corner of a card's picture how many people are in it now.
class QueltPeopleBadge {
 public:
  static constexpr std::string_view ObjectName = "People";
  static constexpr float Height = 26, Inset = 8;
  static void Show(Box* cover, std::optional<int> count);  // nobody: no badge
  static void Hide(Box* cover) { Show(cover, {}); }
};

}  // namespace Quelt::UI
