#pragma once
#include <memory>

#include "app/space/physics/HullLines.h"
#include "base/Task.h"

class MeshShape;

// The edges of a mesh that people bump into, found beside the main thread. All colliders of that mesh share it.
class HullTrace {
 public:
  using Face = HullLines::Face;
  static constexpr size_t MostEdges = 30'000, MostFaces = 2'000'000;
  static constexpr float Crease = 20, HullCrease = 2;  // degrees

  Own<Mesh> lines;  // none until they are here, or where it has none
  Own<Mesh> fill;   // of a hull: others are what one sees
  static std::shared_ptr<HullTrace> Of(const std::shared_ptr<MeshShape>& mesh, bool convex);

 private:
  struct Found {
    Own<Mesh> lines, fill;
  };
  static Found Trace(MeshShape& mesh, bool convex);
  static Task<> Run(std::shared_ptr<HullTrace> trace, std::shared_ptr<MeshShape> mesh, bool convex);
};
