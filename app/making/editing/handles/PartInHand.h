#pragma once
#include "base/AnyOf.h"
#include "base/PerRun.h"

class Node;

namespace Quelt::Editing {

// Whether a maker has opened one part of this thing, and drags that alone. The handles of the whole thing are gone
// meanwhile: they would stand elsewhere, and move more than is meant.
inline PerRun<AnyOf<const Node&>> PartInHand;

}  // namespace Quelt::Editing
