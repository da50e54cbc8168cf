/*
 * Turns a speed, a body size and a style into the pose of somebody walking or running, at any
 * phase of the stride. The constructor settles once what depends on speed: it mixes two
 * neighbouring rows of the table, applies the style and derives cyclesPerSecond. At only reads
 * these values, so phases may be asked for in any order. It places the feet, then the hips, then
 * the trunk and head that counter the hips, and last the arms, which swing against the legs.
 */
#include "content/motions/Gait.h"

#include "content/motions/Hands.h"

// Speeds must rise from row to row, since the constructor searches them in order and divides by
// their difference. bob turns negative between 2 and 3: a walker is highest in the middle of a
// foot's time on the floor, a runner lowest.
const Gait::Row Gait::rows[] = {
    {0.3f, 0.95f, 0.68f, 0.022f, 0.004f, 0.50f, -6, 20, 0.015f, 0.3f, 1, 0.022f, 2, 1.5f, 6, 16, 2, -2},
    {0.7f, 1.35f, 0.65f, 0.032f, 0.011f, 0.46f, -12, 36, 0.02f, 0.4f, 1.5f, 0.022f, 3, 2.5f, 12, 17, 4, -2},
    {1.4f, 1.95f, 0.61f, 0.036f, 0.021f, 0.42f, -19, 52, 0.03f, 0.5f, 2.5f, 0.019f, 5, 3.5f, 21, 20, 7, -3},
    {2.0f, 2.3f, 0.56f, 0.050f, 0.027f, 0.41f, -20, 58, 0.045f, 0.5f, 4, 0.015f, 7, 4, 29, 36, 9, -2},
    {3.0f, 2.75f, 0.34f, 0.066f, -0.028f, 0.37f, -6, 60, 0.13f, 0.22f, 7, 0.010f, 8, 4, 30, 80, 11, -8},
    {4.5f, 3.15f, 0.27f, 0.070f, -0.032f, 0.37f, 2, 62, 0.22f, 0.18f, 9, 0.008f, 9, 4, 38, 88, 13, -8},
    {6.0f, 3.5f, 0.23f, 0.074f, -0.030f, 0.37f, 8, 64, 0.30f, 0.15f, 11, 0.006f, 10, 4, 45, 92, 15, -6},
    {8.0f, 4.0f, 0.195f, 0.078f, -0.026f, 0.38f, 12, 66, 0.36f, 0.13f, 13, 0.005f, 11, 4, 54, 95, 17, -4}};

std::span<const GaitStyle> GaitStyle::All() {
  static constexpr GaitStyle styles[] = {
      {},
      {.name = "walk_brisk", .steps = 1.08f, .bob = 1.1f, .arms = 1.35f, .chest = 1.2f, .lean = 2, .elbow = 22},
      {.name = "walk_proud", .sway = 1.2f, .arms = 1.15f, .lean = -2, .bend = -5, .nod = -5, .out = 5, .toes = 4},
      {.name = "walk_happy", .bob = 1.9f, .lift = 1.7f, .sway = 1.3f, .arms = 1.4f, .bend = -2, .nod = -3, .elbow = 14},
      {.name = "walk_tired",
       .steps = 0.92f,
       .bob = 0.7f,
       .lift = 0.6f,
       .sway = 1.5f,
       .arms = 0.45f,
       .chest = 0.6f,
       .drop = 0.012f,
       .lean = 2,
       .bend = 13,
       .nod = 14,
       .elbow = -4},
      {.name = "walk_careful",
       .steps = 1.2f,
       .bob = 0.4f,
       .lift = 2.4f,
       .sway = 1.2f,
       .arms = 0.3f,
       .chest = 0.5f,
       .drop = 0.05f,
       .lean = 3,
       .bend = 9,
       .nod = -3,
       .elbow = 42,
       .out = 9},
      {.name = "jog"},
      {.name = "run", .arms = 1.15f, .lean = 3, .elbow = 6}};
  return styles;
}

const GaitStyle* GaitStyle::Named(std::string_view name) {
  const auto found = std::ranges::find(All(), name, &GaitStyle::name);
  return found == All().end() ? nullptr : &*found;
}

// A name can't be mixed, so it comes from the nearer style, at exactly 0.5 from the second. A
// float missing from this list would jump there instead of gliding.
GaitStyle Between(const GaitStyle& from, const GaitStyle& to, float share) {
  GaitStyle mixed = share < 0.5f ? from : to;
  for (float GaitStyle::* part :
       {&GaitStyle::steps, &GaitStyle::bob, &GaitStyle::lift, &GaitStyle::sway, &GaitStyle::arms, &GaitStyle::chest,
        &GaitStyle::drop, &GaitStyle::lean, &GaitStyle::bend, &GaitStyle::nod, &GaitStyle::elbow, &GaitStyle::out,
        &GaitStyle::toes})
    mixed.*part = Lerp(from.*part, to.*part, share);
  return mixed;
}

Gait::Gait(float speed, float size, const GaitStyle& style)
    : row_(rows[0]), style_(style), speed_(std::max(speed, 0.05f)), size_(size) {
  const float root = std::sqrt(size_), n = speed_ / root;  // short legs take quicker steps
  // The search ends at the last pair of rows, and the clamp holds the first row below 0.3 and the
  // last above 8. With n = 1.05, rows 0.7 and 1.4 mix half and half: 1.65 steps a second.
  constexpr size_t last = std::size(rows) - 1;
  size_t at = 0;
  while (at + 1 < last && rows[at + 1].speed < n) ++at;
  const Row &a = rows[at], &b = rows[at + 1];
  float share = Clamp01((n - a.speed) / (b.speed - a.speed));
  constexpr size_t count = sizeof(Row) / sizeof(float);
  // Walks over Row like an array, which works only while Row holds nothing but floats and begins
  // with speed.
  const float *from = &a.speed, *to = &b.speed;
  float* into = &row_.speed;
  for (size_t i = 0; i < count; ++i) into[i] = Lerp(from[i], to[i], share);
  run_ = SmoothStep(2, 3, n);
  go_ = SmoothStep(0, 0.7f, n);
  row_.steps *= style.steps;
  row_.bob *= style.bob;
  row_.lift *= style.lift;
  row_.sway *= style.sway;
  row_.roll *= style.sway;
  row_.arm *= style.arms;
  row_.chest *= style.chest;
  row_.drop += style.drop;
  row_.lean += style.lean;
  row_.elbow += style.elbow;
  cyclesPerSecond = row_.steps / root / 2;
}

// Solves the floor part of At for foot.z = -0.012, which the left foot reaches at duty * (front +
// 0.012 / way).
float Gait::StartPhase() const { return row_.duty * row_.front + 0.012f * size_ / speed_ * cyclesPerSecond; }

Posing Gait::At(float phase) const {
  using namespace ArmMuscle;
  const Row& r = row_;
  // In body sizes. At 1.4 m/s and size 1 it is 1.4 * 0.61 / 0.975 = 0.876, so the foot lands 0.368
  // ahead and leaves the floor 0.508 behind.
  const float way = speed_ * r.duty / cyclesPerSecond / size_;  // of a foot on the floor
  const float m = phase - r.duty / 2;
  Posing p;
  for (int side = 0; side < 2; ++side) {
    Posing::Foot& foot = p.feet[static_cast<size_t>(side)];
    float u = phase + (side ? 0.5f : 0);
    u -= std::floor(u);
    foot.yaw = 8 - 3 * run_ + (side ? 2.0f : 0) + style_.toes;
    foot.x = -0.012f * go_ - 0.022f * run_;
    const float ahead = way * r.front;
    if (u < r.duty) {
      float q = u / r.duty, push = Clamp01((q - 0.4f) / 0.6f);
      // Has to stay linear: with easing, the foot would slide over the floor.
      foot.z = ahead - way * q;
      foot.pitch = r.strike * (1 - SmoothStep(0, 0.17f, q)) + r.off * push * push;
    } else {
      float q = (u - r.duty) / (1 - r.duty), q2 = q * q, q3 = q2 * q;
      // A cubic curve back to the landing place. Its slope at both ends is the floor's speed times
      // back, so the foot trails on after leaving and already moves backwards when it lands.
      foot.z = ahead - way + way * (3 * q2 - 2 * q3) - way * (1 - r.duty) / r.duty * r.back * (2 * q3 - 3 * q2 + q);
      float most = r.off + 22 * run_;
      // Starts at off and ends at strike, where the floor part ends and starts, so the pitch never
      // jumps.
      foot.pitch = r.off + 22 * run_ * SmoothStep(0, 0.18f, q) + (r.strike - most) * SmoothStep(0.18f, 0.86f, q);
      // The power moves the peak forward to about q = 0.42; the square makes the lift start and
      // end softly.
      float rise = std::sin(Pi * std::pow(q, 0.8f));
      foot.lift = r.lift * rise * rise;
      foot.toe = 1 - SmoothStep(0, 0.45f, q);
    }
  }
  p.hips = {-r.sway * Cosine(m),
            -r.drop + r.bob * Cosine(2 * m),
            0.006f * go_ * Sine(2 * phase + 0.1f),
            r.hipsYaw * Cosine(phase),
            r.roll * Cosine(phase - 0.13f - 0.05f * run_),
            0.8f * r.lean};
  const float counter = r.chest * Cosine(phase - 0.02f);
  p.Trunk(0.25f * r.lean + 1.2f * go_ * Cosine(2 * m + 0.15f), 60 * r.sway * Cosine(m) - 0.9f * p.hips.roll,
          -counter - p.hips.yaw);
  p.Head(-0.85f * r.lean - go_ * Cosine(2 * m + 0.1f), -0.1f * p.hips.roll, 0.95f * counter);  // the gaze stays ahead
  p.Trunk(style_.bend, 0, 0);
  // The head takes back the style's bend, so nod counts from upright: walk_tired bends 13 and nods
  // 14, which leaves 1 for the head.
  p.Head(style_.nod - style_.bend, 0, 0);

  for (int side = 0; side < 2; ++side) {
    const float sign = side ? 1.0f : -1.0f, a = sign * Cosine(phase - 0.03f);
    // The arm hangs, swung forward by f and held out by o.
    float f = r.armCenter + r.arm * a - 0.4f * r.lean + (side ? 3 * go_ : 0),
          o = 10 + 11 * run_ + 2 * std::abs(a) + style_.out;
    Vector3 way3{std::sin(o * ToRadians), -std::cos(o * ToRadians) * std::cos(f * ToRadians),
                 std::cos(o * ToRadians) * std::sin(f * ToRadians)};
    // Splits the angle from straight out sideways into up and forward. With f = 0 and o = 10 it is
    // 80, all downward: ArmUp gets -80 degrees, ArmForward 0. o must stay below 90, where level
    // would vanish.
    float angle = std::acos(way3.x) * ToDegrees, level = std::hypot(way3.y, way3.z);
    auto set = [&](int muscle, float degrees) {
      size_t at = static_cast<size_t>((side ? MuscleAt::RightArm : MuscleAt::LeftArm) + muscle);
      p.muscles[at] = (degrees - Muscles()[at].rest) / Muscles()[at].unit;
    };
    set(ArmUp, angle * way3.y / level);
    set(ArmForward, angle * way3.z / level);
    set(ArmTurnIn, run_ * (2 + 18 * std::max(a, 0.0f) - 10 * std::max(-a, 0.0f)) - f);
    set(ElbowBend, std::max(12.0f, r.elbow + (10 + 3 * run_) * go_ * sign * Cosine(phase - 0.09f) + (side ? 0 : 4.0f)));
    p.Arm(side, ShoulderUp) = 0.05f * run_ + 0.04f * go_ * a;
    p.Arm(side, ShoulderForward) = 0.012f * go_ * r.arm * a;
    p.Arm(side, ForearmTurnIn) = -0.25f * run_;
    p.Arm(side, HandBend) = -0.08f * go_ * sign * Cosine(phase - 0.17f);
    HoldHand(p, side, HandShape::Curl, 0.35f + 0.65f * run_);
  }
  return p;
}
