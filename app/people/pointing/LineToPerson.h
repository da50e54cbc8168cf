#pragma once
#include "base/Math.h"

class Camera;
class Node;

// Whether a straight line over the picture, such as that of the tail of a plate with words, leads to a person as one
// sees them there. Whoever else it passes before, oneself included, would seem to be meant.
class LineToPerson {
 public:
  static bool Leads(const Node& head, Vector2 from, Vector2 through);  // in pixels
  static bool SeesFace(const Camera& eye, Vector3 head);               // no wall stands before it
};
