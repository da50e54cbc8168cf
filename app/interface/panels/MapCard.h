#pragma once
#include "app/interface/panels/CreatorUI.h"

namespace Quelt::Creator {

// What every map of steps is made of: cards, and "Start" and "End". Large dots can be pulled to another card; small
// ones only show where a link begins or arrives.
struct MapCard {
  enum class Side { Left, Right };
  static constexpr float SmallDot = 12;
  static Image& Build(Node& board, const std::string& step);
  static Box& BuildEnd(Node& board, std::string name, std::string_view key, Side dotAt);
  static void ShowChosen(Node& card, bool chosen);          // as in lists
  static Image& AddDot(Node& card, Side side, float down);  // a small one
  static Image& AddPulled(Box& grab);                       // a large one, in what pointers take hold of
  static Image& AddSign(Node& parent, std::string_view icon, Color colour, float size);  // of the kind of step
};

}  // namespace Quelt::Creator
