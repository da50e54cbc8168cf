#pragma once
#include "app/interface/kit/QueltTheme.h"

class Node;

namespace Quelt::Creator {

// The colour on which something built below this node will lie; none over a room.
UI::ColorRole GroundOf(const Node& parent);

}  // namespace Quelt::Creator
