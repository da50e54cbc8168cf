/*
 * Gives each corner of a surface, and each texel of a ground picture, its soft light: a measured
 * value for the region it lies in, darkened by the share of rays that meet faces nearby. The
 * constructor reads the measured values and sorts the faces that cast shade into a tree of boxes;
 * the light is then worked out without changing either. `Of` and `OfGround` take the same path:
 * `At` for the light, `Shaded` for the darkening, `Shade` to join them. The two Json arguments of
 * the constructor are kept as references, so they must outlive the object.
 */
#include "content/spaces/SoftLight.h"

#include <numeric>

#include "base/Workers.h"

namespace {

constexpr float Far = 30;  // metres; nothing beyond is darkened
// A branch with this many faces or fewer isn't split further.
constexpr uint32_t Leaf = 6;

bool IsBuilding(const std::string& group) { return group == "building" || group == "overhead"; }

}  // namespace

Harmonics SoftLight::Read(const Json& values) {
  Harmonics made;
  // The values lie flat, 27 in all: three channels for the first coefficient, then three for the
  // next.
  for (size_t i = 0; i < 9; ++i) {
    made.c[i] = {values[i * 3].get<float>(), values[i * 3 + 1].get<float>(), values[i * 3 + 2].get<float>()};
  }
  return made;
}

Bounds SoftLight::Area(const Json& area) {
  Bounds bounds;
  for (const char* corner : {"from", "to"}) {
    const Json& at = area[corner];
    bounds.Add(Vector3{at[0].get<float>(), at[1].get<float>(), at[2].get<float>()});
  }
  return bounds;
}

SoftLight::SoftLight(const Json& light, const std::vector<SpacePlan::Surface>& surfaces, const Json& materials)
    : light_(light),
      materials_(materials),
      rays_(light["occlusion"]["rays"].get<int>()),
      reach_(light["occlusion"]["reach"].get<float>()) {
  const Json& measured = light["harmonics"];
  inside_.area = Area(measured["inside area"]);
  terraceArea_ = Area(measured["terrace area"]);
  inside_.x = measured["x"].get<std::vector<float>>();
  inside_.y = measured["y"].get<std::vector<float>>();
  inside_.z = measured["z"].get<std::vector<float>>();
  for (const Json& point : measured["inside"]) inside_.points.push_back(Read(point));
  terrace_ = Read(measured["terrace"]);
  garden_ = Read(measured["garden"]);

  for (const SpacePlan::Surface& surface : surfaces) {
    if (!materials[surface.material].value("shadow", true)) continue;
    for (auto [a, b, c] : surface.faces) {
      Vector3 place = surface.corners[a].place;
      // Distance counts from the origin of the plan, and the first corner decides for the whole
      // face.
      if (place.LengthSquared() > Far * Far) continue;
      faces_.push_back({place, surface.corners[b].place, surface.corners[c].place, IsBuilding(surface.group)});
    }
  }
  // The root must stand before `Grow` runs, which writes into a branch that exists already.
  branches_.push_back({});
  Grow(0, 0, static_cast<uint32_t>(faces_.size()));
}

// ---- finding what stands near

void SoftLight::Grow(uint32_t branch, uint32_t first, uint32_t count) {
  Bounds bounds, middles;
  for (uint32_t i = first; i < first + count; ++i) {
    const Face& face = faces_[i];
    for (Vector3 corner : {face.a, face.b, face.c}) bounds.Add(corner);
    middles.Add((face.a + face.b + face.c) / 3);
  }
  // Noted as a leaf first. If it is split below, `first` becomes the index of its first child and
  // a `count` of 0 marks it as inner.
  branches_[branch] = {bounds, first, count};
  if (count <= Leaf) return;
  Vector3 size = middles.size();
  int axis = size.x > size.y && size.x > size.z ? 0 : size.y > size.z ? 1 : 2;
  // Splitting by number and not by position ends even where all middles coincide, and keeps the
  // tree shallow: 13 faces become 6 and 7, and the 7 become 3 and 4. The sum of three corners
  // sorts like their middle, so the division is spared.
  uint32_t half = count / 2;
  auto start = faces_.begin() + first;
  std::nth_element(start, start + half, start + count, [axis](const Face& f, const Face& g) {
    return f.a[axis] + f.b[axis] + f.c[axis] < g.a[axis] + g.b[axis] + g.c[axis];
  });
  auto next = static_cast<uint32_t>(branches_.size());
  // Both children are made together, so that the second is found at `first + 1`. This can move the
  // whole list, which is why branches are passed on by index and not by reference.
  branches_.resize(next + 2);
  branches_[branch] = {bounds, next, 0};
  Grow(next, first, half);
  Grow(next + 1, first + half, count - half);
}

// The leaves that a ray from this place may meet on the upper side of its surface.
void SoftLight::Gather(Vector3 from, Vector3 normal, bool buildingOnly, Around& near) const {
  near.leaves.clear();
  near.faces.clear();
  // Each step takes one branch off and puts at most two back, so the stack grows by one per level
  // at most. Halving 32-bit counts stays far below 64 levels.
  uint32_t open[64], count = 0;
  open[count++] = 0;
  while (count) {
    const Branch& branch = branches_[open[--count]];
    Vector3 low = branch.bounds.min - from, high = branch.bounds.max - from;
    // The way from the place to the box, by axis: a box from 2 to 5 gives 2, one from -5 to -2
    // gives 2 as well, and one that spans the place gives 0.
    Vector3 gap = Max(Max(low, -high), {});
    if (gap.LengthSquared() > reach_ * reach_) continue;
    // The corner of the box that lies furthest along the normal. If even this one isn't above the
    // surface, nothing in the box is.
    Vector3 top{normal.x > 0 ? high.x : low.x, normal.y > 0 ? high.y : low.y, normal.z > 0 ? high.z : low.z};
    if (Dot(top, normal) <= 0) continue;
    if (!branch.count) {
      open[count++] = branch.first;
      open[count++] = branch.first + 1;
      continue;
    }
    auto first = static_cast<uint32_t>(near.faces.size());
    for (uint32_t i = branch.first; i < branch.first + branch.count; ++i) {
      const Face& face = faces_[i];
      if (buildingOnly && !face.building) continue;
      Vector3 a = face.a - from, b = face.b - from, c = face.c - from;
      if (std::max({Dot(a, normal), Dot(b, normal), Dot(c, normal)}) <= 0) continue;
      // For rays from one place, each face needs three products: how far along, and where on the face.
      Vector3 u = b - a, v = c - a, across = Cross(v, u), t = -a;
      // Taken along a ray these are the determinant, the two weights on the edges and the
      // distance, the last three still multiplied by the determinant. `Hit` needs only dot
      // products with them.
      near.faces.push_back({across, Cross(v, t), Cross(t, u), Dot(v, Cross(t, u))});
    }
    auto last = static_cast<uint32_t>(near.faces.size());
    // Leaves without a face left are not kept, so an empty list tells `Shaded` that no ray is
    // needed.
    if (last > first) near.leaves.push_back({low, high, first, last});
  }
}

float SoftLight::Hit(Vector3 way, const Around& near) const {
  // Starting at the reach makes faces beyond it fail like those behind a nearer hit, and a ray
  // that meets nothing returns exactly 1.
  float nearest = reach_;
  Vector3 by{1 / way.x, 1 / way.y, 1 / way.z};
  for (const Around::Leaf& leaf : near.leaves) {
    Vector3 a = leaf.low * by, b = leaf.high * by, low = Min(a, b), high = Max(a, b);
    // The ray is in the box between its last entry and its first exit. As `nearest` limits the
    // exit, boxes behind a hit already found are passed over.
    if (std::max({low.x, low.y, low.z, 0.0f}) > std::min({high.x, high.y, high.z, nearest})) continue;
    for (uint32_t i = leaf.first; i < leaf.last; ++i) {
      const Around::Face& face = near.faces[i];
      // Turning the signs lets a face count from both sides.
      float side = Dot(way, face.across), sign = side < 0 ? -1.0f : 1.0f, distance = face.distance * sign;
      side *= sign;
      // Compared before dividing. A ray along the face has a `side` of 0 and always leaves here,
      // so the division below never meets 0.
      if (distance <= 0 || distance >= nearest * side) continue;
      float s = Dot(way, face.first) * sign, r = Dot(way, face.second) * sign;
      if (s >= 0 && r >= 0 && s + r <= side) nearest = distance / side;
    }
  }
  return nearest / reach_;
}

// The share of the sky above a place that something takes away, nearer things more.
float SoftLight::Shaded(Vector3 place, Vector3 normal, bool buildingOnly) const {
  // Two directions in the surface, at right angles. `Up` won't do for a normal close to it, since
  // their cross product would vanish. The normal must have length 1, or the rays don't either.
  Vector3 along = Cross(normal, std::abs(normal.y) < 0.9f ? Up : Right).Unit(), other = Cross(normal, along);
  // Kept by each thread, so that places worked on side by side don't share lists and their memory
  // is used again.
  thread_local Around near;
  Gather(place, normal, buildingOnly, near);
  if (near.leaves.empty()) return 0;
  float sum = 0;
  for (int i = 0; i < rays_; ++i) {
    // Rays are spread evenly over a disc and lifted onto the half sphere, so they crowd towards
    // the normal and each can count the same. With 4 rays the shares are 0.125, 0.375, 0.625 and
    // 0.875.
    float share = (static_cast<float>(i) + 0.5f) / static_cast<float>(rays_), out = std::sqrt(share),
          angle = 2.4f * static_cast<float>(i);
    Vector3 way = along * (out * std::cos(angle)) + other * (out * std::sin(angle)) + normal * std::sqrt(1 - share);
    float distance = Hit(way, near);
    // A hit right at the place counts 1, one at half the reach 0.6, and one just within the reach
    // still 0.2.
    if (distance < 1) sum += 1 - 0.8f * distance;
  }
  return sum / static_cast<float>(rays_);
}

Vector3 SoftLight::Shade(Vector3 light, float strength, float shaded) const {
  // At a `k` of 0.5 the factors are 0.56, 0.5 and 0.485. Blue would fall below zero from about
  // 0.97 on, hence its limit.
  float k = strength * shaded;  // blue goes first: shadows stay warm
  return {light.x * (1 - 0.88f * k), light.y * (1 - k), light.z * std::max(0.0f, 1 - 1.03f * k)};
}

// ---- light

Vector3 SoftLight::At(Vector3 place, Vector3 normal) const {
  // Asked a little in front of the surface, so that a face on the border of an area gets the light
  // of the side it looks to.
  Vector3 before = place + normal * 0.2f;
  Vector3 over{before.x, std::max(before.y, inside_.area.min.y), before.z};  // walls reach down into the ground
  if (inside_.area.Contains(over)) return inside_.At(over).At(normal);
  return (terraceArea_.Contains(before) ? terrace_ : garden_).At(normal);
}

std::vector<Vector3> SoftLight::Of(const SpacePlan::Surface& surface) const {
  const Json& material = materials_[surface.material];
  // The corners of a lawn lie far apart: the shade below one bush would spread over metres.
  bool twoSided = Line::Number(material, "sides", 1) > 1, building = IsBuilding(surface.group),
       shades = material.value("shadow", true) && !material.value("wide", false);
  float strength = light_["occlusion"]["strength"][building ? "building" : "objects"].get<float>();
  size_t count = surface.corners.size();
  // The corner itself often touches something: the way to the middle of its faces leads off.
  std::vector<Vector3> middles(count);
  // Corners that no face uses stay at 0 here and are left undarkened below, which also avoids a
  // division by 0.
  std::vector<float> faces(count);
  for (auto [a, b, c] : surface.faces) {
    Vector3 middle = (surface.corners[a].place + surface.corners[b].place + surface.corners[c].place) / 3;
    for (uint32_t corner : {a, b, c}) {
      middles[corner] += middle;
      ++faces[corner];
    }
  }
  std::vector<Vector3> light(count);
  constexpr size_t Piece = 512;
  // 513 corners make 2 pieces, none make 0. Each piece writes only its own entries of `light`,
  // which has its full size before, so no lock is needed.
  Workers::Each((count + Piece - 1) / Piece, [&](size_t piece) {
    for (size_t i = piece * Piece; i < std::min(count, (piece + 1) * Piece); ++i) {
      const SpacePlan::Corner& corner = surface.corners[i];
      light[i] = At(corner.place, corner.normal);
      if (twoSided) light[i] = (light[i] + At(corner.place, -corner.normal)) / 2;
      if (!shades || !faces[i] || corner.place.LengthSquared() > Far * Far) continue;
      Vector3 way = middles[i] / faces[i] - corner.place;
      // Without its part along the normal, the step stays in the surface. It is at most 0.05 and
      // at most 0.4 of the way, so it doesn't overshoot on small faces.
      way = way - corner.normal * Dot(way, corner.normal);
      float length = way.Length(), step = std::min(0.05f, length * 0.4f);
      // The lift keeps rays from starting on the surface itself: a way of 0.05 gives a step of
      // 0.02 and a lift of 0.01. Building surfaces start higher and are darkened by building faces
      // alone.
      Vector3 from = corner.place + (length > 1e-6f ? way * (step / length) : Vector3{}) +
                     corner.normal * (building ? 0.1f : 0.004f + 0.3f * step);
      light[i] = Shade(light[i], strength, Shaded(from, corner.normal, building));
    }
  });
  return light;
}

SoftLight::Ground SoftLight::OfGround() const {
  const Json& area = light_["ground"];
  Ground ground;
  // The second number of each corner is z, held in `y`.
  ground.from = {area["from"][0].get<float>(), area["from"][1].get<float>()};
  ground.to = {area["to"][0].get<float>(), area["to"][1].get<float>()};
  float texels = area["texels"].get<float>(), strength = light_["occlusion"]["strength"]["ground"].get<float>();
  ground.width = static_cast<int>(std::lround((ground.to.x - ground.from.x) * texels));
  ground.height = static_cast<int>(std::lround((ground.to.y - ground.from.y) * texels));
  ground.texels.resize(static_cast<size_t>(ground.width * ground.height));
  // One job for each row. Rows follow z and columns x, and light is taken at the middle of a
  // texel: at 4 texels to the metre the first lies 0.125 from the edge.
  Workers::Each(static_cast<size_t>(ground.height), [&](size_t row) {
    for (size_t column = 0; column < static_cast<size_t>(ground.width); ++column) {
      Vector3 place{ground.from.x + (static_cast<float>(column) + 0.5f) / texels, 0.01f,
                    ground.from.y + (static_cast<float>(row) + 0.5f) / texels};
      ground.texels[row * static_cast<size_t>(ground.width) + column] =
          Shade(At(place, Up), strength, Shaded(place, Up, false));
    }
  });
  return ground;
}
