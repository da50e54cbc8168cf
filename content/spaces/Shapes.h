#pragma once
#include <array>
#include <vector>

#include "base/Math.h"
#include "base/data/Json.h"

// One body made from a line of numbers. Like all plans it is measured in right-handed axes, y up, and its
// faces go against the clock seen from outside; it is turned into the world's axes when its meshes are made.
struct Patch {
  std::vector<Vector3> points;
  std::vector<float> shares;    // by point: where a colour that changes stands, 0 to 1
  std::vector<Vector3> colors;  // by point, linear; empty where the line has one colour for all
  std::vector<std::array<uint32_t, 3>> faces;
  bool closed = false;

  uint32_t Add(Vector3 point, float share = 0) {
    points.push_back(point);
    shares.push_back(share);
    return static_cast<uint32_t>(points.size() - 1);
  }
  // Between two rows of points, of which the second lies below the first, seen from outside.
  void Weave(uint32_t above, uint32_t below, uint32_t count, bool around);
};

// Values of a line, with what they are if it doesn't say.
namespace Line {
float Number(const Json& line, const char* key, float usual);
std::vector<float> Numbers(const Json& line, const char* key, std::vector<float> usual);
// A list along a length, read at a share of it.
float Along(const std::vector<float>& values, float share);
}  // namespace Line

// The generators. Each reads its own entries of the line: `box`, `ball`, `lathe`, `tube`, `sheet`, `flat`, `coast`.
// Without `steps`, a lathe is as fine as it is large.
namespace Shapes {

Patch Box(const Json& line, bool ball, float chance);
Patch Lathe(const Json& line);
Patch Tube(const Json& line);
Patch Sheet(const Json& line);
Patch Flat(const Json& line);
// Rings around a closed outline: land, beach and water, or a hull. The share of a point is the number of its ring.
Patch Coast(const Json& line);

// Triangles of an outline in x and y that goes against the clock.
std::vector<std::array<uint32_t, 3>> Fill(const std::vector<Vector3>& outline);

// A smooth way through points, of which every span gets the same share.
Vector3 Curve(const std::vector<Vector3>& points, float share);
std::vector<Vector3> Smooth(const std::vector<Vector3>& points, int pieces);

}  // namespace Shapes
