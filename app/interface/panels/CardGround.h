#pragma once
#include "app/interface/kit/QueltTheme.h"

class Node;

namespace Quelt::Creator {

// The colour on which something built below this node will lie; none over a room.
UI::ColorRole GroundOf(const Node& parent);
// A chosen card or row lies on the same lit ground everywhere, whatever its own colour is.
void ShowChosen(Node& card, bool chosen = true);

}  // namespace Quelt::Creator
