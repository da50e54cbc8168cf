#pragma once
#include "engine/scene/Component.h"

namespace Quelt::Creator {

// On the card of a window, on phones: these are wide and low, so it takes their whole width.
class WholeWidth final : public Component {
 public:
  void OnLateFrame() override;
};

// Two parts of a form. In windows on phones they stand beside each other; elsewhere both are `parent`, and what is
// added to the second one follows below:
//   const auto [first, second] = Halves::In(*modal->body);
struct Halves {
  Node &first, &second;
  static Halves In(Node& parent);
};

}  // namespace Quelt::Creator
