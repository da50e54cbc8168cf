#pragma once
#include "base/Math.h"

class Node;

// Where the label of a thing stands: right beside it, a little before it, on the side where it covers less.
class LabelSpot {
 public:
  Vector3 Beside(const Bounds& thing, const Node* prompt);  // the label, if it shows already

 private:
  float side_ = 1;
};
