#pragma once

class Node;
class RuntimeMadeObject;

namespace Quelt::Creator {

// Who arrives at a point, for its makers: a chip for each role and each team of the scene. Where none is chosen,
// anybody does.
class ArrivalChips {
 public:
  static void Add(Node& page, RuntimeMadeObject& object);
};

}  // namespace Quelt::Creator
