#pragma once
#include <string>

#include "base/AnyOf.h"
#include "base/PerRun.h"

class Node;

namespace Quelt::Creator {

// Things with a use of their own, as a glass from which one pours. As controls, they would only be pressed, so they
// don't become any: whoever is to use one does what it is for.
struct OwnUse {
  static inline PerRun<AnyOf<const Node&>> Has;
  static inline PerRun<Event<const std::string&>> Used;  // by who plays here; its id
};

}  // namespace Quelt::Creator
