#pragma once
#include "app/interface/panels/CreatorUI.h"

namespace Quelt::Creator {

// On a row below a list that offers several ways to add one more: each looks as the only one does elsewhere, and all
// are as wide.
class AddsMore final : public Component {
 public:
  static Box& Row(Node& parent, std::string name);
  static void Way(Node& row, const std::string& key, const Action<>& press);  // its tip is `key` with ".tip"
  // As wide as the rows above, and its sign stands where theirs do: `inset` units from their edge.
  static void BeQuietRow(QueltButton& button, float inset = 10);
};

}  // namespace Quelt::Creator
