/*
 * Prepares the faces of patches. Inside notes the bounds and planes of closed patches and whether
 * each is convex, and then tells whether a point lies in one of them; Drop uses that to remove
 * buried faces. Halve splits faces with long edges, and Round turns a patch into corners with
 * normals. Both need a colour for each point, so Halve adds one with each point it makes.
 */
#include "content/spaces/Finish.h"

#include "base/Workers.h"

Inside::Inside(const std::vector<const Patch*>& solids) {
  for (const Patch* patch : solids) {
    Bounds bounds;
    for (Vector3 point : patch->points) bounds.Add(point);
    // Keeps only a pointer, so the patches must outlive this object.
    Solid solid{patch, bounds};
    for (auto [a, b, c] : patch->faces) {
      Vector3 normal = Cross(patch->points[b] - patch->points[a], patch->points[c] - patch->points[a]).Unit();
      // Points in front of the plane give more than 0, those behind less. Faces without area leave
      // no plane.
      if (normal != Vector3{}) solid.planes.push_back({normal.x, normal.y, normal.z, -Dot(normal, patch->points[a])});
    }
    auto bulges = [&](const Vector4& plane) {
      // Convex when no point lies 1e-4 or more in front of a plane. Holds then needs no rays.
      return std::all_of(patch->points.begin(), patch->points.end(),
                         [&](Vector3 p) { return plane.x * p.x + plane.y * p.y + plane.z * p.z + plane.w < 1e-4f; });
    };
    solid.convex = std::all_of(solid.planes.begin(), solid.planes.end(), bulges);
    solids_.push_back(std::move(solid));
  }
}

// Along three rays that meet no edge by habit: more ways out than in.
bool Inside::Holds(Vector3 point) const {
  const Vector3 rays[] = {Vector3{0.31f, 0.91f, 0.27f}, Vector3{-0.83f, 0.21f, 0.51f}, Vector3{0.43f, -0.37f, -0.82f}};
  for (const Solid& solid : solids_) {
    if (!solid.bounds.Contains(point)) continue;
    bool within = true;
    if (solid.convex) {
      within = std::all_of(solid.planes.begin(), solid.planes.end(), [&](const Vector4& plane) {
        return plane.x * point.x + plane.y * point.y + plane.z * point.z + plane.w < 0;
      });
      if (within) return true;
      continue;
    }
    // A face met ahead counts 1 where the ray goes out and -1 where it comes in: from outside a
    // box 1 - 1 = 0, from inside 1. All three rays must end above 0, so one that slips past a face
    // can't decide alone.
    for (const Vector3& ray : rays) {
      int out = 0;
      for (auto [i, j, k] : solid.patch->faces) {
        Vector3 a = solid.patch->points[i], b = solid.patch->points[j] - a, c = solid.patch->points[k] - a;
        Vector3 p = Cross(ray, c);
        float side = Dot(b, p);
        if (std::abs(side) < 1e-12f) continue;
        Vector3 t = point - a, q = Cross(t, b);
        float u = Dot(t, p) / side, v = Dot(ray, q) / side;
        if (u < 0 || v < 0 || u + v > 1 || Dot(c, q) / side <= 0) continue;
        out += Dot(Cross(b, c), ray) > 0 ? 1 : -1;
      }
      if (out <= 0) {
        within = false;
        break;
      }
    }
    if (within) return true;
  }
  return false;
}

void Inside::Drop(Patch& patch) const {
  // Bytes, because a vector of bool packs its bits and workers writing neighbours would disturb
  // each other.
  std::vector<uint8_t> hidden(patch.faces.size());
  auto look = [&](size_t i) {
    Vector3 a = patch.points[patch.faces[i][0]], b = patch.points[patch.faces[i][1]],
            c = patch.points[patch.faces[i][2]];
    Vector3 center = (a + b + c) / 3, above = Cross(b - a, c - a).Unit() * 0.002f;
    // Seven points, drawn 2% towards the centre and lifted 0.002 off the front, must all be held,
    // though not by the same solid. The lift tests the space before the face, not its own plane.
    for (Vector3 point : {center, a, b, c, (a + b) / 2, (b + c) / 2, (c + a) / 2}) {
      if (!Holds(Lerp(point, center, 0.02f) + above)) return;
    }
    hidden[i] = 1;
  };
  constexpr size_t Piece = 128;
  // Rounded up so that the last faces get a piece too: 300 faces make 3, the last with 44.
  Workers::Each((hidden.size() + Piece - 1) / Piece, [&](size_t piece) {
    for (size_t i = piece * Piece; i < std::min(hidden.size(), (piece + 1) * Piece); ++i) look(i);
  });
  size_t kept = 0;
  for (size_t i = 0; i < hidden.size(); ++i) {
    if (!hidden[i]) patch.faces[kept++] = patch.faces[i];
  }
  patch.faces.resize(kept);
}

// The list grows while it is walked: one half stays at i to be looked at again, the other goes to
// the end. With longest 2, an edge of 5 goes to 2.5 and then 1.25.
void Finish::Halve(Patch& patch, float longest) {
  for (size_t i = 0; i < patch.faces.size();) {
    // A copy, since push_back below can move the faces.
    auto face = patch.faces[i];
    int edge = 0;
    float most = 0;
    for (int side = 0; side < 3; ++side) {
      float length = Distance(patch.points[face[static_cast<size_t>(side)]],
                              patch.points[face[static_cast<size_t>((side + 1) % 3)]]);
      if (length > most) {
        most = length;
        edge = side;
      }
    }
    if (most <= longest) {
      ++i;
      continue;
    }
    uint32_t a = face[static_cast<size_t>(edge)], b = face[static_cast<size_t>((edge + 1) % 3)],
             c = face[static_cast<size_t>((edge + 2) % 3)];
    uint32_t middle = patch.Add((patch.points[a] + patch.points[b]) / 2, (patch.shares[a] + patch.shares[b]) / 2);
    patch.colors.push_back((patch.colors[a] + patch.colors[b]) / 2);
    patch.faces[i] = {a, middle, c};
    patch.faces.push_back({middle, b, c});
  }
}

void Finish::Round(const Patch& patch, float angle, std::vector<SpacePlan::Corner>& corners,
                   std::vector<std::array<uint32_t, 3>>& faces) {
  constexpr float Grid = 5e-5f;  // points nearer than this are one
  struct Hash {
    size_t operator()(const std::array<int32_t, 3>& key) const {
      return static_cast<size_t>(key[0]) * 73856093u ^ static_cast<size_t>(key[1]) * 19349663u ^
             static_cast<size_t>(key[2]) * 83492791u;
    }
  };
  std::unordered_map<std::array<int32_t, 3>, uint32_t, Hash> known;
  std::vector<uint32_t> spot(patch.points.size());
  for (size_t i = 0; i < patch.points.size(); ++i) {
    Vector3 p = patch.points[i] / Grid;
    std::array<int32_t, 3> key{static_cast<int32_t>(std::lround(p.x)), static_cast<int32_t>(std::lround(p.y)),
                               static_cast<int32_t>(std::lround(p.z))};
    // The size is read before the insert, so a new place gets the next number and a known one
    // keeps its own. Coordinates must stay within about 107,000 to fit the key.
    spot[i] = known.emplace(key, static_cast<uint32_t>(known.size())).first->second;
  }
  struct Side {
    Vector3 normal;
    float weight;
  };
  std::vector<std::vector<Side>> around(known.size());
  std::vector<Vector3> normals(patch.faces.size());
  for (size_t i = 0; i < patch.faces.size(); ++i) {
    auto [a, b, c] = patch.faces[i];
    if (spot[a] == spot[b] || spot[b] == spot[c] || spot[c] == spot[a]) continue;
    Vector3 cross = Cross(patch.points[b] - patch.points[a], patch.points[c] - patch.points[a]);
    float area = cross.Length() / 2;
    if (area < 1e-10f) continue;
    normals[i] = cross.Unit();
    // The power lets large faces rule: areas of 4 and 0.01 weigh 8 and 0.001.
    for (uint32_t corner : {a, b, c}) around[spot[corner]].push_back({normals[i], std::pow(area, 1.5f)});
  }
  float near = std::cos(angle * ToRadians);
  std::vector<std::vector<uint32_t>> made(known.size());  // corners at a spot
  for (size_t i = 0; i < patch.faces.size(); ++i) {
    if (normals[i] == Vector3{}) continue;
    std::array<uint32_t, 3> face;
    for (size_t side = 0; side < 3; ++side) {
      uint32_t point = patch.faces[i][side];
      Vector3 sum;
      for (const Side& one : around[spot[point]]) {
        // Faces turned further away than angle don't count, so a sharp edge gets separate corners
        // for its sides.
        if (Dot(one.normal, normals[i]) >= near) sum += one.normal * one.weight;
      }
      SpacePlan::Corner corner{patch.points[point], sum.Unit(), patch.colors[point]};
      // Corners at a spot are shared if their normals differ by less than about 0.8 degrees and
      // the colours are equal. New ones go behind what the list already holds.
      auto same = std::find_if(made[spot[point]].begin(), made[spot[point]].end(), [&](uint32_t other) {
        return Dot(corners[other].normal, corner.normal) > 0.9999f && corners[other].color == corner.color;
      });
      if (same != made[spot[point]].end()) {
        face[side] = *same;
        continue;
      }
      face[side] = static_cast<uint32_t>(corners.size());
      made[spot[point]].push_back(face[side]);
      corners.push_back(corner);
    }
    faces.push_back(face);
  }
}
