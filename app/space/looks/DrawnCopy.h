#pragma once
#include "engine/render/Renderer.h"

// The parts that are drawn of a thing, as they stand now, to show them elsewhere or in another size. Meshes and
// materials are shared with the thing; those that bones bend are taken in their present pose.
struct DrawnCopy {
  struct Part {
    Own<Mesh> mesh;
    std::vector<Own<Material>> materials;
    std::vector<Overrides> overrides;  // of all materials, then of each
    Vector3 position, scale;
    Quaternion rotation;
  };
  std::vector<Part> parts;  // in metres along the axes of the thing, from its origin
  Vector3 shifted;          // away from there
  Bounds box;

  // `pictures`: with those that are no shape, but a sprite.
  static DrawnCopy Of(const Node& thing, bool pictures = false);
  void Shift(Vector3 by);
  void AddTo(Node& into) const;
};
