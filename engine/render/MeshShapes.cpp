/*
 * Builds simple solids and planes from formulas. Round ones are stacks of rings that Lathe() spins
 * about the y axis, while boxes and planes are flat grids; Weave() makes the triangles between
 * neighbouring corners of either. Finish() comes last, deriving tangents from the normals and
 * texture places and having the mesh checked. The shared meshes are built by the first call that
 * asks for them and then kept.
 */
#include "engine/render/Mesh.h"

namespace {

// Normals and the first texture places must be filled by now, or no tangents are made.
Own<Mesh> Finish(Own<Mesh> mesh, const char* name) {
  mesh->name = name;
  mesh->ComputeTangents();
  mesh->Changed();
  return mesh;
}

// A net of columns + 1 by rows + 1 corners, seen from where its columns run to the right and its rows upwards.
void Weave(Mesh& mesh, int columns, int rows, uint32_t first) {
  // Takes out the triangles already there and puts them back with the new ones as a single part,
  // so that repeated calls add up: six for a box make 36 indices.
  std::vector<uint32_t> triangles = std::move(mesh.indices);
  auto line = static_cast<uint32_t>(columns + 1);
  for (uint32_t y = 0; y < static_cast<uint32_t>(rows); ++y) {
    for (uint32_t x = 0; x < static_cast<uint32_t>(columns); ++x) {
      uint32_t a = first + y * line + x, b = a + line;
      // Lower left, upper left, upper right, then lower left, upper right, lower right: clockwise.
      // With 2 columns and first 0, the second cell has a = 1 and b = 4, which gives 1 4 5 and 1 5
      // 2.
      triangles.insert(triangles.end(), {a, b, b + 1, a, b + 1, a + 1});
    }
  }
  mesh.SetTriangles(std::move(triangles));
}

// Spun about the y axis, from below to above. Each ring: radius, height and the normal's outward and upward part.
struct Ring {
  float radius, height, out, up;
};
// Needs at least two rings, since texture rows are divided by their count less one.
Own<Mesh> Lathe(std::span<const Ring> rings, int around, bool caps) {
  auto mesh = Make<Mesh>();
  std::vector<Vector2> places;
  for (size_t row = 0; row < rings.size(); ++row) {
    const Ring& ring = rings[row];
    // One corner more than `around`: the seam has two at the same place, with texture shares 0 and
    // 1.
    for (int i = 0; i <= around; ++i) {
      float share = static_cast<float>(i) / static_cast<float>(around), angle = share * 2 * Pi;
      Vector3 out{std::sin(angle), 0, -std::cos(angle)};  // to the right, seen from outside
      mesh->positions.push_back({out.x * ring.radius, ring.height, out.z * ring.radius});
      mesh->normals.push_back({out.x * ring.out, ring.up, out.z * ring.out});
      places.push_back({share, static_cast<float>(row) / static_cast<float>(rings.size() - 1)});
    }
  }
  Weave(*mesh, around, static_cast<int>(rings.size()) - 1, 0);
  // Caps get corners of their own, because their normals point straight up or down while those of
  // the side point outwards.
  for (int side = 0; side < 2 && caps; ++side) {
    const Ring& ring = side ? rings.back() : rings.front();
    float up = side ? 1.0f : -1.0f;
    auto first = static_cast<uint32_t>(mesh->positions.size());
    std::vector<uint32_t> triangles = mesh->indices;
    for (int i = 0; i < around; ++i) {
      float angle = static_cast<float>(i) / static_cast<float>(around) * 2 * Pi, x = std::sin(angle),
            z = -std::cos(angle);
      mesh->positions.push_back({x * ring.radius, ring.height, z * ring.radius});
      mesh->normals.push_back({0, up, 0});
      // Fits the circle into the texture's square. `up` flips z for the lower cap, so that its
      // picture isn't mirrored from below.
      places.push_back({0.5f + x / 2, 0.5f + z * up / 2});
      // A fan from the first corner, so triangles begin with the third: 32 corners make 30.
      if (i < 2) continue;
      auto b = first + static_cast<uint32_t>(i) - 1, c = b + 1;
      // The rim runs counterclockwise seen from above, so the upper cap swaps two corners.
      if (side)
        triangles.insert(triangles.end(), {first, c, b});
      else
        triangles.insert(triangles.end(), {first, b, c});
    }
    mesh->SetTriangles(std::move(triangles));
  }
  mesh->uv[0] = places;
  return mesh;
}

// Each face has four corners of its own, 24 in all, as normals and texture places differ where
// faces meet.
Own<Mesh> MakeBox() {
  auto mesh = Make<Mesh>();
  std::vector<Vector2> places;
  const Vector3 faces[6][2] = {// normal, and the side that is up when one looks at it
                               {{0, 0, -1}, {0, 1, 0}}, {{0, 0, 1}, {0, 1, 0}}, {{-1, 0, 0}, {0, 1, 0}},
                               {{1, 0, 0}, {0, 1, 0}},  {{0, 1, 0}, {0, 0, 1}}, {{0, -1, 0}, {0, 0, -1}}};
  for (const auto& [normal, up] : faces) {
    Vector3 right = Cross(up, -normal);  // who looks at the face looks along -normal
    auto first = static_cast<uint32_t>(mesh->positions.size());
    for (int i = 0; i < 4; ++i) {
      // Lower left, lower right, upper left, upper right: the row order that Weave() expects.
      float x = i % 2 ? 0.5f : -0.5f, y = i / 2 ? 0.5f : -0.5f;
      mesh->positions.push_back(normal * 0.5f + right * x + up * y);
      mesh->normals.push_back(normal);
      places.push_back({x + 0.5f, y + 0.5f});
    }
    Weave(*mesh, 1, 1, first);
  }
  mesh->uv[0] = places;
  return mesh;
}

// Centred on the origin, with (pieces + 1) squared corners; pieces must be at least 1.
Own<Mesh> MakePlane(Vector3 right, Vector3 up, float size, int pieces) {
  auto mesh = Make<Mesh>();
  std::vector<Vector2> places;
  for (int y = 0; y <= pieces; ++y) {
    for (int x = 0; x <= pieces; ++x) {
      Vector2 place{static_cast<float>(x) / static_cast<float>(pieces),
                    static_cast<float>(y) / static_cast<float>(pieces)};
      mesh->positions.push_back((right * (place.x - 0.5f) + up * (place.y - 0.5f)) * size);
      // Faces whoever sees `right` and `up` that way: x and y give (0, 0, -1).
      mesh->normals.push_back(Cross(up, right));
      places.push_back(place);
    }
  }
  Weave(*mesh, pieces, pieces, 0);
  mesh->uv[0] = places;
  return mesh;
}

}  // namespace

Own<Mesh> Mesh::MakeSphere(int around, int upwards) {
  std::vector<Ring> rings;
  for (int i = 0; i <= upwards; ++i) {
    // From -90 to 90 degrees, so the first and last ring shrink to the poles. Each pole still has
    // a whole row of corners.
    float angle = (static_cast<float>(i) / static_cast<float>(upwards) - 0.5f) * Pi, out = std::cos(angle),
          up = std::sin(angle);
    rings.push_back({out / 2, up / 2, out, up});
  }
  return Finish(Lathe(rings, around, false), "Sphere");
}

Own<Mesh> Mesh::MakeCapsule(float radius, float height, int around) {
  std::vector<Ring> rings;
  int quarter = std::max(around / 4, 2);
  // Half the length of the straight side. A height of 2 and a radius of 0.5 give 0.5; a height
  // below twice the radius gives 0, and the result is a sphere.
  float straight = std::max(height / 2 - radius, 0.0f);
  // Each half brings its own ring at the equator, moved down or up by `straight`. The net between
  // these two is the straight side.
  for (int half = -1; half <= 1; half += 2) {
    for (int i = 0; i <= quarter; ++i) {
      float angle = static_cast<float>(half < 0 ? i - quarter : i) / static_cast<float>(quarter) * Pi / 2;
      float out = std::cos(angle), up = std::sin(angle);
      rings.push_back({out * radius, up * radius + static_cast<float>(half) * straight, out, up});
    }
  }
  return Finish(Lathe(rings, around, false), "Capsule");
}

const Own<Mesh>& Mesh::Box() {
  static const Own<Mesh> mesh = Finish(MakeBox(), "Box");
  return mesh;
}
const Own<Mesh>& Mesh::Sphere() {
  static const Own<Mesh> mesh = MakeSphere(48, 24);
  return mesh;
}
const Own<Mesh>& Mesh::Cylinder() {
  static const Own<Mesh> mesh = [] {
    const Ring rings[] = {{0.5f, -1, 1, 0}, {0.5f, 1, 1, 0}};
    return Finish(Lathe(rings, 32, true), "Cylinder");
  }();
  return mesh;
}
const Own<Mesh>& Mesh::Capsule() {
  static const Own<Mesh> mesh = MakeCapsule(0.5f, 2, 24);
  return mesh;
}
const Own<Mesh>& Mesh::Quad() {
  static const Own<Mesh> mesh = Finish(MakePlane(Right, Up, 1, 1), "Quad");
  return mesh;
}
const Own<Mesh>& Mesh::Ground() {
  // Ten pieces over ten metres make cells of one metre; the texture spans the whole plane once.
  static const Own<Mesh> mesh = Finish(MakePlane(Right, Forward, 10, 10), "Ground");
  return mesh;
}
