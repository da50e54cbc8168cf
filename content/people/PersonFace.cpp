/*
 * Draws the patches of a face once at rest and once for each entry of Moods, and stores the
 * differences point by point as the moves of an expression. Every Drawing of a shape must
 * therefore yield the same patches, in the same order and with the same grids; a mood may change
 * places, but not counts. Skin that is in the mesh before AddFace runs isn't drawn again: SkinMove
 * shifts it, and Drawing::Skin follows that shift for the jaw, so that the patches stay on it.
 */
#include "content/people/PersonParts.h"

// Eyes, brows and mouth are small patches over the skin. One function draws them for any expression; what an
// expression changes is the difference between two drawings. At the head's natural size, in millimetres.
namespace {

using namespace PersonParts;
using Field::Step;

struct Mood {
  const char* name = "";
  bool blink = false, smile = false, frown = false, open = false, brows = false, round = false, aside = false;
  int wide = -1;  // that eye: 0 left, 1 right
};
constexpr Mood Moods[] = {{.name = "eyeBlink", .blink = true},    {.name = "mouthSmile", .smile = true},
                          {.name = "jawOpen", .open = true},      {.name = "browInnerUp", .brows = true},
                          {.name = "mouthFunnel", .round = true}, {.name = "eyeWideLeft", .wide = 0},
                          {.name = "eyeWideRight", .wide = 1},    {.name = "mouthLeft", .aside = true},
                          {.name = "mouthFrown", .frown = true}};

struct Patch {
  Grid grid;
  Vector3 color;
  int eye = -1;  // turns with that eye: 0 left, 1 right
};

constexpr Vector2 EyeAt{0.046f, 1.553f};
constexpr float MouthCorner = 1.490f, MouthDrop = 0.0018f;

// Is 1 in the middle and about 0.37 at a distance of `width`.
float Bell(float distance, float width) { return std::exp(-distance * distance / (width * width)); }

// Moves a point of the skin as the expression asks.
Vector3 SkinMove(const PersonShape& shape, Vector3 p, const Mood& mood) {
  Vector3 move;
  // The jaw drops by the full 13 mm below 1.455 and not at all above 1.500; the back of the head,
  // behind z = 0.015, stays. Drawing::Skin repeats these numbers and has to change with them.
  if (mood.open) move.y -= 0.013f * Step(1.500f, 1.455f, p.y) * Step(0.015f, 0.060f, p.z);
  if (mood.smile && p.z > 0) {
    float cheek = Bell(std::hypot(std::abs(p.x) - 0.055f, p.y - 1.510f), 0.018f);
    const float over = shape.NaturalHead(p);  // a beard keeps its thickness
    auto head = [&](Vector3 at) { return shape.NaturalHead(at) - over; };
    // Lifts the cheek by up to 11 mm, brings it back to its old distance from the head, and then
    // pushes it out by up to 3.5 mm. Lifting alone would let it leave the curve of the face.
    Vector3 to = Field::OntoSurface(head, p + Vector3{0, 0.011f * cheek, 0});
    move += to + Field::Slope(head, to).Unit() * (0.0035f * cheek) - p;
  }
  // A moustache goes with the corners of the mouth, which it would hide otherwise.
  if (shape.look.beard != PersonLook::Shaven && p.z > 0 && (mood.smile || mood.frown)) {
    // Grows between 8 and 34 mm from the middle and fades from 45 to 75, so neither the middle of
    // the beard nor its sides follow.
    const float ends = Step(0.008f, 0.034f, std::abs(p.x)) * Step(0.075f, 0.045f, std::abs(p.x));
    move.y += (mood.smile ? 0.012f : -0.005f) * ends * Bell(p.y - 1.496f, 0.016f);
  }
  return move;
}

class Drawing {
 public:
  // The order counts: wide_ and lifted_ are set for a side before its eye and brow read them.
  // Creases depend on the age and not on the mood, so the number of patches is the same for all
  // moods of one shape.
  Drawing(const PersonShape& shape, const Mood& mood) : shape_(shape), mood_(mood) {
    for (int side = 0; side < 2; ++side) {
      wide_ = mood.wide == side ? 0.5f : 0;
      lifted_ = shape.features().open + wide_;
      Eye(side);
      Brow(side);
      if (shape.look.age == PersonLook::Old) Creases(side);
    }
    Mouth();
  }
  std::vector<Patch> patches;

 private:
  // The skin as the expression leaves it.
  float Skin(float x, float y) const {
    float from = y;
    if (mood_.open) {
      // Looks for the height a point had before the jaw dropped, since the head is known at rest
      // only. For y = 1.430 the first round gives 1.443, and there it stays. On the slope in
      // between each round more than halves the error.
      for (int i = 0; i < 4; ++i) from = y + 0.013f * Step(1.500f, 1.455f, from);
    }
    return FrontOf([this](Vector3 p) { return shape_.NaturalHead(p); }, x, from, 0.2f);
  }

  // `place` works on the left side, x outwards; the right side is its mirror image.
  void Add(int side, int columns, int rows, bool round, Vector3 color, int eye,
           const std::function<Vector3(float, float)>& place) {
    Patch patch{{columns, rows, round, {}}, color, eye};
    for (int row = 0; row < rows; ++row) {
      for (int column = 0; column < columns; ++column) {
        // The right side counts its columns backwards as well as negating x. A mirror image alone
        // would turn the patch inside out.
        int at = side ? columns - 1 - column : column;
        Vector3 p = place(static_cast<float>(at) / static_cast<float>(round ? columns : columns - 1),
                          static_cast<float>(row) / static_cast<float>(rows - 1));
        if (side) p.x = -p.x;
        patch.grid.points.push_back(shape_.FromHead(p));
      }
    }
    patches.push_back(std::move(patch));
  }

  // Eyes are smaller on older faces: what is drawn of them is described at the size of a child's.
  float LidAt(float x) const { return EyeAt.y + eyes_ * (0.006f * (x / 0.020f) * (x / 0.020f) - 0.014f); }
  // The eye is the front of a ball with a radius of 70 mm, and `layer` makes it larger, so that
  // discs lie over each other. Outside the ball the root is held at 0.
  float BallAt(float x, float y, float layer) const {
    Vector3 center{0.0292f, 1.5518f, 0.0508f + forward_};
    float dx = EyeAt.x + x - center.x, dy = EyeAt.y + y - center.y, r = 0.070f + layer;
    return center.z + std::sqrt(std::max(r * r - dx * dx - dy * dy, 0.0f));
  }
  // From a usual eye to this person's, from its middle.
  Vector2 OwnEye(float x, float y) const {
    const PersonShape::Features& is = shape_.features();
    // The slant raises a point in proportion to its x, so the outer corner goes up as the inner
    // one goes down.
    return Vector2{is.eyeShape.x * x, is.eyeShape.y * y + is.eyeSlant * x} * eyes_;
  }
  Vector3 OnEye(float x, float y, float layer) const {
    // A smile pushes up the lower lid: what lies below the middle keeps 66 percent of its height.
    if (mood_.smile && y < 0) y *= 0.66f;
    // The white alone is stretched with the upper lid. What lies on it keeps its shape and is cut
    // off at the lid instead: with lifted_ at 0.8 the limit in the middle is 19.6 mm, so the iris,
    // whose top is at 23, loses its upper edge.
    if (layer == 0 && y > 0) y *= lifted_;
    if (layer > 0)
      y = std::min(y, 0.0245f * lifted_ * std::sqrt(std::max(1 - x * x / 0.0004f, 0.0f)));  // below the lid
    const Vector2 own = OwnEye(x, y), at = EyeAt + own;
    // In a blink the whole eye folds onto the line of the lid, 2 mm below the skin, where it can't
    // be seen. The points remain, as the difference between drawings needs them.
    if (mood_.blink) return {at.x, LidAt(x), Skin(at.x, LidAt(x)) - 0.002f};
    return {at.x, at.y, BallAt(own.x, own.y, layer)};
  }
  void EyeDisc(int side, Vector3 color, float layer, Vector2 at, Vector2 size, bool turns) {
    // With wide_ at 0.5 the discs shrink to 85 percent.
    if (turns) size = size * (1 - 0.3f * wide_);  // white all around
    Add(side, 20, 4, true, color, turns ? side : -1, [=, this](float u, float v) {
      // The four rows have v = 0, 1/3, 2/3 and 1, which become the rim, two rings and the middle.
      float turn = 2 * Pi * u, r = v < 0.1f ? 1 : v < 0.5f ? 0.7f : v < 0.9f ? 0.35f : 0;
      return OnEye(at.x + size.x * r * std::cos(turn), at.y + size.y * r * std::sin(turn), layer);
    });
  }
  void Eye(int side) {
    forward_ = 0;
    for (int i = 0; i < 16; ++i) {
      const float turn = 2 * Pi * static_cast<float>(i) / 16, y = 0.025f * std::sin(turn);
      const Vector2 own = OwnEye(0.020f * std::cos(turn), y > 0 ? y * lifted_ : y), at = EyeAt + own;
      float skin = FrontOf([this](Vector3 p) { return shape_.NaturalHead(p); }, at.x, at.y, 0.2f);
      forward_ = std::max(forward_, skin + 0.0006f - BallAt(own.x, own.y, 0));
    }
    // Closes the gap between ball and skin.
    Add(side, 20, 2, true, Linear(shape_.look.skin), -1, [this](float u, float v) {
      // The second row lies on the edge of the ball and the first 2 mm further out, sunk 1.5 mm
      // into the skin.
      float turn = 2 * Pi * u, out = v > 0.5f ? 0 : 0.002f;
      float x = (0.020f + out) * std::cos(turn), y = (0.025f + out) * std::sin(turn);
      Vector3 rim = OnEye(x, y, 0);
      if (out > 0) rim.z = Skin(rim.x, rim.y) - 0.0015f;
      return rim;
    });
    const float plusX = side ? -1.0f : 1.0f;  // the light comes from the same side for both
    const Vector3 white = Linear(Color::Hex(0xE9E2D8)), light{0.95f, 0.95f, 0.95f};
    EyeDisc(side, white, 0, {0, 0}, {0.020f, 0.025f}, false);
    // Each layer lies half a millimetre before the last, so that white, iris, pupil and lights
    // don't fight for the same depth.
    EyeDisc(side, Linear(shape_.look.iris), 0.0005f, {0, 0.002f}, {0.015f, 0.021f}, true);
    EyeDisc(side, Linear(Color::Hex(0x120A08)), 0.0010f, {0, 0.002f}, {0.009f, 0.0126f}, true);
    EyeDisc(side, light, 0.0015f, {0.005f * plusX, 0.008f}, {0.0044f, 0.0056f}, true);
    EyeDisc(side, light, 0.0015f, {-0.005f * plusX, -0.010f}, {0.0022f, 0.0026f}, true);
    Lash(side);
  }
  void Lash(int side) {
    Add(side, 15, 3, false, Linear(Color::Hex(0x20120D)), -1, [this](float u, float v) {
      float turn = (168 - 156 * u) * ToRadians, across = 1 - 2 * v;
      // Pulls out the outer fifth of the lash, sideways and half as much upwards.
      float wing = shape_.features().lash * SmoothStep(0.8f, 1, u);
      // Thickest near the middle. The sine starts at 0.04 of its half wave and stops at 0.96, so
      // the ends are thin but not quite 0.
      float half = 0.0024f * std::pow(std::max(std::sin(Pi * std::min(u * 0.92f + 0.04f, 1.0f)), 0.0f), 0.6f);
      Vector2 way{std::cos(turn), std::sin(turn)};
      float x = 0.0205f * way.x + wing + way.x * half * -across,
            y = 0.0255f * way.y + wing * 0.5f + way.y * half * -across;
      float proud = v > 0.25f && v < 0.75f ? 0.0016f : 0.0008f;
      if (y > 0) y *= lifted_;
      if (mood_.blink) {
        // A closed eye has its lash along the lid from corner to corner. The columns run the same
        // way as in the open one, or the lash would cross itself while it closes.
        x = 0.0215f * (2 * u - 1);
        y = LidAt(x) - half * 0.8f * across;
        x = EyeAt.x + OwnEye(x, 0).x;
        return Vector3{x, y, Skin(x, y) + proud};
      }
      const Vector2 own = OwnEye(x, y), at = EyeAt + own;
      // Takes whichever is further in front, ball or skin, so that the lash sinks into neither.
      return Vector3{at.x, at.y, std::max(BallAt(own.x, own.y, proud), Skin(at.x, at.y) + proud)};
    });
  }
  void Brow(int side) {
    // Darker than the hair: those of grey people are still to be seen on their skin.
    const Vector3 hair = Linear(shape_.look.hairColor);
    // Judged by the green of the hair, dark hair keeps 0.7 of its colour and light hair 0.14.
    const Vector3 color = hair * Lerp(0.7f, 0.14f, SmoothStep(0.1f, 0.4f, hair.y));
    const bool glasses = shape_.look.glasses;
    const PersonShape::Features& is = shape_.features();
    Add(side, 11, 3, false, color, -1, [=, this](float u, float v) {
      // A curve through three points, half-way through the middle one.
      auto curve = [](float a, float b, float c, float t) {
        // Chosen so that t = 0.5 gives b: a / 4 + control / 2 + c / 4.
        float control = 2 * b - (a + c) / 2;
        return (1 - t) * (1 - t) * a + 2 * t * (1 - t) * control + t * t * c;
      };
      const float down = glasses ? -0.006f : 0.02f * (1 - eyes_);  // nearer to smaller eyes, but above the rim
      float x = curve(-0.017f, 0.004f, 0.025f, u),
            y = curve(is.brow.x, is.brow.y, glasses ? 0.036f : is.brow.z, u) - down;
      // Tapers to 15 percent of the width at the outer end, while the root rounds off the inner
      // one.
      float half = is.browWidth * (1 - 0.85f * u * u) * std::sqrt(std::min(u * 8 + 0.1f, 1.0f));
      // Lifted brows rise by 27 mm at the inner end and sink by about 1 at the outer one. A
      // widened eye raises its own brow evenly, by 17 mm.
      y += half * (2 * v - 1) + (mood_.brows ? 0.027f * (1 - 1.05f * u) : 0) + 0.034f * wide_;
      float proud = v > 0.25f && v < 0.75f ? 0.0022f : 0.0004f;
      return Vector3{EyeAt.x + x, EyeAt.y + y, Skin(EyeAt.x + x, EyeAt.y + y) + proud};
    });
  }
  // The lines that years draw: from the nose to the corners of the mouth, below the eyes, and beside them.
  void Creases(int side) {
    struct Line {
      Vector2 from, over, to;
      float half;
    };
    constexpr Line lines[] = {{{0.021f, 1.520f}, {0.034f, 1.508f}, {0.038f, 1.488f}, 0.0016f},
                              {{0.030f, 1.527f}, {0.044f, 1.522f}, {0.060f, 1.529f}, 0.0013f},
                              {{0.070f, 1.560f}, {0.077f, 1.563f}, {0.082f, 1.568f}, 0.0012f}};
    const Vector3 colour = Linear(shape_.look.skin) * 0.55f;
    for (const Line& line : lines) {
      Add(side, 9, 3, false, colour, -1, [=, this](float u, float v) {
        // The line starts at `from` and ends at `to`, but is merely drawn towards `over` and
        // doesn't pass through it.
        const Vector2 at = line.from * ((1 - u) * (1 - u)) + line.over * (2 * u * (1 - u)) + line.to * (u * u);
        const Vector2 along = (line.over - line.from) * (1 - u) + (line.to - line.over) * u;
        // `along` points along the line, and its normal gives the width. The sine thins the ends
        // to about a quarter. Neighbouring points of a line must differ, or the length could be 0.
        const float length = std::hypot(along.x, along.y), half = line.half * std::sin(Pi * (0.08f + 0.84f * u));
        const float x = at.x - along.y / length * half * (2 * v - 1), y = at.y + along.x / length * half * (2 * v - 1);
        return Vector3{x, y, Skin(x, y) + (v > 0.25f && v < 0.75f ? 0.0010f : 0.0002f)};
      });
    }
  }
  void Mouth() {
    const float smiles = mood_.smile ? 1.35f : mood_.frown ? -1.1f : shape_.features().smile;
    const bool beard = shape_.look.beard != PersonLook::Shaven, bent = beard && mood_.frown;
    const float width = mood_.round  ? 0.0155f
                        : mood_.open ? 0.030f
                        : bent       ? 0.0235f
                                     : Lerp(0.0285f, 0.0400f, std::max(smiles, 0.0f));
    const float lower = bent ? 0.0075f : 0;  // else a moustache hides the middle
    // Corners and middle go opposite ways. With 1.35 and no beard in a frown, the corners are at
    // 1.5062 and the middle at 1.4801, so the line sags by 26 mm; a shaven frown of -1.1 arches by
    // 18.
    const float corner = MouthCorner + 0.012f * smiles - lower / 4,
                middle = MouthCorner - MouthDrop - 0.006f * smiles - lower;
    const bool dark = Linear(shape_.look.skin).x < 0.35f;
    const float thick = beard ? 0.0042f : dark ? 0.0030f : 0.0024f;  // one sees a smile there, too
    // The line of the closed lips, and how far above and below it the mouth goes.
    auto edge = [=, this](float s, bool upper) {
      // s goes from -1 to 1 across the mouth, and the curve gives `corner` at both ends and
      // `middle` at 0. A mouth pulled aside is tilted by 8 mm at each end.
      float line = corner + (middle - corner) * (1 - s * s) + (mood_.aside ? 0.008f * s : 0),
            round = std::sqrt(std::max(1 - s * s, 0.0f));
      if (mood_.round) return middle + (upper ? 0.0115f : -0.0115f) * round;
      // The lips keep their full thickness until |s| is about 0.78 and then run out to nothing at
      // the corners.
      if (!mood_.open) return line + (upper ? thick : -thick) * std::min(round * 1.6f, 1.0f);
      // An open mouth has a nearly straight upper edge, and its lower one hangs up to 30 mm below
      // the line.
      return upper ? corner + 0.0010f : line - 0.030f * std::pow(round, 0.9f);
    };
    auto part = [&](Vector3 color, float low, float high, float proud, bool hides) {
      // Side 0 means no mirroring here, since s covers both halves.
      Add(0, 17, 4, false, color, -1, [=, this](float u, float v) {
        float s = 2 * u - 1;
        if (hides) s *= 0.9f;
        float bottom = edge(s, false), top = edge(s, true), share = Lerp(low, high, v);
        // Unless the jaw is open, the strips inside the mouth fold onto its middle line and lie 2
        // mm under the skin. Leaving them out would shift the patches of one drawing against
        // another.
        if (hides && !mood_.open) share = 0.5f;
        float y = Lerp(bottom, top, share), x = s * width * (mood_.aside ? 0.7f : 1) + (mood_.aside ? 0.019f : 0);
        return Vector3{x, y, Skin(x, y) + (hides && !mood_.open ? -0.002f : proud)};
      });
    };
    part(Linear(Color::Hex(dark ? 0x160403 : beard ? 0xB4493F : 0x6E1A16)), 0, 1, 0.0012f, false);
    // The two inner strips lie 1 mm before the dark ground, near its top and near its bottom.
    part(Linear(Color::Hex(0xF4EFE8)), 0.74f, 0.97f, 0.0022f, true);
    part(Linear(Color::Hex(0xC9564E)), 0.05f, 0.36f, 0.0022f, true);
  }

  // Held by reference, so the shape has to outlive the drawing.
  const PersonShape& shape_;
  const Mood mood_;
  // Reads shape_, and so must stay declared after it.
  const float eyes_ = shape_.features().eyes;
  float forward_ = 0;            // of the ball, until its rim clears the skin
  float wide_ = 0, lifted_ = 1;  // the upper lid of the eye that is drawn: what the mood adds, and where it is
};

}  // namespace

void PersonParts::AddFace(const PersonShape& shape, PartMesh& face) {
  // Points before this index are skin, those from it on are patches.
  const size_t skin = face.points.size();
  Drawing rest(shape, {});
  for (const Patch& patch : rest.patches) {
    size_t first = face.points.size();
    AddGrid(shape, face, patch.grid, [&](Vector3) { return patch.color; }, Moves::WithHead);
    for (size_t i = first; i < face.points.size(); ++i) {
      PersonModel::Point& point = face.points[i];
      point.color = patch.color;
      // Replaces the bones and weights that AddGrid gave: patches follow the head alone, unless
      // they turn with an eye.
      point.bones = {static_cast<uint8_t>(HumanBone::Head)};
      point.weights = {1};
      if (patch.eye < 0) continue;
      // Needs the right eye to come directly after the left one in HumanBone.
      point.bones[1] = static_cast<uint8_t>(static_cast<int>(HumanBone::LeftEye) + patch.eye);
      // With 27 percent of the weight, iris and lights glide a little way when the eye bone turns,
      // and stay on the face.
      point.weights = {0.73f, 0.27f};
    }
  }
  for (const Mood& mood : Moods) {
    PersonModel::Expression expression{mood.name, std::vector<Vector3>(face.points.size()),
                                       std::vector<Vector3>(face.points.size())};
    for (size_t i = 0; i < skin; ++i) {
      // SkinMove works at the natural size of the head, so its result is scaled to this one.
      // Patches need no scaling, as Add has passed them through FromHead.
      expression.moves[i] = SkinMove(shape, shape.ToHead(face.points[i].place), mood) * shape.headScale;
    }
    Drawing drawing(shape, mood);
    size_t at = skin;
    for (size_t i = 0; i < rest.patches.size(); ++i) {
      const Grid &now = drawing.patches[i].grid, &before = rest.patches[i].grid;
      std::vector<Vector3> normals = GridNormals(now), normalsBefore = GridNormals(before);
      // `at` walks through the mesh in step with the patches, so AddGrid has to add just the
      // points of a grid, in their order.
      for (size_t j = 0; j < before.points.size(); ++j, ++at) {
        expression.moves[at] = now.points[j] - before.points[j];
        // Points that move by less than a hundredth of a millimetre keep their normal.
        if (expression.moves[at].LengthSquared() > 1e-10f) expression.turns[at] = normals[j] - normalsBefore[j];
      }
    }
    face.expressions.push_back(std::move(expression));
  }
}
