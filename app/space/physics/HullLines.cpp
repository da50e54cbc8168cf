/*
 * Builds line meshes for the shapes of colliders, in which each segment becomes a quad whose
 * corners also carry the opposite end. The shared shapes are short lists of ends, or a fan for the
 * disc, made at first use and then kept. For any other mesh, Creases welds corners at the same
 * place, drops faces without area and lets EdgesOf pair up the faces at each edge. The welding has
 * to come first: faces that repeat their corners would otherwise share no edge, and each would
 * look open.
 */
#include "app/space/physics/HullLines.h"

#include <bit>

#include "base/PerRun.h"

namespace {

using Ends = HullLines::Ends;
using Face = HullLines::Face;

// Expects unit vectors at a right angle: the arc starts at `from` and reaches `to` after 90
// degrees. A full circle in 64 pieces turns 5.625 degrees with each. Neighbours compute their
// common point in the same way, so they meet without a gap.
void Arc(Ends& ends, Vector3 from, Vector3 to, float degrees, int pieces) {
  const auto at = [&](int i) {
    const float angle = degrees * Pi / 180 * static_cast<float>(i) / static_cast<float>(pieces);
    return from * std::cos(angle) + to * std::sin(angle);
  };
  for (int i = 0; i < pieces; ++i) ends.insert(ends.end(), {at(i), at(i + 1)});
}

// The first call builds the mesh and later ones return that same mesh, so a change to it would
// show wherever it is used.
const Own<Mesh>& Shared(PerRun<Own<Mesh>>& kept, const char* name, Ends (*ends)()) {
  if (!*kept) *kept = HullLines::Make(ends(), name);
  return *kept;
}

// Corners at the same place become one. Models repeat them for their colours and pictures.
std::vector<uint32_t> Weld(std::span<const Vector3> corners, std::vector<Vector3>& welded) {
  Bounds box;
  for (const Vector3& corner : corners) box.Add(corner);
  const Vector3 size = box.size();
  // A cell is a hundred-thousandth of the longest side, 0.00002 metres for a mesh of 2 metres. The
  // lower limit keeps the division finite when all corners are in one place.
  const float steps = 1 / std::max(1e-7f, 1e-5f * std::max({size.x, size.y, size.z}));  // in a metre
  const auto cellOf = [&](const Vector3& at) {  // no side has more than a hundred thousand
    // The half rounds to the nearest cell. In a mesh of 2 metres, a corner 0.000009 metres from
    // the lowest side is at 0.45 cells and goes to cell 0. The highest number, 100,000, fits into
    // the 20 bits of each axis.
    const Vector3 from = (at - box.min) * steps + One * 0.5f;
    return static_cast<uint64_t>(from.x) << 40 | static_cast<uint64_t>(from.y) << 20 | static_cast<uint64_t>(from.z);
  };
  // A power of two, so that a mask can wrap the index, and more than twice the corners, so that
  // the search meets a free slot: 24 corners give 49, hence 64 slots.
  const size_t room = std::bit_ceil(corners.size() * 2 + 1);
  constexpr uint32_t None = ~0u;
  struct Slot {
    uint64_t cell = 0;
    // This tells whether a slot is free, since 0 is a real cell.
    uint32_t corner = None;
  };
  std::vector<Slot> table(room);
  std::vector<uint32_t> to(corners.size());
  welded.reserve(corners.size());
  for (size_t i = 0; i < corners.size(); ++i) {
    const uint64_t cell = cellOf(corners[i]);
    size_t slot = (cell * 0x9E3779B97F4A7C15ull >> 24) & (room - 1);
    while (table[slot].corner != None && table[slot].cell != cell) slot = (slot + 1) & (room - 1);
    if (table[slot].corner == None) {
      table[slot] = {cell, static_cast<uint32_t>(welded.size())};
      welded.push_back(corners[i]);
    }
    to[i] = table[slot].corner;
  }
  return to;
}

struct Edge {
  uint32_t from, to;
  float bend;  // the cosine between its two faces; below -1 where it has more or fewer
};

// Edges that bend enough, each once. They are sorted by their lower corner, so that the faces of one are next to each
// other.
std::vector<Edge> EdgesOf(const std::vector<Vector3>& corners, const std::vector<Face>& faces,
                          const std::vector<Vector3>& normals, float bend) {
  struct Side {
    uint32_t to, face;
  };
  std::vector<uint32_t> first(corners.size() + 1);
  const auto each = [&](auto use) {
    for (uint32_t face = 0; face < faces.size(); ++face) {
      for (size_t side = 0; side < 3; ++side) {
        const auto [low, high] = std::minmax(faces[face][side], faces[face][(side + 1) % 3]);
        use(low, Side{high, face});
      }
    }
  };
  // A counting sort: the first pass counts the sides at each lower corner, the sums turn counts
  // into starts, and the second pass fills the ranges. The sides of `low` then lie from first[low]
  // up to first[low + 1].
  each([&](uint32_t low, const Side&) { ++first[low + 1]; });
  for (size_t i = 1; i < first.size(); ++i) first[i] += first[i - 1];
  std::vector<Side> sides(faces.size() * 3);
  std::vector<uint32_t> next(first.begin(), first.end() - 1);
  each([&](uint32_t low, const Side& side) { sides[next[low]++] = side; });

  std::vector<Edge> edges;
  for (uint32_t low = 0; low < corners.size(); ++low) {
    const std::span<Side> own(sides.data() + first[low], first[low + 1] - first[low]);
    for (size_t i = 0; i < own.size(); ++i) {
      if (own[i].face == ~0u) continue;
      int count = 1;
      uint32_t other = 0;
      for (size_t j = i + 1; j < own.size(); ++j) {
        if (own[j].face == ~0u || own[j].to != own[i].to) continue;
        other = own[j].face;
        // Marked as counted, so that the outer loop doesn't report the same edge again.
        own[j].face = ~0u;
        ++count;
      }
      // Any count but two gives -2, below every cosine, so such edges pass at each angle. A welded
      // box of 12 triangles has 18 edges: its 6 diagonals have cosine 1 and go, the other 12 have
      // 0 and stay.
      const float bends = count == 2 ? Dot(normals[own[i].face], normals[other]) : -2;
      if (bends < bend) edges.push_back({low, own[i].to, bends});
    }
  }
  return edges;
}

}  // namespace

Own<Mesh> HullLines::Make(std::span<const Vector3> ends, std::string name) {
  auto mesh = ::Make<Mesh>(std::move(name));
  std::vector<Vector4> others;
  std::vector<uint32_t> indices;
  const size_t count = ends.size() / 2;
  mesh->positions.reserve(count * 4);
  others.reserve(count * 4);
  indices.reserve(count * 6);
  for (size_t i = 0; i < count; ++i) {
    const auto corner = static_cast<uint32_t>(i * 4);
    for (int end = 0; end < 2; ++end) {
      const Vector3 here = ends[i * 2 + static_cast<size_t>(end)], there = ends[i * 2 + static_cast<size_t>(1 - end)];
      for (float side : {1.0f, -1.0f}) {
        mesh->positions.push_back(here);
        others.push_back({there.x, there.y, there.z, side});
      }
    }
    // Seen from the second end the direction is reversed, so its side 1 lies where the first end
    // has -1. Corners 0, 1, 2, 3 therefore go around the quad.
    indices.insert(indices.end(), {corner, corner + 1, corner + 2, corner, corner + 2, corner + 3});
  }
  mesh->uv[0] = UvSet(others);
  mesh->SetTriangles(std::move(indices));
  mesh->Changed();
  return mesh;
}

// ---- shared shapes

const Own<Mesh>& HullLines::Box() {
  static PerRun<Own<Mesh>> kept;
  return Shared(kept, "Box edges", [] {
    Ends ends;
    for (int axis = 0; axis < 3; ++axis) {
      for (float u : {-0.5f, 0.5f}) {
        for (float v : {-0.5f, 0.5f}) {
          // Innermost, so that the two ends of an edge follow each other, as Make expects.
          for (float along : {-0.5f, 0.5f})
            ends.push_back(axis == 0 ? Vector3{along, u, v} : axis == 1 ? Vector3{u, along, v} : Vector3{u, v, along});
        }
      }
    }
    return ends;
  });
}

const Own<Mesh>& HullLines::Circle() {
  static PerRun<Own<Mesh>> kept;
  return Shared(kept, "Circle", [] {
    Ends ends;
    Arc(ends, Right, Forward, 360, Segments);
    return ends;
  });
}

const Own<Mesh>& HullLines::Dome() {
  static PerRun<Own<Mesh>> kept;
  return Shared(kept, "Dome", [] {
    Ends ends;
    Arc(ends, Right, Up, 180, Segments / 2);
    Arc(ends, Forward, Up, 180, Segments / 2);
    return ends;
  });
}

const Own<Mesh>& HullLines::PillSides() {
  static PerRun<Own<Mesh>> kept;
  return Shared(kept, "Pill sides", [] {
    Ends ends;
    for (Vector3 side : {Right, -Right, Forward, -Forward}) ends.insert(ends.end(), {side - Up, side + Up});
    return ends;
  });
}

const Own<Mesh>& HullLines::Disc() {
  static PerRun<Own<Mesh>> kept;
  if (*kept) return *kept;
  constexpr uint32_t Sides = 32;
  auto mesh = ::Make<Mesh>("Disc");
  std::vector<uint32_t> indices;
  mesh->positions.emplace_back();
  for (uint32_t i = 0; i < Sides; ++i) {
    const float angle = 2 * Pi * static_cast<float>(i) / Sides;
    mesh->positions.push_back({std::cos(angle), std::sin(angle), 0});
    // The remainder closes the fan: the last triangle, with i = 31, is 0, 32, 1.
    indices.insert(indices.end(), {0, i + 1, (i + 1) % Sides + 1});
  }
  mesh->SetTriangles(std::move(indices));
  mesh->Changed();
  return *kept = mesh;
}

// ---- edges of any mesh

Ends HullLines::Creases(std::span<const Vector3> corners, std::span<const Face> faces, float crease, size_t most) {
  std::vector<Vector3> places;
  const std::vector<uint32_t> to = Weld(corners, places);
  std::vector<Face> kept;
  std::vector<Vector3> normals;
  kept.reserve(faces.size());
  normals.reserve(faces.size());
  for (const Face& face : faces) {
    const Face own{to[face[0]], to[face[1]], to[face[2]]};
    // Welding can pull the corners of a tiny face together, and what is left has no normal.
    if (own[0] == own[1] || own[1] == own[2] || own[2] == own[0]) continue;
    const Vector3 normal = Cross(places[own[1]] - places[own[0]], places[own[2]] - places[own[0]]);
    const float length = normal.Length();
    // Written this way round so that a length that is not a number is dropped too.
    if (!(length >= 1e-12f)) continue;
    kept.push_back(own);
    normals.push_back(normal / length);
  }
  std::vector<Edge> edges = EdgesOf(places, kept, normals, std::cos(crease * Pi / 180));
  // The first round removes nothing, as EdgesOf has used the same angle; it only checks the count.
  for (const float degrees : {crease, 35.0f, 50.0f, 70.0f}) {
    const float bend = std::cos(degrees * Pi / 180);
    std::erase_if(edges, [bend](const Edge& edge) { return edge.bend >= bend; });
    if (edges.size() <= most) break;
  }
  // Rounded up, so that no more than `most` remain: 70,000 edges with a limit of 30,000 give a
  // step of 3 and keep 23,334.
  const size_t step = std::max<size_t>((edges.size() + most - 1) / std::max<size_t>(most, 1), 1);
  Ends ends;
  for (size_t i = 0; i < edges.size(); i += step) ends.insert(ends.end(), {places[edges[i].from], places[edges[i].to]});
  return ends;
}
