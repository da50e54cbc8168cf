/*
 * Builds a body from functions that take a place and give a rough distance in metres to a solid,
 * negative inside. The constructor settles the look and derives sizes from it, then places the
 * joints and grows the hair; afterwards the solids only read that state. Limbs and most clothes
 * are described on the left side and mirrored, while head, hair, cap and beard are worked out at
 * natural size and scaled about the neck. The smaller of two distances unites solids, the greater
 * one cuts, and Any unites the solids that are worn.
 */
#include "content/people/PersonShape.h"

using namespace Field;

namespace {

using enum HumanBone;

// Folds the right half onto the left, so that a solid described once at positive x appears on both
// sides.
Vector3 Left(Vector3 p) { return {std::abs(p.x), p.y, p.z}; }

// The height at which hair begins: nape, ear, forehead.
float Hairline(float z) { return 1.50f + 0.08f * Step(-0.055f, -0.005f, z) + 0.08f * Step(0.034f, 0.078f, z); }

// Azimuth 0 looks ahead and 90 to the figure's left; elevation rises from the middle of the skull.
// The half axes grow by out: angles 0 and 0 give z = -0.006 + 0.122 = 0.116 on the skull itself.
Vector3 OnSkull(float azimuth, float elevation, float out = 0) {
  float a = azimuth * ToRadians, e = elevation * ToRadians;
  Vector3 size = PersonShape::SkullSize + Vector3{out, out, out};
  return PersonShape::Skull + size * Vector3{std::sin(a) * std::cos(e), std::sin(e), std::cos(a) * std::cos(e)};
}

}  // namespace

// Left hand, without armOut, so callers shift x themselves. The order counts: PlaceJoints and
// ShareArm number the finger bones by it, three to a finger.
const std::array<PersonShape::Finger, 4>& PersonShape::Fingers() {
  static const auto fingers = [] {
    std::array<Finger, 4> made;
    constexpr float x[] = {0.700f, 0.705f, 0.701f, 0.693f}, z[] = {0.0375f, 0.0125f, -0.0125f, -0.0365f};
    constexpr float length[] = {0.066f, 0.073f, 0.067f, 0.054f}, spread[] = {0.010f, 0.003f, -0.004f, -0.011f};
    constexpr float radius[] = {0.0112f, 0.0115f, 0.0110f, 0.0100f};
    // The first finger runs from (0.700, 1.298, 0.0255) to (0.766, 1.298, 0.0355): it points
    // outwards and fans a little ahead.
    for (size_t i = 0; i < 4; ++i) {
      Vector3 root{x[i], 1.298f, -0.012f + z[i]};
      made[i] = {root, root + Vector3{length[i], 0, spread[i]}, radius[i]};
    }
    return made;
  }();
  return fingers;
}

const std::array<Vector3, 3>& PersonShape::Thumb() {
  static const std::array<Vector3, 3> thumb{
      {{0.635f, 1.292f, 0.010f}, {0.664f, 1.288f, 0.038f}, {0.692f, 1.286f, 0.054f}}};
  return thumb;
}

// Members are initialised in the order of their declaration, so look is ready when FeaturesOf
// reads it. The body must then set headScale, armOut and legOut before PlaceJoints uses them.
PersonShape::PersonShape(const PersonLook& chosen) : look(chosen.Sound()), features_(FeaturesOf(look)) {
  constexpr float large[] = {1.24f, 1.17f, 1.17f};  // children's are
  // At 1.75 m the table's value holds. At 1.40 m the ratio is 0.8, and the first entry grows from
  // 1.24 to about 1.39.
  headScale = large[look.age] * std::pow(look.height / 1.75f, -0.5f);
  // The unfitted height is the neck at 1.372 plus the scaled head above it; 0.353 is the way from
  // Neck to the top of Skull, 1.604 + 0.121 - 1.372. With a headScale of 1.24 that makes 1.810, so
  // a height of 1.75 gives a fit of about 0.967.
  fit = look.height / (1.372f + 0.353f * headScale);
  trunk_ = 1 + 0.25f * look.build;
  arms_ = 1 + 0.22f * look.build;
  legs_ = 1 + 0.19f * look.build;  // broader ones would grow together
  armOut = 0.020f * look.shoulders;
  legOut = 0.009f * look.hips;
  PlaceJoints();
  GrowHair();
}

// Joints lie in the same unfitted axes as the solids, so a limb moved there by armOut or legOut
// has to be moved here too, and the gates in WeightsAt repeat several of these places.
void PersonShape::PlaceJoints() {
  auto set = [&](HumanBone bone, Vector3 place) { joints_[static_cast<size_t>(bone)] = place; };
  set(Hips, {0, 0.930f, 0});
  set(Spine, {0, 1.010f, -0.004f});
  set(Chest, {0, 1.110f, -0.008f});
  set(UpperChest, {0, 1.220f, -0.012f});
  set(HumanBone::Neck, Neck);
  set(HumanBone::Head, FromHead({0, 1.440f, -0.004f}));
  set(Jaw, FromHead({0, 1.505f, 0.020f}));
  // The index arithmetic needs each right bone of these pairs to follow directly on its left one
  // in HumanBone.
  for (int side = 0; side < 2; ++side) {
    auto pair = [&](HumanBone left, Vector3 place, float out) {
      // The shift is added before the sign, so both sides move outwards.
      place.x = (place.x + out) * (side ? -1.0f : 1.0f);
      joints_[static_cast<size_t>(left) + static_cast<size_t>(side)] = place;
    };
    pair(LeftEye, FromHead({0.0292f, 1.5518f, 0.0508f}), 0);
    pair(LeftShoulder, {0.028f, 1.312f, -0.008f}, 0);
    pair(LeftUpperArm, {0.150f, 1.298f, -0.012f}, armOut);
    pair(LeftLowerArm, {0.385f, 1.298f, -0.016f}, armOut);
    pair(LeftHand, {0.615f, 1.298f, -0.012f}, armOut);
    pair(LeftUpperLeg, {0.083f, 0.885f, 0}, legOut);
    pair(LeftLowerLeg, {0.087f, 0.485f, 0.004f}, legOut);
    pair(LeftFoot, {0.089f, 0.095f, -0.018f}, legOut);
    pair(LeftToes, {0.097f, 0.030f, 0.085f}, legOut);
    // From here the counter walks through fifteen bones in a row: three of the thumb, then three
    // for each of the four fingers.
    int bone = static_cast<int>(side ? RightThumbProximal : LeftThumbProximal);
    auto finger = [&](Vector3 place) {
      place.x = (place.x + armOut) * (side ? -1.0f : 1.0f);
      joints_[static_cast<size_t>(bone++)] = place;
    };
    for (Vector3 place : Thumb()) finger(place);
    for (const Finger& one : Fingers()) {
      // Shares of the finger's length, the same as the gates in ShareArm. The first finger's
      // second joint lies at x = 0.700 + 0.42 * 0.066, about 0.728, before armOut.
      for (float share : {0.0f, 0.42f, 0.72f}) finger(Lerp(one.root, one.tip, share));
    }
  }
}

// Lays out locks or curls once, at the head's natural size, for NaturalHair to read at every
// sample. Styles without a branch here leave both lists empty.
void PersonShape::GrowHair() {
  // The angles are three pairs of azimuth and elevation: root, middle and tip. Only the middle is
  // lifted off the skull, so a lock arches and both its ends sink in.
  auto lock = [&](std::array<float, 6> angles, Vector3 radii, float out = 0.010f) {
    locks_.push_back(
        {{OnSkull(angles[0], angles[1]), OnSkull(angles[2], angles[3], out), OnSkull(angles[4], angles[5])},
         {radii.x, radii.y, radii.z}});
  };
  if (look.cap) return;
  if (look.hair == PersonLook::Sweep) {
    lock({36, 60, 0, 41, -56, 17}, {0.030f, 0.034f, 0.013f});
    lock({34, 72, -14, 58, -66, 31}, {0.032f, 0.034f, 0.016f});
    lock({36, 50, -6, 27, -54, 4}, {0.022f, 0.025f, 0.010f});
    lock({30, 80, -50, 72, -92, 44}, {0.030f, 0.030f, 0.016f});
    lock({32, 68, 56, 55, 78, 32}, {0.024f, 0.032f, 0.013f});
    lock({30, 76, 62, 60, 100, 38}, {0.022f, 0.028f, 0.014f});
  } else if (look.hair == PersonLook::Bob) {
    // Seven locks fan out from -51 to 51 degrees, the outer ones hanging lower. For i = 3 the tip
    // is at azimuth 51 and elevation 14 - 9 = 5.
    for (int i = -3; i <= 3; ++i) {
      float a = 17.0f * static_cast<float>(i), end = 14 - 3 * std::abs(static_cast<float>(i));
      // Close to the head, or one sees a corner from behind where the fringe begins.
      lock({0.6f * a, 58, 0.85f * a, 36, a, end}, {0.010f, 0.014f, 0.012f}, 0);
    }
  } else if (look.hair == PersonLook::Curls) {
    for (int i = 0; i < 90; ++i) {
      // Equal steps in y spread the curls evenly over the ball, and the constant turn keeps them
      // from lining up. Half steps keep y within 89/90 of the middle, so the root is never taken
      // of a negative number.
      float y = 1 - static_cast<float>(2 * i + 1) / 90, turn = 2.4f * static_cast<float>(i), r = std::sqrt(1 - y * y);
      Vector3 place =
          Skull + (SkullSize + Vector3{0.02f, 0.02f, 0.02f}) * Vector3{r * std::sin(turn), y, r * std::cos(turn)};
      // The remainder runs through 0, 2, 4, 1, 3, so neighbouring curls differ in radius, between
      // 0.026 and 0.034.
      float radius = 0.026f + 0.008f * static_cast<float>(i * 7 % 5) / 4;
      // The places cover the whole skull; those below the hairline would lie on face and neck.
      if (place.y > Hairline(place.z) + 0.012f) curls_.push_back({place.x, place.y, place.z, radius});
    }
  }
}

// What parts one head from another: all of it below the eyes, so that every hair fits every head.
PersonShape::Features PersonShape::FeaturesOf(const PersonLook& look) {
  // Fields that a row doesn't name keep their defaults from the struct, such as 1 for the shares
  // and 0 for the jowl.
  static constexpr Features heads[] = {
      {.jaw = 0.099f, .cheek = {0.054f, 1.507f}, .full = 0.050f, .chin = {1.463f, 0.030f}},
      {.jaw = 0.087f, .cheek = {0.045f, 1.500f}, .full = 0.041f, .chin = {1.443f, 0.031f}},
      {.jaw = 0.105f, .cheek = {0.061f, 1.484f}, .full = 0.043f, .chin = {1.455f, 0.044f}},
      {.jaw = 0.094f, .cheek = {0.058f, 1.518f}, .full = 0.043f, .chin = {1.454f, 0.026f}}};
  Features made = heads[look.head];
  constexpr float smiles[] = {0.20f, 0.13f, 0.09f, 0.17f};  // a hint, so that one sees who does smile
  made.smile = smiles[look.head];
  constexpr struct {
    Vector2 shape;
    float slant;
  } eyes[] = {{{1, 1}, 0}, {{1.10f, 0.80f}, 0.12f}, {{0.85f, 0.84f}, 0}, {{1.03f, 0.88f}, -0.12f}};
  made.eyeShape = eyes[look.eyes].shape;
  made.eyeSlant = eyes[look.eyes].slant;
  constexpr struct {
    Vector3 size;
    float at, bridge;
  } noses[] = {{{0.0150f, 0.0125f, 0.0160f}, 1.528f, 0},
               {{0.0130f, 0.0135f, 0.0165f}, 1.526f, 0.0060f},
               {{0.0205f, 0.0130f, 0.0155f}, 1.526f, 0},
               {{0.0120f, 0.0115f, 0.0200f}, 1.534f, 0}};
  made.noseSize = noses[look.nose].size;
  made.noseAt = noses[look.nose].at;
  made.bridge = noses[look.nose].bridge;
  constexpr struct {
    Vector3 above;
    float width;
  } brows[] = {{{0.039f, 0.043f, 0.032f}, 0.0046f},
               {{0.040f, 0.041f, 0.036f}, 0.0044f},
               {{0.039f, 0.043f, 0.033f}, 0.0066f},
               {{0.043f, 0.049f, 0.036f}, 0.0036f}};
  made.brow = brows[look.brows].above;
  made.browWidth = brows[look.brows].width;
  const bool fine = look.hair == PersonLook::Bob || look.hair == PersonLook::Bun;
  made.lash = fine ? 0.0080f : 0.0035f;
  if (fine) made.browWidth *= 0.75f;
  // Ages build on each other: the oldest passes through the changes for the grown as well. Plain
  // assignments there replace the earlier value, while sums add up: the first head's chin goes
  // from 1.463 to 1.455 and then to 1.467.
  if (look.age == PersonLook::Young) return made;
  // The face below the eyes grows, the eyes don't.
  made.nose = 1.2f;
  // The greater value wins, so a nose that already has a stronger bridge would keep it; the second
  // nose rises from 0.006 to 0.0085.
  made.bridge = std::max(made.bridge, 0.0085f);
  made.eyes = 0.84f;
  made.open = 0.9f;
  made.full -= 0.006f;
  made.chin.x -= 0.008f;
  if (look.age == PersonLook::Grown) return made;
  made.nose = 1.42f;
  made.bridge = 0.010f;
  made.ears = 1.2f;
  made.eyes = 0.78f;
  made.open = 0.74f;
  made.cheek.y -= 0.008f;  // they sink
  made.jowl = 0.030f;
  made.chin.x += 0.012f;  // between cheeks that hang, a long chin would stand out like a lump
  made.jaw += 0.006f;
  return made;
}

// The order of the steps shapes the result: a cut takes away only what was joined before it. The
// eye hollows come before the nose, which therefore stays whole, and the ear is hollowed after it
// was added.
float PersonShape::NaturalHead(Vector3 p) const {
  p = Left(p);
  const Features& is = features_;
  float f = Ellipsoid(p, Skull, SkullSize);
  f = Join(f, Ellipsoid(p, {0, 1.538f, 0.016f}, {is.jaw, 0.096f, 0.099f}), 0.06f);
  f = Join(f, Ball(p, {is.cheek.x, is.cheek.y, 0.050f}, is.full), 0.045f);
  f = Join(f, Ball(p, {0, is.chin.x, 0.064f}, is.chin.y), 0.055f);
  f = Without(f, Ellipsoid(p, {0.047f, 1.555f, 0.140f}, {0.030f, 0.032f, 0.024f}), 0.022f);
  if (is.jowl > 0) f = Join(f, Ball(p, {0.050f, 1.474f, 0.058f}, is.jowl), 0.03f);
  f = Join(f, Ellipsoid(p, {0, is.noseAt, 0.119f}, is.noseSize * is.nose), 0.014f);
  if (is.bridge > 0)
    f = Join(f, Capsule(p, {0, 1.566f, 0.103f}, {0, 1.532f, 0.118f}, is.bridge * 0.8f, is.bridge), 0.02f);
  f = Join(f, Ellipsoid(p, {0.119f, 1.548f, -0.010f}, Vector3{0.014f, 0.033f * is.ears, 0.024f}), 0.012f);
  f = Without(f, Ellipsoid(p, {0.133f, 1.550f, -0.004f}, {0.010f, 0.021f, 0.014f}), 0.008f);
  return Join(f, Capsule(p, {0, 1.33f, -0.024f}, {0, 1.47f, -0.014f}, 0.046f, 0.041f), 0.03f);
}

// Dividing places by headScale shrinks distances too, so the result is multiplied back. At a scale
// of 1.24, 0.010 at natural size is 0.0124 in the figure.
float PersonShape::Head(Vector3 p) const { return headScale * NaturalHead(ToHead(p)); }

// Takes the place unmirrored, because the swept locks differ from left to right.
float PersonShape::NaturalHair(Vector3 p) const {
  const bool thin = look.cap || look.hair == PersonLook::Bun || look.hair == PersonLook::Short;
  Vector3 out = thin ? Vector3{0.009f, 0.010f, 0.010f} : Vector3{0.012f, 0.016f, 0.016f};
  float f = Ellipsoid(p, Skull, SkullSize + out);
  // The second solid is everything below the hairline, since its value is negative there. A bob
  // hangs lower than that and gets an opening for the face instead.
  if (look.cap || look.hair != PersonLook::Bob) f = Without(f, p.y - Hairline(p.z), 0.012f);
  if (look.cap) return f;
  if (look.hair == PersonLook::Bob) {
    f = Join(f, Ellipsoid(p, {0, 1.545f, -0.02f}, {0.14f, 0.12f, 0.12f}), 0.05f);
    f = Without(f, Ellipsoid(p, {0, 1.52f, 0.128f}, {0.094f, 0.116f, 0.108f}), 0.010f);
  }
  if (!locks_.empty()) {
    // A metre away stands for nothing yet. Locks are blended with each other first and with the
    // rest of the hair afterwards, so the grooves between them can be narrower than the seam to
    // the head.
    float hair = 1;
    for (const Lock& lock : locks_) {
      // Both capsules share the middle point and its radius, so the plain minimum leaves no step
      // between them.
      float one = std::min(Capsule(p, lock.points[0], lock.points[1], lock.radii[0], lock.radii[1]),
                           Capsule(p, lock.points[1], lock.points[2], lock.radii[1], lock.radii[2]));
      hair = Join(hair, one, 0.008f);
    }
    f = Join(f, hair, 0.014f);
  }
  for (Vector4 curl : curls_) f = Join(f, Ball(p, {curl.x, curl.y, curl.z}, curl.w), 0.010f);
  if (look.hair == PersonLook::Bun) f = Join(f, Ball(p, {0, 1.742f, -0.078f}, 0.050f), 0.012f);
  return f;
}

float PersonShape::Hair(Vector3 p) const { return headScale * NaturalHair(ToHead(p)); }

// Without a cap the answer is 1, far outside, so that an absent thing drops out of a minimum.
// Skirt and Beard do the same.
float PersonShape::Cap(Vector3 p) const {
  if (!look.cap) return 1;
  p = ToHead(p);
  return headScale * std::max(Ellipsoid(p, Skull, SkullSize + Vector3{0.020f, 0.026f, 0.024f}), 1.636f - p.y);
}

// A layer over the skin, which sinks into it where no beard grows.
float PersonShape::Beard(Vector3 p) const {
  if (look.beard == PersonLook::Shaven) return 1;
  p = ToHead(Left(p));
  // Above the lips it hangs down at both ends.
  const float arch = 1.502f - 0.010f * Step(0.018f, 0.048f, p.x), thick = Lerp(0.0065f, 0.004f, p.x / 0.048f);
  // Three gates multiplied: far enough ahead, near enough to the middle, and close to the arch.
  // Where the first edge of a Step is the greater one, the gate closes as the value rises.
  float grows = Step(0.030f, 0.055f, p.z) * Step(0.054f, 0.044f, p.x) *
                Step(thick + 0.002f, thick - 0.002f, std::abs(p.y - arch));
  if (look.beard == PersonLook::Full) {
    // The upper edge climbs from 1.476 at the chin to 1.585 before the ears. Around the lips an
    // ellipse stays bare: at x = 0 and y = 1.470 its measure is 0.018 / 0.015 = 1.2, where the
    // beard is full again.
    const float top = 1.476f + 0.075f * Step(0.034f, 0.105f, p.x) + 0.034f * Step(0.098f, 0.112f, p.x),
                lips = std::hypot(p.x / 0.042f, (p.y - 1.488f) / 0.015f);
    const float back = 0.016f + 0.020f * Step(1.480f, 1.440f, p.y);  // free of ears and neck
    // The greater of both, so the moustache survives within the space left bare around the lips.
    grows = std::max(grows, Step(back - 0.008f, back + 0.008f, p.z) * Step(top + 0.009f, top - 0.009f, p.y) *
                                Step(1.424f, 1.436f, p.y) * Step(0.9f, 1.2f, lips));
  }
  // Where nothing grows the layer lies 5 mm under the skin and is hidden by it; where the beard is
  // full it stands 8.5 mm above.
  return headScale * (NaturalHead(p) - Lerp(-0.005f, 0.0085f, grows));
}

float PersonShape::Stoop(float y) const { return look.age == PersonLook::Old ? 0.050f * Step(1.02f, 1.52f, y) : 0; }

// Taking armOut off after mirroring lets the constants describe an arm at ordinary shoulders, on
// both sides.
float PersonShape::Arm(Vector3 p) const {
  p = Left(p);
  p.x -= armOut;
  constexpr Vector3 shoulder{0.150f, 1.298f, -0.012f}, elbow{0.385f, 1.298f, -0.016f}, wrist{0.615f, 1.298f, -0.012f};
  float arm = Join(Capsule(p, shoulder, elbow, 0.046f * arms_, 0.0395f * arms_),
                   Capsule(p, elbow, wrist, 0.0395f * arms_, 0.0285f * arms_), 0.006f);
  float hand = Join(Ellipsoid(p, {0.668f, 1.298f, -0.011f}, {0.054f, 0.0195f, 0.046f}),
                    Ellipsoid(p, {0.648f, 1.295f, 0.006f}, {0.034f, 0.0195f, 0.030f}), 0.02f);
  // Fingers are united by a plain minimum so that they stay apart from each other, and only then
  // blended into the palm.
  float fingers = 1;
  for (const Finger& finger : Fingers()) {
    fingers = std::min(fingers, Capsule(p, finger.root, finger.tip, finger.radius * 1.06f, finger.radius * 0.9f));
  }
  hand = Join(hand, fingers, 0.012f);
  const auto& thumb = Thumb();
  hand = Join(hand,
              std::min(Capsule(p, thumb[0], thumb[1], 0.015f, 0.013f), Capsule(p, thumb[1], thumb[2], 0.013f, 0.0105f)),
              0.014f);
  return Join(arm, hand, 0.028f);
}

float PersonShape::WholeTrousers(Vector3 p) const {
  p = Left(p);
  const float t = trunk_;
  // The seat is measured before legOut is taken off and widened by twice that amount instead; the
  // legs below are moved as a whole. Swapping these steps would shift the seat from the middle.
  float seat = Join(Ellipsoid(p, {0, 0.925f, -0.004f}, Vector3{0.140f + 2 * legOut, 0.10f, 0.102f} * t),
                    Ellipsoid(p, {0.060f, 0.875f, -0.042f}, Vector3{0.075f, 0.08f, 0.07f} * t), 0.05f);
  p.x -= legOut;
  float leg =
      Join(Capsule(p, {0.086f, 0.840f, 0.002f}, {0.087f, 0.490f, 0.010f}, 0.086f * legs_, 0.0615f * legs_),
           Capsule(p, {0.087f, 0.490f, 0.010f}, {0.089f, 0.08f, -0.016f}, 0.0615f * legs_, 0.050f * legs_), 0.006f);
  leg = Join(leg, Ellipsoid(p, {0.088f, 0.345f, -0.012f}, Vector3{0.050f, 0.13f, 0.056f} * legs_), 0.05f);
  return Join(seat, leg, 0.04f);
}
// The greater value cuts the legs off at 0.100: at a height of 0.05 the second term is 0.05, which
// is outside.
float PersonShape::Trousers(Vector3 p) const { return std::max(WholeTrousers(p), 0.100f - p.y); }

// It follows the hips, and widens down to the knees. Above the waist it ends gently, or the shirt had a crease there.
float PersonShape::WholeSkirt(Vector3 p) const {
  // Runs from 0 at 0.90 to 1 at 0.45. Halfway down, at 0.675, the half width is 0.160 and the half
  // depth 0.0995, before legOut and build.
  const float down = Clamp01((0.90f - p.y) / 0.45f), above = std::max(p.y - 0.93f, 0.0f);
  const Vector2 wide = Vector2{Lerp(0.150f, 0.170f, down) + 2 * legOut, Lerp(0.108f, 0.091f, down)} * trunk_;
  const float middle = Lerp(-0.008f, 0.006f, down);  // wider in front: who sits doesn't sit on folds
  // The bare ratio has no unit; times the half depth it becomes a length, exact ahead and behind
  // but too short at the sides.
  const float flared = (std::hypot(p.x / wide.x, (p.z - middle) / wide.y) - 1) * wide.y + 0.5f * above;
  return Join(flared, WholeTrousers(p) - 0.007f, 0.03f);
}
float PersonShape::Skirt(Vector3 p) const {
  return look.skirt ? std::max({WholeSkirt(p), p.y - 0.905f, SkirtHem - p.y}) : 1;
}

float PersonShape::WholeShirt(Vector3 p) const {
  const Vector3 side = Left(p);
  // A slight build doesn't hollow the belly. At a build of 0.5 its centre moves ahead from 0.002
  // to 0.011 and its half depth grows from 0.104 to 0.117, before t.
  const float t = trunk_, fat = std::max(look.build, 0.0f);
  float f = Ellipsoid(side, {0, 1.215f, -0.006f}, Vector3{0.150f + armOut, 0.145f, 0.107f} * t);
  f = Join(f, Capsule(side, {0.02f, 1.330f, -0.016f}, {0.132f + armOut, 1.300f, -0.013f}, 0.047f * t, 0.050f * t),
           0.07f);
  f = Join(f, Ellipsoid(side, {0, 1.05f, 0.002f + 0.018f * fat}, Vector3{0.138f, 0.15f, 0.104f + 0.026f * fat} * t),
           0.09f);
  f = Join(f, Ellipsoid(side, {0, 0.915f, -0.002f}, Vector3{0.152f + 2 * legOut, 0.12f, 0.112f} * t), 0.08f);
  Vector3 arm = side;
  arm.x -= armOut;
  constexpr Vector3 shoulder{0.150f, 1.298f, -0.012f}, elbow{0.385f, 1.298f, -0.016f}, wrist{0.615f, 1.298f, -0.012f};
  // Either sleeve reaches further than SleeveEnd, 0.330 against 0.300 and 0.615 against 0.590, so
  // that Shirt cuts a flat opening and not a rounded end.
  float sleeve = LongSleeves() ? std::min(Capsule(arm, shoulder, elbow, 0.058f * arms_, 0.052f * arms_),
                                          Capsule(arm, elbow, wrist, 0.052f * arms_, 0.043f * arms_))
                               : Capsule(arm, shoulder, {0.330f, 1.298f, -0.015f}, 0.057f * arms_, 0.058f * arms_);
  f = Join(f, sleeve, 0.055f);
  // The same capsule as the neck in NaturalHead. The 8 mm are taken off after scaling, so the
  // collar's gap doesn't depend on the size of the head.
  float neck = headScale * Capsule(ToHead(side), {0, 1.33f, -0.024f}, {0, 1.47f, -0.014f}, 0.046f, 0.041f) - 0.008f;
  f = Join(f, neck, 0.028f);
  // The shirt follows what is worn beneath it at a gap of 11 mm. Higher up there is nothing to
  // follow: at an ordinary build the seat ends near 1.025.
  if (p.y < 1.1f) f = Join(f, (look.skirt ? WholeSkirt(p) : WholeTrousers(p)) - 0.011f, 0.03f);
  return f;
}
float PersonShape::Shirt(Vector3 p) const {
  float f = std::max(WholeShirt(p), std::abs(p.x) - SleeveEnd());
  return std::max({f, Dot(p - Collar, CollarWay()), 0.872f - p.y});
}

float PersonShape::Shoe(Vector3 p) const {
  p = Left(p);
  p.x -= legOut;
  float f = Capsule(p, {0.089f, 0.068f, -0.050f}, {0.095f, 0.054f, 0.075f}, 0.045f, 0.045f);
  f = Join(f, Ellipsoid(p, {0.099f, 0.051f, 0.106f}, {0.054f, 0.045f, 0.066f}), 0.03f);
  f = Join(f, Capsule(p, {0.089f, 0.07f, -0.028f}, {0.089f, 0.125f, -0.020f}, 0.044f, 0.046f), 0.03f);
  return std::max(f, 0.022f - p.y);
}

// The bounds save work where arms and head can't be near. Beyond them the value ignores those
// solids, so far from the body it can be larger than the true distance.
float PersonShape::Any(Vector3 p) const {
  float f = std::min({Trousers(p), Skirt(p), Shirt(p), Shoe(p)});
  if (std::abs(p.x) > 0.1f && p.y > 1.1f && p.y < 1.45f) f = std::min(f, Arm(p));
  if (p.y > 1.2f) f = std::min({f, Head(p), Hair(p), Cap(p)});
  return f;
}
