#pragma once
#include <functional>

#include "content/people/PersonModel.h"
#include "content/people/Surface.h"

// The steps by which a PersonModel comes about, each in a source of its own.
namespace PersonParts {

using PartMesh = PersonModel::Mesh;
using Solid = Surface::Solid;

// Linear light, from display values.
Vector3 Linear(Color color);

struct Skinned {
  std::array<uint8_t, 4> bones{};
  std::array<float, 4> weights{};
};
enum class Moves { WithBody, WithHead, WithSkirt };
Skinned WeightsAt(const PersonShape& shape, Vector3 place, Moves moves);

// The colour of a part at a place, before the shadows of its surroundings.
using Paint = std::function<Vector3(Vector3 place)>;
void AddSurface(const PersonShape& shape, PartMesh& mesh, const Surface& surface, const Solid& solid,
                const Paint& paint, Moves moves);
Vector3 Shaded(const PersonShape& shape, Vector3 color, Vector3 place, Vector3 normal);

// Grids of points, row after row, as a part of the mesh; normals from the grid itself.
struct Grid {
  int columns = 0, rows = 0;
  bool round = false;  // the last column joins the first
  std::vector<Vector3> points;
  Vector3& At(int column, int row) { return points[static_cast<size_t>(row * columns + column)]; }
};
void AddGrid(const PersonShape& shape, PartMesh& mesh, const Grid& grid, const Paint& paint, Moves moves);
std::vector<Vector3> GridNormals(const Grid& grid);

// The corners from this one on are the shirt's.
void MarkShirt(PartMesh& mesh, size_t first);

void AddBands(const PersonShape& shape, PartMesh& mesh);  // collar, cuffs, hem, soles, badge, visor
void AddFace(const PersonShape& shape, PartMesh& face);   // the skin of the head is in it already

// The depth at which a ray from the front meets a solid.
float FrontOf(const Solid& solid, float x, float y, float from);

}  // namespace PersonParts
