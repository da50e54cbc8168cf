#pragma once
#include <vector>

#include "engine/render/Mesh.h"
#include "engine/scene/Component.h"

// Tells the objects of a mesh apart: the furniture of a space that has the same material is drawn as one.
class ObjectsInMesh final : public Component {
 public:
  struct One {
    uint32_t object;  // the same in all meshes of the space
    Mesh::Part triangles;
    Bounds bounds;
    Vector3 front;  // where most of its details look, such as those of a board; 0: to all sides
  };
  std::vector<One> all;
};
