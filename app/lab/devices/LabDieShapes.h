#pragma once
#include <vector>

#include "engine/scene/Node.h"

class Material;

namespace Quelt::Interactables {

// Dice with 4, 8, 10, 12 and 20 faces, made from their corners. The numbers of opposite faces add up to one more than
// there are faces. One with four faces carries its numbers at the corners, since it lies with a corner on top.
class LabDieShapes {
 public:
  struct Face {
    Vector3 normal;                // out of the die
    std::vector<Vector3> corners;  // clockwise, seen from outside
    int number = 0;
  };
  struct Shape {
    int sides = 0;
    std::vector<Face> faces;
    std::vector<Vector3> vertices;   // the farthest is at distance 1
    std::vector<int> vertexNumbers;  // with four faces only
    float inradius = 0;              // from the middle to the nearest face
  };

  static const Shape& Get(int sides);
  static float Rest(int sides) { return Get(sides).inradius; }  // how high its middle is when it lies
  // Lays the die so that the number shows, turned by `yaw` degrees about the vertical.
  static Quaternion Showing(int sides, int number, float yaw);
  // A new die under `parent`, as large as a ball of `size` metres.
  static Node& Build(int sides, Node& parent, float size);
  static const Own<Material>& Body();  // shared by all
};

}  // namespace Quelt::Interactables
