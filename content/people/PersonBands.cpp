/*
 * Builds the parts of a person that lie over the cloth and adds them to one mesh. AddBands chooses
 * them from the look; Sweep wraps a profile around a solid, Lay puts a flat patch on the front of
 * the shirt, and both find the surface by sampling. The soles, the peak and the glasses fill their
 * grids by formulas of their own. AddGrid takes each finished grid into the mesh. Where MarkShirt
 * is used, the count of points is taken before the part is added, so that order matters.
 */
#include "content/people/PersonParts.h"

// Collars, cuffs and hems hide where the cloth ends; soles, badges and the peak of a cap are made the same way.
namespace {

using namespace PersonParts;

// A negative `out` sinks below the surface, which is how edges are hidden.
struct Profile {
  float along, out;  // millimetres
};
// Both ends lie under the cloth, by 3 and 6 mm, so that no rim stands open; between them the band
// rises to 5.2 mm.
const std::vector<Profile> Edge = {{-10, -3}, {-9, 3}, {-3, 5.2f}, {4, 4.8f}, {9, 2}, {10, -6}};

struct Band {
  Vector3 center, axis;
  // Metres from the axis where the walk begins. It must lie outside the cloth: from inside, the
  // walk would stop at once.
  float start;
  int around;
  std::vector<Profile> profile;
  Color color;
  bool fitted = false;  // each point of the profile follows the cloth at its own height, not at the middle's
};

// Walks from outside towards the axis until the cloth is met, and lays the profile there.
void Sweep(const PersonShape& shape, PartMesh& mesh, const Solid& cloth, const Band& band,
           Moves moves = Moves::WithBody) {
  // Any direction square to the axis will do. The helper changes when the axis is nearly along z,
  // where the cross product would shrink to nothing.
  Vector3 first = Cross(band.axis, std::abs(band.axis.z) < 0.9f ? Vector3{0, 0, 1} : Vector3{1, 0, 0}).Unit();
  Vector3 second = Cross(band.axis, first);
  // The grid is closed around, so the turn is divided by `around` and the last column doesn't
  // repeat the first.
  Grid grid{band.around, static_cast<int>(band.profile.size()), true, {}};
  grid.points.resize(static_cast<size_t>(grid.columns * grid.rows));
  for (int i = 0; i < band.around; ++i) {
    float turn = 2 * Pi * static_cast<float>(i) / static_cast<float>(band.around);
    Vector3 way = first * std::cos(turn) + second * std::sin(turn);
    auto reach = [&](Vector3 from) {
      // Goes inwards by half a millimetre at a time, so a start of 0.26 takes about 510 samples at
      // most. Where no cloth is met, it ends some 5 mm from the axis.
      float radius = band.start;
      while (radius > 0.005f && cloth(from + way * radius) > 0) radius -= 0.0005f;
      return radius;
    };
    // Unfitted bands measure once per column and keep that radius for each row. Fitted ones walk
    // again for every row, which costs that many times more samples.
    const float middle = band.fitted ? 0 : reach(band.center);
    for (int row = 0; row < grid.rows; ++row) {
      const Profile at = band.profile[static_cast<size_t>(row)];
      const Vector3 center = band.center + band.axis * (at.along / 1000);
      // The floor of 0 keeps a deep negative `out` from crossing to the other side of the axis;
      // such a row shrinks to one point there.
      grid.At(i, row) = center + way * std::max((band.fitted ? reach(center) : middle) + at.out / 1000, 0.0f);
    }
  }
  AddGrid(shape, mesh, grid, [color = Linear(band.color)](Vector3) { return color; }, moves);
}

// A flat thing laid on the front of the shirt.
void Lay(const PersonShape& shape, PartMesh& mesh, Color color, float proud, int columns, int rows, bool round,
         const std::function<Vector2(float, float)>& place) {
  Solid shirt = [&](Vector3 p) { return shape.WholeShirt(p); };
  Grid grid{columns, rows, round, {}};
  for (int row = 0; row < rows; ++row) {
    for (int column = 0; column < columns; ++column) {
      // A round patch must not repeat its first column at u = 1; an open one has to reach 1.
      float u = static_cast<float>(column) / static_cast<float>(round ? columns : columns - 1);
      float v = static_cast<float>(row) / static_cast<float>(rows - 1);
      Vector2 at = place(u, v);
      // Beside the neck of slight people, the shoulder lies lower.
      constexpr float Behind = -0.05f, Chest = 1.2f, Step = 0.003f;
      while (at.y > Chest && FrontOf(shirt, at.x, at.y, 0.3f) < Behind) at.y -= Step;
      // The border sinks 1 mm into the shirt, so that no gap shows below it. In a round patch that
      // is the first row alone, since the last one is its middle.
      bool rim = row == 0 || (!round && (row == rows - 1 || column == 0 || column == columns - 1));
      grid.points.push_back({at.x, at.y, FrontOf(shirt, at.x, at.y, 0.3f) + (rim ? -0.001f : proud)});
    }
  }
  AddGrid(shape, mesh, grid, [linear = Linear(color)](Vector3) { return linear; }, Moves::WithBody);
}

void Disc(const PersonShape& shape, PartMesh& mesh, Color color, float proud, float radius, float height = 1.20f,
          int around = 24) {
  Lay(shape, mesh, color, proud, around, 4, true, [=](float u, float v) {
    // From the rim inwards. Lay sinks the first ring, and the second, at 97 percent, stands proud
    // already, which gives a steep edge.
    constexpr float rings[] = {1, 0.97f, 0.5f, 0.0f};
    // The four rows give v = 0, 1/3, 2/3 and 1, so the index comes to 0, 1, 2 and 3. Without the
    // added half, rounding could pick the ring before.
    float r = radius * rings[static_cast<size_t>(v * 3 + 0.5f)], turn = 2 * Pi * u;
    return Vector2{r * std::cos(turn), height + r * std::sin(turn)};
  });
}

// A heel and a toe joined by straight sides, closed below.
void Sole(const PersonShape& shape, PartMesh& mesh, bool right) {
  constexpr int Half = 10;
  Grid grid{2 * Half, 5, true, {}};
  constexpr Profile rows[] = {{38, -4}, {36, 0}, {4, 0}, {0, -4}, {0, -60}};
  for (Profile row : rows) {
    for (int i = 0; i < 2 * Half; ++i) {
      bool toe = i < Half;
      // Ten points span each half circle with both its ends, 0 to 180 degrees for the toe and 180
      // to 360 for the heel. The straight sides come about between the last point of one and the
      // first of the other.
      float turn = Pi * static_cast<float>(i % Half) / (Half - 1) + (toe ? 0 : Pi);
      // The last row takes off 60 mm: the toe's 0.060 becomes 0 and the heel's 0.049 is held at 0,
      // so the bottom closes on the two centres.
      float radius = std::max((toe ? 0.060f : 0.049f) + row.out / 1000, 0.0f);
      Vector3 center = toe ? Vector3{0.099f, 0, 0.109f} : Vector3{0.089f, 0, -0.049f};
      Vector3 place = center + Vector3{std::cos(turn) * radius, row.along / 1000, std::sin(turn) * radius};
      place.x = (place.x + shape.legOut) * (right ? -1.0f : 1.0f);
      grid.points.push_back(place);
    }
  }
  if (right) {  // counted the other way round, so that the outside stays outside
    for (int row = 0; row < grid.rows; ++row) std::reverse(&grid.At(0, row), &grid.At(0, row) + grid.columns);
  }
  AddGrid(shape, mesh, grid, [color = Linear(Color::Hex(0xF4EFE8))](Vector3) { return color; }, Moves::WithBody);
}

void Visor(const PersonShape& shape, PartMesh& mesh) {
  constexpr int Columns = 17;
  Grid grid{Columns, 6, false, {}};
  // Over the top to the edge, and back below.
  constexpr Profile rows[] = {{6, -4}, {5, 20}, {-1, 46}, {-9, 66}, {-13, 64}, {-4, -4}};
  for (Profile row : rows) {
    for (int i = 0; i < Columns; ++i) {
      float turn = (72 - 144 * static_cast<float>(i) / (Columns - 1)) * ToRadians;
      // The turn goes to 72 degrees on either side. Stretched by 90 / 74 it ends near 87.6, where
      // the cosine is still above 0, as the power needs. The reach is about 0.15 there, so the 66
      // mm of the edge become about 10.
      float reach = std::pow(std::cos(turn * 90 / 74), 0.6f);
      Vector3 rim = PersonShape::Skull + Vector3{(PersonShape::SkullSize.x + 0.020f) * std::sin(turn), 0,
                                                 (PersonShape::SkullSize.z + 0.024f) * std::cos(turn)};
      Vector3 out{std::sin(turn) * 0.5f, 0, 1};
      // Rows with a negative `out` aren't scaled, so the back edge stays 4 mm behind the rim all
      // along.
      float along = row.out > 0 ? row.out * reach : row.out;
      Vector3 place = rim + out.Unit() * (along / 1000);
      // What hangs below gets flatter towards the sides with the reach, and the whole peak drops
      // there, by about 7 mm at 72 degrees.
      place.y = 1.640f + (row.along < 0 ? row.along * (0.3f + 0.7f * reach) : row.along) / 1000 -
                0.010f * (1 - std::cos(turn));
      grid.points.push_back(shape.FromHead(place));
    }
  }
  AddGrid(shape, mesh, grid, [color = Linear(shape.look.capColor)](Vector3) { return color * 0.85f; }, Moves::WithHead);
}

// Round rims before the eyes, a bridge between them, and sides that reach to the ears.
void Glasses(const PersonShape& shape, PartMesh& mesh) {
  const Vector3 color = Linear(Color::Hex(0x3A2A22));
  // Lays a tube of four sides along a curve. The flag closes the columns and not the rows, so the
  // fifth row repeats the first.
  auto wire = [&](int columns, bool round, float thick, const std::function<Vector3(float)>& along) {
    Grid grid{columns, 5, round, {}};
    for (int row = 0; row < grid.rows; ++row) {
      for (int column = 0; column < columns; ++column) {
        const float u = static_cast<float>(column) / static_cast<float>(round ? columns : columns - 1);
        // The direction comes from the curve a little before and after u, so `along` is also asked
        // for values down to -0.01 and up to 1.01.
        const Vector3 way = (along(u + 0.01f) - along(u - 0.01f)).Unit();
        const Vector3 first = Cross(way, std::abs(way.y) < 0.9f ? Vector3{0, 1, 0} : Vector3{0, 0, 1}).Unit();
        const float turn = -2 * Pi * static_cast<float>(row) / 4;
        const Vector3 out = first * std::cos(turn) + Cross(way, first) * std::sin(turn);
        grid.points.push_back(shape.FromHead(along(u) + out * thick));
      }
    }
    AddGrid(shape, mesh, grid, [&](Vector3) { return color; }, Moves::WithHead);
  };
  constexpr Vector3 Middle{0.0455f, 1.549f, 0.1275f};
  constexpr float Wide = 0.0315f, High = 0.0285f;
  for (float side : {1.0f, -1.0f}) {
    wire(20, true, 0.0021f, [=](float u) {
      const float turn = 2 * Pi * u, x = Wide * std::cos(turn);
      // The depth falls by a quarter of x, so the outer edge of a rim lies about 8 mm further back
      // than its middle.
      return Vector3{side * (Middle.x + x), Middle.y + High * std::sin(turn), Middle.z - 0.25f * x};
    });
    wire(7, false, 0.0018f, [=](float u) {
      // Without the clamp, u = -0.01 would give the power a negative base, and the result would
      // not be a number.
      const float back = std::clamp(u, 0.0f, 1.0f);
      return Vector3{side * Lerp(Middle.x + Wide, 0.1215f, std::pow(back, 0.6f)), Middle.y + 0.006f + 0.008f * back,
                     Lerp(Middle.z - 0.25f * Wide, -0.006f, u)};
    });
  }
  wire(5, false, 0.0018f, [=](float u) {
    // Reaches 14 mm to either side, which is where the inner edges of the rims are: 0.0455 -
    // 0.0315.
    const float x = (2 * u - 1) * (Middle.x - Wide);
    return Vector3{x, Middle.y + 0.004f + 0.004f * (1 - (2 * u - 1) * (2 * u - 1)), Middle.z + 0.008f};
  });
}

// Two buttons below the collar, and a pocket on the chest.
void Placket(const PersonShape& shape, PartMesh& mesh) {
  const Color darker = Lerp(shape.look.shirt, Color{0, 0, 0, 1}, 0.2f);
  // Taken before the two darker patches. MarkShirt is called before the trim is laid, whose points
  // therefore don't exist yet when it runs.
  const size_t first = mesh.points.size();
  Lay(shape, mesh, darker, 0.0035f, 4, 8, false,
      [](float u, float v) { return Vector2{0.028f * (u - 0.5f), Lerp(1.255f, 1.374f, v)}; });
  Lay(shape, mesh, darker, 0.0035f, 6, 6, false,
      [](float u, float v) { return Vector2{0.066f + 0.054f * (u - 0.5f), Lerp(1.165f, 1.222f, v)}; });
  MarkShirt(mesh, first);
  Lay(shape, mesh, shape.look.trim, 0.0055f, 6, 3, false,
      [](float u, float v) { return Vector2{0.066f + 0.056f * (u - 0.5f), Lerp(1.215f, 1.226f, v)}; });
  for (float height : {1.285f, 1.325f}) Disc(shape, mesh, shape.look.trim, 0.0055f, 0.0065f, height, 10);
}

// What one wears open over a shirt: that shirt in the opening, edges along it, and buttons below.
void Opening(const PersonShape& shape, PartMesh& mesh) {
  const bool blazer = shape.look.top == PersonLook::Blazer;
  constexpr float Top = 1.374f;
  const float low = blazer ? 1.130f : 1.170f, wide = blazer ? 0.052f : 0.046f;
  const Color darker = Lerp(shape.look.shirt, Color{0, 0, 0, 1}, 0.22f);
  Lay(shape, mesh, shape.look.trim, 0.0045f, 7, 12, false,
      [=](float u, float v) { return Vector2{wide * (2 * u - 1) * std::pow(v, 0.85f), Lerp(low, Top, v)}; });
  const size_t first = mesh.points.size();
  for (float side : {1.0f, -1.0f}) {
    Lay(shape, mesh, darker, 0.008f, 4, 12, false, [=](float u, float v) {
      // The edge of a blazer widens from 10 mm at the bottom to 40 at v = 0.8 and narrows to about
      // 22 at the top; otherwise it stays at 10.
      const float broad = blazer ? 0.010f + 0.030f * SmoothStep(0.05f, 0.75f, v) * SmoothStep(1.15f, 0.8f, v) : 0.010f;
      // On the negative side u is turned round, so that the columns run towards larger x on both
      // and the two edges face the same way.
      const float x = wide * std::pow(v, 0.85f) + broad * (side > 0 ? u : 1 - u);
      return Vector2{side * x, Lerp(low, Top, v)};
    });
  }
  Lay(shape, mesh, darker, 0.0045f, 3, 8, false,
      [=](float u, float v) { return Vector2{0.014f * (u - 0.5f), Lerp(0.885f, low + 0.004f, v)}; });
  MarkShirt(mesh, first);
  const int buttons = blazer ? 2 : 4;
  for (int i = 0; i < buttons; ++i) {
    // The first sits 22 mm below the opening and each further one 66 mm lower: at 1.108 and 1.042
    // for a blazer.
    Disc(shape, mesh, blazer ? Color::Hex(0x2B2320) : shape.look.trim, 0.0065f, 0.0075f,
         low - 0.022f - 0.066f * static_cast<float>(i), 10);
  }
}

// All of it is one band, so that its hem is a clean line. It is closed below. Its rows lie close to each other: coats
// are cut from them.
void Skirt(const PersonShape& shape, PartMesh& mesh) {
  const Solid cloth = [&](Vector3 p) { return shape.WholeSkirt(p); };
  // The first row's -400 is more than the start of 320 mm, so Sweep holds it at 0 and the skirt
  // closes on its axis, 14 mm above the hem. With an `out` of 0 and a fitted band, the rows
  // further up lie on the cloth itself.
  Sweep(shape, mesh, cloth,
        {{0, PersonShape::SkirtHem, 0},
         {0, 1, 0},
         0.32f,
         36,
         {{14, -400},
          {0, -3},
          {0, 0},
          {25, 0},
          {50, 0},
          {78, 0},
          {130, 0},
          {182, 0},
          {234, 0},
          {286, 0},
          {338, 0},
          {390, 0},
          {410, 0},
          {430, 0},
          {450, 0},
          {475, 0}},
         shape.look.trousers,
         true},
        Moves::WithSkirt);
}

}  // namespace

void PersonParts::AddBands(const PersonShape& shape, PartMesh& mesh) {
  const PersonLook& look = shape.look;
  const Solid shirt = [&](Vector3 p) { return shape.WholeShirt(p); };
  const Solid trousers = [&](Vector3 p) { return shape.WholeTrousers(p); };
  const Vector3 collar = PersonShape::Collar - PersonShape::CollarWay() * 0.006f;
  // Compares places in the enum: whatever is worn open has to be listed after Hood.
  const bool hood = look.top == PersonLook::Hood, open = look.top > PersonLook::Hood;

  if (hood) {
    std::vector<Profile> roll;
    // Thirteen points for twelve steps: the last repeats the first and closes the roll, as rows
    // don't join by themselves. The circle reaches from 13 mm below the cloth to 33 above it.
    for (int i = 0; i <= 12; ++i) {
      float turn = 2 * Pi * static_cast<float>(i) / 12;
      roll.push_back({4 - 23 * std::cos(turn), 10 + 23 * std::sin(turn)});
    }
    const size_t first = mesh.points.size();
    Sweep(shape, mesh, shirt, {collar, PersonShape::CollarWay(), 0.090f, 32, roll, look.shirt});
    MarkShirt(mesh, first);
  } else {
    Sweep(shape, mesh, shirt,
          {collar, PersonShape::CollarWay(), 0.046f * shape.headScale + 0.014f, 32, Edge, look.trim});
  }
  for (float side : {1.0f, -1.0f}) {
    // The sleeve runs along x, and so does the axis. The middle stays 7 mm short of the end, so
    // the profile's 10 mm reach 3 mm past it.
    Vector3 cuff{side * (shape.SleeveEnd() - 0.007f), 1.298f, -0.0145f};
    Sweep(shape, mesh, shirt, {cuff, {side, 0, 0}, 0.090f, 24, Edge, open ? look.shirt : look.trim});
    Color turnUp = Lerp(look.trousers, Color{1, 1, 1, 1}, 0.22f);
    if (!look.skirt)
      Sweep(shape, mesh, trousers,
            {{side * (0.089f + shape.legOut), 0.112f, -0.014f},
             {0, 1, 0},
             0.080f,
             20,
             {{-14, -4}, {-13, 3}, {0, 4}, {13, 3}, {14, -4}},
             turnUp});
    Sole(shape, mesh, side < 0);
  }
  if (look.skirt) Skirt(shape, mesh);
  // Counted after the skirt, so that MarkShirt is given the start of the hem and not of the skirt.
  const size_t hem = mesh.points.size();
  Sweep(shape, mesh, shirt,
        {{0, 0.880f, 0}, {0, 1, 0}, 0.26f, 40, {{-9, -6}, {-9, 2.5f}, {-2, 4}, {7, 3}, {10, -6}}, look.shirt, true});
  MarkShirt(mesh, hem);
  if (look.top == PersonLook::Stripes) {
    // Two points at the same height make a square edge. Each stripe is 26 mm high and their
    // middles are 54 apart, which leaves 28 mm of shirt between them.
    for (auto [y, color] : {std::pair{1.160f, look.trim}, {1.106f, look.mark}}) {
      Sweep(shape, mesh, shirt,
            {{0, y, 0}, {0, 1, 0}, 0.26f, 40, {{-13, -5}, {-13, 3}, {0, 3}, {13, 3}, {13, -5}}, color, true});
    }
  } else if (look.top == PersonLook::Band) {
    Sweep(shape, mesh, shirt,
          {{0, 1.150f, 0},
           {0, 1, 0},
           0.26f,
           40,
           {{-36, -5}, {-36, 3}, {-18, 3}, {0, 3}, {18, 3}, {36, 3}, {36, -5}},
           look.trim,
           true});
  } else if (look.top == PersonLook::Pocket) {
    Placket(shape, mesh);
  } else if (look.top == PersonLook::Badge) {
    Disc(shape, mesh, look.trim, 0.002f, 0.040f);
    // Stands 1.5 mm prouder than the larger disc, or the two would lie in the same place.
    Disc(shape, mesh, look.mark, 0.0035f, 0.027f);
  } else if (hood) {
    for (float x : {-0.035f, 0.035f}) {
      Lay(shape, mesh, look.trim, 0.005f, 4, 8, false,
          [=](float u, float v) { return Vector2{x + 0.007f * (u - 0.5f), 1.255f + 0.097f * v}; });
    }
    Color darker = Lerp(look.shirt, Color{0, 0, 0, 1}, 0.12f);
    const size_t pocket = mesh.points.size();
    Lay(shape, mesh, darker, 0.003f, 10, 6, false, [](float u, float v) {
      // Narrows above v = 0.4, from 160 mm to 112 at the top.
      return Vector2{0.16f * (u - 0.5f) * (1 - 0.3f * SmoothStep(0.4f, 1, v)), 0.94f + 0.09f * v};
    });
    MarkShirt(mesh, pocket);
  }
  if (open) Opening(shape, mesh);
  if (look.glasses) Glasses(shape, mesh);
  if (look.cap) {
    // Points arrive in the body's space and are taken to the head's, where the skull is measured.
    // The 20 and 24 mm added to it are those of the rim in Visor: change both together, or the
    // peak comes away from the cap.
    const Solid cap = [&](Vector3 p) {
      Vector3 at = shape.ToHead(p);
      return Field::Ellipsoid(at, PersonShape::Skull, PersonShape::SkullSize + Vector3{0.020f, 0.026f, 0.024f});
    };
    Sweep(shape, mesh, cap,
          {shape.FromHead({0, 1.641f, -0.006f}),
           {0, 1, 0},
           0.26f,
           40,
           {{-7, -5}, {-6, 2}, {5, 2}, {7, -4}},
           look.capColor},
          Moves::WithHead);
    Visor(shape, mesh);
  }
}
