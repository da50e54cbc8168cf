/*
 * Builds a person's face and body meshes from solids, functions that give a signed distance to a
 * surface. For each piece the constructor lays a lattice round its solid, relaxes the surface,
 * drops what lies within neighbouring pieces, thins it and appends it with normals, colours and
 * bone weights. Neighbours are trimmed against each other, such as arm against shirt and shirt
 * against arm. All this happens in the shape's own upright measures; stoop and final size are
 * applied at the very end, to points, expressions and joints alike.
 */
#include "content/people/PersonModel.h"

#include "content/people/PersonParts.h"

using namespace PersonParts;
using Field::Step;

Vector3 PersonParts::Linear(Color color) { return {ToLinear(color.r), ToLinear(color.g), ToLinear(color.b)}; }

// Corners lie in a warm shadow: what is near darkens, blue most.
Vector3 PersonParts::Shaded(const PersonShape& shape, Vector3 color, Vector3 place, Vector3 normal) {
  float dark = 0;
  // In the open the distance at each step equals the step and adds nothing; something nearby makes
  // it smaller. At 0.060 out with a distance of 0.015, this adds 0.75 / 4. Fully dark leaves 65%
  // of red, 45% of green and 25% of blue.
  for (float way : {0.012f, 0.030f, 0.060f, 0.110f}) dark += Clamp01((way - shape.Any(place + normal * way)) / way) / 4;
  return color * Vector3{1 - 0.35f * dark, 1 - 0.55f * dark, 1 - 0.75f * dark};
}

// Appends a surface to a mesh that may already hold others, so its triangles are shifted by the
// points already there. Normals come from the slope of the solid, not from the triangles, which
// keeps them smooth after thinning; the solid may therefore differ from the one the surface was
// cut from.
void PersonParts::AddSurface(const PersonShape& shape, PartMesh& mesh, const Surface& surface, const Solid& solid,
                             const Paint& paint, Moves moves) {
  uint32_t first = static_cast<uint32_t>(mesh.points.size());
  for (Vector3 place : surface.points) {
    Vector3 normal = Field::Slope(solid, place).Unit();
    Skinned skinned = WeightsAt(shape, place, moves);
    mesh.points.push_back({place, normal, Shaded(shape, paint(place), place, normal), skinned.bones, skinned.weights});
  }
  for (const Surface::Triangle& t : surface.triangles)
    mesh.triangles.push_back({t[0] + first, t[1] + first, t[2] + first});
}

// Marks from first to the end, so it must run before any other piece is added.
void PersonParts::MarkShirt(PartMesh& mesh, size_t first) {
  for (; first < mesh.points.size(); ++first) mesh.points[first].cover = PersonModel::ShirtCover;
}

std::vector<Vector3> PersonParts::GridNormals(const Grid& grid) {
  std::vector<Vector3> normals(grid.points.size());
  int last = grid.round ? grid.columns : grid.columns - 1;
  // In a round grid the last column joins the first: with 8 columns, column 8 wraps to 0.
  // Otherwise the wrap never takes effect.
  auto index = [&](int column, int row) { return static_cast<size_t>(row * grid.columns + column % grid.columns); };
  for (int row = 0; row + 1 < grid.rows; ++row) {
    for (int column = 0; column < last; ++column) {
      size_t corners[] = {index(column, row), index(column + 1, row), index(column + 1, row + 1),
                          index(column, row + 1)};
      // The cross product of the diagonals grows with the area, so large quads count for more in
      // the shared normals.
      Vector3 normal =
          Cross(grid.points[corners[2]] - grid.points[corners[0]], grid.points[corners[3]] - grid.points[corners[1]]);
      for (size_t corner : corners) normals[corner] += normal;
    }
  }
  // Triangles that are folded to nothing have no normal: let it point ahead.
  for (Vector3& normal : normals)
    normal = normal.LengthSquared() > 1e-16f ? normal / normal.Length() : Vector3{0, 0, 1};
  return normals;
}

void PersonParts::AddGrid(const PersonShape& shape, PartMesh& mesh, const Grid& grid, const Paint& paint, Moves moves) {
  uint32_t first = static_cast<uint32_t>(mesh.points.size());
  std::vector<Vector3> normals = GridNormals(grid);
  for (size_t i = 0; i < grid.points.size(); ++i) {
    Skinned skinned = WeightsAt(shape, grid.points[i], moves);
    // Shadow is measured from 3 mm above the point, so that a grid lying close on the body is
    // darkened less by what is right beneath it. Colour and place stay those of the point itself.
    mesh.points.push_back({grid.points[i], normals[i],
                           Shaded(shape, paint(grid.points[i]), grid.points[i] + normals[i] * 0.003f, normals[i]),
                           skinned.bones, skinned.weights});
  }
  auto index = [&](int column, int row) {
    return first + static_cast<uint32_t>(row * grid.columns + column % grid.columns);
  };
  for (int row = 0; row + 1 < grid.rows; ++row) {
    for (int column = 0; column < (grid.round ? grid.columns : grid.columns - 1); ++column) {
      uint32_t a = index(column, row), b = index(column + 1, row), c = index(column + 1, row + 1),
               d = index(column, row + 1);
      // Both halves turn the same way as the normal in GridNormals; another order would make the
      // grid face inwards.
      mesh.triangles.push_back({a, b, c});
      mesh.triangles.push_back({a, c, d});
    }
  }
}

float PersonParts::FrontOf(const Solid& solid, float x, float y, float from) {
  float z = from;
  for (int i = 0; i < 200; ++i) {
    float distance = solid({x, y, z});
    if (distance < 2e-5f || z < -from) break;
    z -= std::max(distance * 0.7f, 1e-5f);
  }
  return z;
}

namespace {

// Fine at the hand, coarse at the arm, with a line in each gap between the fingers: they would grow together.
Surface::Lattice ArmLattice(float out) {
  std::vector<float> lines, shares;
  for (float x = 0.085f; x < 0.80f;) {
    // 0 up to x = 0.30 and 1 from 0.66 on, so the lines close up from 20 mm apart to 9.5 mm.
    float share = Clamp01((x - 0.30f) / 0.36f);
    lines.push_back(x);
    shares.push_back(share);
    x += Lerp(0.020f, 0.0095f, share);
  }
  // There is one cell fewer than lines, as n cells have n + 1 corners. The lists are captured by
  // value because the lattice outlives this function. Subtracting 13 and 18 centres the 26 and 36
  // cells on the arm.
  return {{static_cast<int>(lines.size()) - 1, 26, 36}, [=](int x, int y, int z) {
            size_t at = static_cast<size_t>(x);
            return Vector3{lines[at] + out, 1.297f + static_cast<float>(y - 13) * Lerp(0.010f, 0.0062f, shares[at]),
                           -0.010f + static_cast<float>(z - 18) * Lerp(0.009f, 0.0054f, shares[at])};
          }};
}

Surface Mirrored(Surface surface) {
  for (Vector3& point : surface.points) point.x = -point.x;
  // Mirroring turns the triangles inside out; swapping two corners turns them back.
  for (Surface::Triangle& triangle : surface.triangles) std::swap(triangle[1], triangle[2]);
  return surface;
}

// 1 at no distance, about 0.37 at width and 0.02 at twice that; the sign of the distance does not
// matter.
float Falloff(float distance, float width) { return std::exp(-distance * distance / (width * width)); }

}  // namespace

PersonModel::PersonModel(const PersonLook& wanted) {
  const PersonShape shape(wanted);
  const PersonLook& look = shape.look;
  const float hs = shape.headScale;
  // The solids refer to the local shape, so they must not be kept beyond this constructor.
  auto solid = [&](float (PersonShape::*part)(Vector3) const) {
    return [&shape, part](Vector3 p) { return (shape.*part)(p); };
  };
  const Solid head = solid(&PersonShape::Head), hair = solid(&PersonShape::Hair), cap = solid(&PersonShape::Cap),
              arm = solid(&PersonShape::Arm), trousers = solid(&PersonShape::Trousers),
              skirt = solid(&PersonShape::Skirt), shirt = solid(&PersonShape::Shirt), shoe = solid(&PersonShape::Shoe),
              wholeShirt = solid(&PersonShape::WholeShirt), wholeTrousers = solid(&PersonShape::WholeTrousers);
  // Weights for Thin, equal on both sides: 1 in plain places, about 3 round one spot near the
  // start of the arm, and about 2 in a band across the arm or, below 1.1, across the leg.
  auto density = [&](Vector3 p) {
    float out = std::abs(p.x) - shape.armOut;
    return 1 + 2 * Falloff(Distance({out, p.y, p.z}, {0.15f, 1.298f, -0.012f}), 0.07f) +
           (p.y > 1.1f ? Falloff(out - 0.385f, 0.05f) : Falloff(p.y - 0.485f, 0.06f));
  };
  auto faceDensity = [&](Vector3 p) {
    Vector3 at = shape.ToHead(p);
    return at.z > 0.03f && at.y > 1.44f && at.y < 1.585f ? 2.3f : 1.0f;
  };
  auto plain = [&](Vector3) { return 1.0f; };
  // Corners are given in the head's own measures, and cells grow with headScale, so a large head
  // gets no finer a lattice than a small one.
  auto box = [&](Vector3 min, Vector3 max, float cell) {
    Vector3 cells = Vector3{cell, cell, cell} * hs;
    return Surface::Lattice::Even(shape.FromHead(min), shape.FromHead(max), cells);
  };
  auto paint = [](Color color) { return [linear = Linear(color)](Vector3) { return linear; }; };

  const Vector3 skin = Linear(look.skin);
  auto blush = [&](Vector3 place) {
    Vector3 p = shape.ToHead(place);
    float x = std::abs(p.x), a = 0;
    if (p.z > 0)
      a = 0.85f * Falloff(std::hypot(x - 0.064f, p.y - 1.511f), 0.024f) +
          0.3f * Falloff(Distance({x, p.y, p.z}, {0, 1.528f, 0.135f}), 0.016f);
    if (x > 0.1f) a = std::max(a, 0.35f * Step(0.112f, 0.124f, x));
    // Full blush keeps the red and takes green to 62% and blue to 60%. The spots add up, hence the
    // cap at 1.
    return skin * Lerp(One, Vector3{1, 0.62f, 0.60f}, std::min(a, 1.0f));
  };

  // Even black hair catches light in a band round the crown, which lies lower at the back.
  auto shine = [&, base = Max(Linear(look.hairColor), Linear(Color::Hex(0x2B1D17)))](Vector3 place) {
    const Vector3 p = shape.ToHead(place);
    // The band's middle lies at 1.697 where z is 0.1 and at 1.647 where z is -0.1.
    const float light = Falloff(p.y - 1.672f - 0.25f * p.z, 0.036f);
    return base * (1 + 0.5f * light) + Vector3{0.062f, 0.044f, 0.036f} * light;
  };
  {
    Surface surface(box({-0.15f, 1.31f, -0.15f}, {0.15f, 1.75f, 0.16f}, 0.0085f), head);
    for (int i = 0; i < 2; ++i) surface.Relax(head);
    surface.DropWithin(hair, 0.005f);
    surface.DropWithin(shirt, 0.006f);
    surface.Thin(head, 0.00066f * hs, faceDensity);
    face.name = "Face";
    AddSurface(shape, face, surface, head, blush, Moves::WithHead);
    if (look.beard != PersonLook::Shaven) {
      const Solid beard = solid(&PersonShape::Beard);
      Surface grown(box({-0.13f, 1.41f, -0.03f}, {0.13f, 1.60f, 0.15f}, 0.0050f), beard);
      for (int i = 0; i < 3; ++i) grown.Relax(beard);
      grown.DropWithin(head, 0.001f);
      grown.DropWithin(hair, 0.004f);
      grown.Thin(beard, 0.0010f * hs, plain);
      // Uses the same lower limit as shine, so a black beard matches the hair on the head.
      const Vector3 color = Lerp(Max(Linear(look.hairColor), Linear(Color::Hex(0x2B1D17))), skin, 0.05f);
      AddSurface(shape, face, grown, beard, [&](Vector3) { return color; }, Moves::WithHead);
    }
    // The exported moves of an expression must match the mesh's points in number, so add no points
    // to the face after its expressions are set.
    AddFace(shape, face);
  }
  {
    const bool curls = look.hair == PersonLook::Curls && !look.cap;
    Surface surface(box({-0.2f, 1.40f, -0.2f}, {0.2f, 1.83f, 0.2f}, 0.0082f), hair);
    for (int i = 0; i < 2; ++i) surface.Relax(hair);
    surface.DropWithin(head, 0.004f);
    if (look.cap) surface.DropWithin(cap, 0.004f);
    // Curls may stray further from their solid than smooth hair, or they would keep far more
    // triangles. Under a cap they do not count as curls.
    surface.Thin(hair, curls ? 0.0026f : 0.0006f * hs, plain);
    AddSurface(shape, body, surface, hair, shine, Moves::WithHead);
  }
  if (look.cap) {
    Surface surface(box({-0.17f, 1.60f, -0.17f}, {0.17f, 1.78f, 0.17f}, 0.0095f), cap);
    for (int i = 0; i < 2; ++i) surface.Relax(cap);
    surface.DropWithin(head, 0.004f);
    surface.Thin(cap, 0.0008f * hs, plain);
    AddSurface(shape, body, surface, cap, paint(look.capColor), Moves::WithHead);
  }
  {
    Surface surface(ArmLattice(shape.armOut), arm);
    for (int i = 0; i < 2; ++i) surface.Relax(arm);
    surface.DropWithin(shirt, 0.007f);
    surface.Thin(arm, 0.0010f, density);
    AddSurface(shape, body, surface, arm, paint(look.skin), Moves::WithBody);
    // One arm is built and thinned, then mirrored, so both sides have the same triangles. The arm
    // solid must also answer for negative x, as the normals there come from it.
    AddSurface(shape, body, Mirrored(surface), arm, paint(look.skin), Moves::WithBody);
  }
  {
    // The box grows with wide shoulders and never shrinks: an armOut of 0.02 gives 0.68 to each
    // side, one of -0.02 still 0.66.
    float out = std::max(shape.armOut, 0.0f);
    Surface surface(
        Surface::Lattice::Even({-0.66f - out, 0.85f, -0.22f}, {0.66f + out, 1.46f, 0.22f}, {0.019f, 0.019f, 0.019f}),
        shirt);
    for (int i = 0; i < 2; ++i) surface.Relax(shirt);
    surface.DropWithin(trousers, 0.006f);
    surface.DropWithin(arm, 0.006f);
    surface.DropWithin(head, 0.006f);
    surface.Thin(shirt, 0.0012f, density);
    // Remembered before the shirt is added, so that MarkShirt leaves hair, cap and arms alone. The
    // surface is cut from shirt but takes its normals from wholeShirt.
    const size_t first = body.points.size();
    AddSurface(shape, body, surface, wholeShirt, paint(look.shirt), Moves::WithBody);
    MarkShirt(body, first);
  }
  {
    Surface surface(Surface::Lattice::Even({-0.26f, 0.06f, -0.2f}, {0.26f, 1.06f, 0.2f}, {0.018f, 0.018f, 0.018f}),
                    trousers);
    for (int i = 0; i < 2; ++i) surface.Relax(trousers);
    surface.DropWithin(shirt, 0.007f);
    surface.DropWithin(shoe, 0.006f);
    if (look.skirt) surface.DropWithin(skirt, 0.006f);
    surface.Thin(trousers, 0.0012f, density);
    // Under a skirt the trousers' surface serves as tights: the skin colour taken 80% of the way
    // to a dark one.
    const Color tights = Lerp(look.skin, Color::Hex(0x2A2630), 0.8f);
    AddSurface(shape, body, surface, wholeTrousers, paint(look.skirt ? tights : look.trousers), Moves::WithBody);
  }
  {
    Surface surface(Surface::Lattice::Even({0.015f, 0.0f, -0.13f}, {0.19f, 0.2f, 0.20f}, {0.014f, 0.014f, 0.014f}),
                    shoe);
    for (int i = 0; i < 2; ++i) surface.Relax(shoe);
    surface.DropWithin(trousers, 0.006f);
    surface.Thin(shoe, 0.0012f, plain);
    AddSurface(shape, body, surface, shoe, paint(look.shoes), Moves::WithBody);
    AddSurface(shape, body, Mirrored(surface), shoe, paint(look.shoes), Moves::WithBody);
  }
  body.name = "Body";
  AddBands(shape, body);

  // Must come last: the solids, weights and shadows above know the upright, unscaled places alone.
  // With a stoop of 0.01 and a fit of 1.1, (0, 1, 0.02) goes to (0, 1.1, 0.033).
  auto stands = [&](Vector3 place) { return (place + Vector3{0, 0, shape.Stoop(place.y)}) * shape.fit; };
  for (PartMesh* mesh : {&body, &face}) {
    for (Point& point : mesh->points) point.place = stands(point.place);
    for (Expression& expression : mesh->expressions) {
      // Moves are differences between places, so they are scaled but not shifted.
      for (Vector3& move : expression.moves) move *= shape.fit;
    }
  }
  // Joints take the same path as the points; otherwise the bones would no longer lie inside the
  // skin.
  for (size_t i = 0; i < HumanBoneCount; ++i) joints[i] = stands(shape.Joint(static_cast<HumanBone>(i)));
  headTop = stands(shape.FromHead(PersonShape::Skull + Vector3{0, PersonShape::SkullSize.y, 0}));
}
