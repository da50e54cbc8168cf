#pragma once
#include <vector>

#include "base/Event.h"
#include "base/Math.h"
#include "base/PerRun.h"

class Node;

// Where the label of a thing stands: right beside it, a little before it, on the side where it covers less. Where it
// would lie on somebody, or on something else that one can use, it stands above the thing.
class LabelSpot {
 public:
  static inline PerRun<Event<std::vector<Vector3>&>> People;  // who else stands around, by their feet
  Vector3 Beside(const Bounds& thing, const Node* prompt);    // the label, if it shows already

 private:
  bool HidesSomebody(Vector3 label, float width) const;
  bool HidesAnother(Vector3 label, float width, const Bounds& thing) const;
  float side_ = 1;
  bool above_ = false;
};
