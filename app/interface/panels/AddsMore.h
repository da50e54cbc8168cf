#pragma once
#include "app/interface/panels/CreatorUI.h"

namespace Quelt::Creator {

// On a row below a list that offers several ways to add one more: each looks as the only one does elsewhere, and all
// are as wide.
class AddsMore final : public Component {
 public:
  static Box& Row(Node& parent, std::string name);
  static void Way(Node& row, const std::string& key, const Action<>& press);  // its tip is `key` with ".tip"
  static void BeQuietRow(QueltButton& button);  // as wide as the rows above, and its sign stands where theirs do
};

}  // namespace Quelt::Creator
