/*
 * Builds a seated figure out of rounded rods and draws it see-through at a given pose. The mesh is
 * put together on the first draw from limb tables measured from the hips, and later draws use it
 * again with a new tint and matrix. Each draw sends the same mesh twice, first for depth and then
 * for colour, so both materials must keep their queue order.
 */
#include "app/activity/seats/SeatGhost.h"

#include "base/PerRun.h"
#include "engine/render/DrawList.h"

namespace Quelt::Creator {

namespace {

// The ends are the centres of the round caps, so a limb reaches past each of them by its radius.
// Equal ends give a ball, as for the head.
struct Limb {
  Vector3 from, to;
  float radius;
};
// Seen from the hips: x to the right, z ahead.
constexpr Limb Trunk[]{{{-0.085f, 0.02f, -0.01f}, {0.085f, 0.02f, -0.01f}, 0.11f},
                       {{0, 0.07f, -0.01f}, {0, 0.3f, -0.01f}, 0.12f},
                       {{-0.075f, 0.37f, 0}, {0.075f, 0.37f, 0}, 0.115f},
                       {{0, 0.46f, 0.01f}, {0, 0.55f, 0.04f}, 0.045f},
                       {{0, 0.65f, 0.07f}, {0, 0.65f, 0.07f}, 0.095f}};
// Limbs of one side only; the figure adds the other by turning the sign of x.
constexpr Limb RightSide[]{{{0.09f, 0, 0}, {0.15f, -0.015f, 0.4f}, 0.072f},
                           {{0.15f, -0.015f, 0.4f}, {0.075f, -0.415f, 0.45f}, 0.052f},
                           {{0.07f, -0.468f, 0.43f}, {0.058f, -0.47f, 0.6f}, 0.036f},
                           {{0.15f, 0.45f, 0}, {0.235f, 0.235f, 0.06f}, 0.047f},
                           {{0.235f, 0.235f, 0.06f}, {0.205f, 0.13f, 0.27f}, 0.04f},
                           {{0.205f, 0.125f, 0.315f}, {0.205f, 0.125f, 0.315f}, 0.043f}};

// A rounded rod: rings from one pole to the other.
void Add(Mesh& mesh, std::vector<uint32_t>& triangles, const Limb& limb) {
  // Rings 5 and 6 both lie on the equator, one at each end of the limb: ring 5 gives 5 * 18 - 90 =
  // 0 degrees and ring 6, counted one less, gives 0 too. The strip between them is the straight
  // part.
  constexpr uint32_t Rings = 12, Around = 14;
  const Vector3 way = limb.to - limb.from;
  const float length = way.Length();
  // A ball has no direction, and dividing by its length of zero would spoil the turn.
  const Quaternion turn = length > 0.00001f ? Quaternion::Between(Up, way / length) : Quaternion();
  const auto first = static_cast<uint32_t>(mesh.positions.size());
  for (uint32_t ring = 0; ring < Rings; ++ring) {
    const bool upper = ring >= Rings / 2;
    const float latitude = (static_cast<float>(upper ? ring - 1 : ring) * 18 - 90) * ToRadians;
    // The last point of a ring repeats the first, so a ring has Around + 1 points, the stride used
    // for the triangles below.
    for (uint32_t i = 0; i <= Around; ++i) {
      const float angle = 2 * Pi * static_cast<float>(i) / Around;
      const Vector3 normal{std::cos(latitude) * std::cos(angle), std::sin(latitude),
                           std::cos(latitude) * std::sin(angle)};
      mesh.positions.push_back(limb.from + turn * (normal * limb.radius + Up * (upper ? length : 0)));
      mesh.normals.push_back(turn * normal);
    }
  }
  for (uint32_t ring = 0; ring + 1 < Rings; ++ring) {
    for (uint32_t i = 0; i < Around; ++i) {
      const uint32_t a = first + ring * (Around + 1) + i, b = a + Around + 1;
      triangles.insert(triangles.end(), {a, b, a + 1, a + 1, b, b + 1});
    }
  }
}

struct Figure {
  Own<Mesh> mesh = Make<Mesh>("QueltSeatGhost");
  Own<Material> depth = Material::Of("QUELT/SeatGhost"), colour = Material::Of("QUELT/SeatGhost");
  Figure() {
    std::vector<uint32_t> triangles;
    for (const Limb& limb : Trunk) Add(*mesh, triangles, limb);
    // Taken by value, since the ends are mirrored in place after the right limb is added.
    for (Limb limb : RightSide) {
      Add(*mesh, triangles, limb);
      limb.from.x = -limb.from.x;
      limb.to.x = -limb.to.x;
      Add(*mesh, triangles, limb);
    }
    mesh->SetTriangles(std::move(triangles));
    mesh->Changed();
    // First only how near it is: so limbs before each other are no darker.
    depth->SetQueue(2998);
    depth->Set("_ZWrite", 1.0f);
    depth->Set("_ColorMask", 0.0f);
    colour->SetQueue(2999);
    colour->Set("_ZWrite", 0.0f);
    colour->Set("_ColorMask", 15.0f);
  }
};

}  // namespace

void SeatGhost::Draw(Vector3 hips, Quaternion turn, float size, Color tint) {
  static PerRun<Figure> figure;
  figure->colour->SetColor(tint);
  const Matrix4 place = Matrix4::Pose(hips, turn, One * size);
  for (const Own<Material>& material : {figure->depth, figure->colour}) DrawOnce(figure->mesh, material, place);
}

}  // namespace Quelt::Creator
