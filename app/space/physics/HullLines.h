#pragma once
#include <array>
#include <span>

#include "engine/render/Mesh.h"

// What shows the shapes that people bump into: their edges, as segments that a shader keeps equally wide on the screen.
class HullLines {
 public:
  static constexpr int Segments = 64;  // of a circle
  using Ends = std::vector<Vector3>;   // two for each segment
  using Face = std::array<uint32_t, 3>;

  static Own<Mesh> Make(std::span<const Vector3> ends, std::string name);  // on any thread
  // Shared ones: a box a metre wide, and of radius 1 the circle on the ground, two arches over it, four upright lines
  // and a filled disc that is seen along z.
  static const Own<Mesh>& Box();
  static const Own<Mesh>& Circle();
  static const Own<Mesh>& Dome();
  static const Own<Mesh>& PillSides();
  static const Own<Mesh>& Disc();

  // Lines where faces meet at more than `crease` degrees, or end. With more than `most` edges only sharper ones count,
  // and at last each second or third. On any thread.
  static Ends Creases(std::span<const Vector3> corners, std::span<const Face> faces, float crease, size_t most);
};
