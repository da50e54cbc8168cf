/*
 * Finds out which display pixels show a given direction, and builds tables for a flat view from
 * that. Sample turns a place in the flat view into a direction, sends it through both eyes'
 * Project and weighs the pixels by their distance from the visible rim. Build samples a coarse
 * grid to find the crop, which FillLookup needs for its coordinates; LensSeam looks in each row
 * for the stretch that both eyes see. A Turn is made once for each pass and then only read, so the
 * workers can share it.
 */
#include "headsets/pictures/HeadsetLens.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "base/Workers.h"
#include "headsets/ArgumentError.h"

namespace Quelt::HeadsetHub {

namespace {

constexpr double Radians = std::numbers::pi / 180;

// As std::hypot, which takes care of numbers that no picture has, and four times as long.
double Length(double x, double y) { return std::sqrt(x * x + y * y); }

}  // namespace

// Each eye counts pixels from the left of its own half, and two halves of 2064 make the 4128.
// Rotation is stored row by row, as Project multiplies it. The 72 EdgeRadii are distances in
// pixels from EdgeCx and EdgeCy, 5 degrees apart, beginning to the right and going
// counterclockwise, as Inside reads them.
const HeadsetLens HeadsetLens::Quest3{
    .DisplayWidth = 4128,
    .DisplayHeight = 2208,
    .Left = {.Cx = 1189.62,
             .Cy = 1099.51,
             .Scale = 1451.41,
             .Aspect = 0.99767,
             .K1 = -0.14373,
             .K2 = 0.02884,
             .K3 = -0.03649,
             .Rotation = {0.932721, -0.358208, -0.041458, 0.360566, 0.928006, 0.093789, 0.004877, -0.102428, 0.994728},
             .EdgeCx = 1079.2,
             .EdgeCy = 1133.4,
             .EdgeRadii = {980,  984,  996,  1016, 1038, 1044, 1048, 1058, 1074, 1092, 1114, 1140, 1170, 1204, 1204,
                           1170, 1148, 1134, 1130, 1134, 1126, 1116, 1108, 1104, 1102, 1104, 1110, 1118, 1130, 1144,
                           1166, 1186, 1144, 1114, 1092, 1080, 1076, 1080, 1080, 1076, 1074, 1072, 1072, 1074, 1082,
                           1092, 1104, 1120, 1142, 1166, 1140, 1110, 1088, 1076, 1072, 1076, 1088, 1104, 1108, 1114,
                           1124, 1138, 1154, 1176, 1200, 1196, 1132, 1082, 1042, 1014, 996,  984},
             .HalfWidth = 2064,
             .Height = 2208},
    .Right = {.Cx = 866.7,
              .Cy = 1091.11,
              .Scale = 1451.83,
              .Aspect = 0.99624,
              .K1 = -0.12726,
              .K2 = -0.02019,
              .K3 = 0.00679,
              .Rotation = {0.931193, 0.362926, 0.034115, -0.364513, 0.926281, 0.095567, 0.003084, -0.101427, 0.994838},
              .EdgeCx = 983.7,
              .EdgeCy = 1128.5,
              .EdgeRadii = {1076, 1080, 1092, 1114, 1146, 1188, 1158, 1138, 1124, 1112, 1106, 1100, 1100, 1100, 1106,
                            1114, 1126, 1130, 1126, 1130, 1142, 1166, 1198, 1206, 1174, 1144, 1118, 1096, 1078, 1064,
                            1056, 1050, 1042, 1014, 994,  984,  980,  982,  994,  1014, 1042, 1080, 1130, 1194, 1200,
                            1176, 1156, 1138, 1126, 1116, 1110, 1106, 1094, 1080, 1076, 1080, 1094, 1114, 1146, 1160,
                            1134, 1112, 1096, 1082, 1074, 1068, 1064, 1064, 1066, 1070, 1074, 1080},
              .HalfWidth = 2064,
              .Height = 2208}};

// The numbers hold for exactly this display size. Any other gives null, which Build answers with
// nullopt.
const HeadsetLens* HeadsetLens::For(int displayWidth, int displayHeight) {
  const bool known = displayWidth == Quest3.DisplayWidth && displayHeight == Quest3.DisplayHeight;
  return known ? &Quest3 : nullptr;
}

// Turns the direction (x right, y up, z ahead) into the lens's own axes and measures its angle to
// the lens's axis. The polynomial makes a distance from the centre of that angle. If the answer is
// false, px and py are 0 and mean nothing.
bool EyeLens::Project(double x, double y, double z, double& px, double& py) const {
  px = py = 0;
  const auto& r = Rotation;
  const double dx = r[0] * x + r[1] * y + r[2] * z, dy = r[3] * x + r[4] * y + r[5] * z,
               dz = r[6] * x + r[7] * y + r[8] * z;
  const double length = std::sqrt(dx * dx + dy * dy + dz * dz);
  // A cosine of 0.05 is about 87 degrees off the axis. The first test keeps a zero direction from
  // dividing by zero.
  if (length == 0 || dz / length < 0.05) return false;
  // Rounding can push the cosine just above 1, where acos gives no number. The check that follows
  // is the slope of the polynomial below, which must stay positive; for the left eye of Quest3 it
  // ends at about 67 degrees.
  const double angle = std::acos(std::min(1.0, dz / length)), square = angle * angle;
  // Further out the polynomial turns back: it would show the rim a second time.
  if (1 + square * (3 * K1 + square * (5 * K2 + square * 7 * K3)) <= 0) return false;
  const double away = Scale * angle * (1 + square * (K1 + square * (K2 + square * K3)));
  const double across = Length(dx, dy);
  // Straight ahead there is no direction to go in, so the centre itself is the answer.
  px = Cx + (across > 0 ? away * dx / across : 0);
  // Minus, because y points up and pixel rows count down.
  py = Cy - (across > 0 ? away * Aspect * dy / across : 0);
  return true;
}

// Tells in pixels how far a place lies within the visible rim; negative is outside. Beyond the
// eye's half of the display, the distance to that half counts instead.
double EyeLens::Inside(double px, double py) const {
  const double border = std::min({px, HalfWidth - 1 - px, py, Height - 1 - py});
  if (border < 0) return border;
  const double dx = px - EdgeCx, dy = EdgeCy - py;
  double angle = std::atan2(dy, dx);
  if (angle < 0) angle += 2 * std::numbers::pi;
  // At 92.5 degrees the place is 18.5 of 72, so radii 18 and 19 count half each: 1130 and 1134
  // give 1132 for the left eye of Quest3.
  const double place = angle / (2 * std::numbers::pi) * static_cast<double>(EdgeRadii.size());
  const double share = place - std::floor(place);
  // The remainder joins the last radius to the first, and catches an angle that rounding has
  // brought to a full turn.
  const size_t i = static_cast<size_t>(place) % EdgeRadii.size();
  const double radius = (1 - share) * EdgeRadii[i] + share * EdgeRadii[(i + 1) % EdgeRadii.size()];
  return radius - Length(dx, dy);
}

// ---- the flat view

struct LensView::Turn {
  // Worked out ahead, because Sample runs for every pixel and these don't change within a view.
  double tanX, tanY, cosPitch, sinPitch, cosYaw, sinYaw;
  struct Edge {
    int least, most;  // of its radii
    explicit Edge(const EyeLens& eye) : least(std::ranges::min(eye.EdgeRadii)), most(std::ranges::max(eye.EdgeRadii)) {}
    // How much an eye counts there, mostly without looking up the radius for the angle.
    double Weight(const EyeLens& eye, double px, double py) const {
      if (px >= 0 && py >= 0 && px <= eye.HalfWidth - 1 && py <= eye.Height - 1) {
        const double away = Length(px - eye.EdgeCx, py - eye.EdgeCy);
        // An interpolated radius lies between `least` and `most`. Nearer than least - Ramp the
        // result is therefore 1 at any angle, and from `most` on it is 0; only the ring between
        // needs Inside with its atan2.
        if (away <= least - Ramp) return 1;
        if (away >= most) return 0;
      }
      return std::clamp(eye.Inside(px, py) / Ramp, 0.0, 1.0);
    }
  } left, right;
  explicit Turn(const LensView& view)
      : tanX(std::tan(view.HFov * Radians / 2)),
        tanY(std::tan(view.VFov * Radians / 2)),
        cosPitch(std::cos(view.Pitch * Radians)),
        sinPitch(std::sin(view.Pitch * Radians)),
        cosYaw(std::cos(view.Yaw * Radians)),
        sinYaw(std::sin(view.Yaw * Radians)),
        left(view.Lens->Left),
        right(view.Lens->Right) {}
};

// Width by height of an undistorted picture: 90 by 64 degrees give 1 / 0.625, about 1.6.
float LensView::Aspect() const {
  return static_cast<float>(std::tan(HFov * Radians / 2) / std::tan(VFov * Radians / 2));
}

// Makes a new Turn each time, so loops call the other one.
LensView::Spot LensView::Sample(double u, double v) const { return Sample(Turn(*this), u, v); }

LensView::Spot LensView::Sample(const Turn& turn, double u, double v) const {
  // u goes from left to right and v from top to bottom, so the middle, 0.5 and 0.5, looks straight
  // along the view.
  const double x = (2 * u - 1) * turn.tanX, y = (1 - 2 * v) * turn.tanY;
  // Pitch comes first, then yaw about the upright axis, which keeps upright things upright. A
  // positive pitch looks up, a positive yaw to the right.
  const double up = y * turn.cosPitch + turn.sinPitch, ahead = turn.cosPitch - y * turn.sinPitch;
  const double right = x * turn.cosYaw + ahead * turn.sinYaw, far = ahead * turn.cosYaw - x * turn.sinYaw;
  Spot spot{};
  if (Lens->Left.Project(right, up, far, spot.LeftX, spot.LeftY)) {
    spot.LeftWeight = turn.left.Weight(Lens->Left, spot.LeftX, spot.LeftY);
  }
  // Project stands first, so the right place is filled in even with OneEye, while its weight stays
  // 0.
  if (Lens->Right.Project(right, up, far, spot.RightX, spot.RightY) && !OneEye) {
    spot.RightWeight = turn.right.Weight(Lens->Right, spot.RightX, spot.RightY);
  }
  // From the eye's half to the whole display: 866.7 becomes 2930.7 on Quest3. A weight of 0 marks
  // a place that must not be used.
  spot.RightX += Lens->Left.HalfWidth;
  return spot;
}

std::optional<LensView> LensView::Build(const HeadsetLens* lens, double hFov, double vFov, double yaw, double pitch,
                                        bool oneEye) {
  if (!lens) return std::nullopt;
  LensView view;
  view.Lens = lens;
  view.HFov = hFov;
  view.VFov = vFov;
  view.Yaw = yaw;
  view.Pitch = pitch;
  view.OneEye = oneEye;
  // A coarse grid is enough to find the bounds; the margin added below covers what lies between
  // its points.
  constexpr int Columns = 192, Rows = 128;
  // Places with a weight have coordinates of at least 0, so a highX still below 0 means that
  // nothing was seen.
  double lowX = 1e9, lowY = 1e9, highX = -1, highY = -1;
  const auto include = [&](double x, double y, double weight) {
    if (weight <= 0) return;
    lowX = std::min(lowX, x);
    lowY = std::min(lowY, y);
    highX = std::max(highX, x);
    highY = std::max(highY, y);
  };
  const Turn turn(view);
  for (int row = 0; row < Rows; ++row) {
    for (int column = 0; column < Columns; ++column) {
      const Spot spot = view.Sample(turn, (column + 0.5) / Columns, (row + 0.5) / Rows);
      include(spot.LeftX, spot.LeftY, spot.LeftWeight);
      include(spot.RightX, spot.RightY, spot.RightWeight);
    }
  }
  if (highX < 0) return view;
  // Start and size are rounded down to multiples of 8. A lowest x of 215.3 gives 199 and then 192.
  // A highest of 1900.7 gives 1917, so the width is 1725, rounded to 1720, and the crop ends at
  // 1912.
  const auto from = [](double low) { return std::max(static_cast<int>(low) - 16, 0) / 8 * 8; };
  const auto to = [](double high, int most) { return std::min(static_cast<int>(high) + 17, most); };
  const int x = from(lowX), y = from(lowY);
  view.Crop = {(to(highX, lens->DisplayWidth) - x) / 8 * 8, (to(highY, lens->DisplayHeight) - y) / 8 * 8, x, y};
  return view;
}

// Takes four numbers in `uv` and two in `weights` for each pixel; larger buffers are fine, smaller
// ones throw before anything is written.
void LensView::FillLookup(int width, int height, std::span<float> uv, std::span<float> weights) const {
  const size_t pixels = static_cast<size_t>(std::max(width, 0)) * static_cast<size_t>(std::max(height, 0));
  if (uv.size() < pixels * 4 || weights.size() < pixels * 2) throw ArgumentError("lookup too small", "uv");
  const Turn turn(*this);
  constexpr int Strip = 16;  // rows
  // Rounded up, so that 40 rows make three strips, the last with 8 rows. No two strips write the
  // same rows, so they need no lock.
  Workers::Each(static_cast<size_t>((height + Strip - 1) / Strip), [&](size_t strip) {
    const int first = static_cast<int>(strip) * Strip;
    for (int row = first; row < std::min(first + Strip, height); ++row) {
      // Lowest row first: of 720 rows, the top one goes to row 719 of the lookup.
      size_t at = static_cast<size_t>(height - 1 - row) * static_cast<size_t>(width);
      for (int column = 0; column < width; ++column, ++at) {
        const Spot spot = Sample(turn, (column + 0.5) / width, (row + 0.5) / height);
        // As a share of the crop, so the lookup fits a picture of it in any size. Where the weight
        // is 0, the numbers may lie outside 0 to 1.
        uv[4 * at] = static_cast<float>((spot.LeftX - Crop.X) / Crop.Width);
        uv[4 * at + 1] = static_cast<float>((spot.LeftY - Crop.Y) / Crop.Height);
        uv[4 * at + 2] = static_cast<float>((spot.RightX - Crop.X) / Crop.Width);
        uv[4 * at + 3] = static_cast<float>((spot.RightY - Crop.Y) / Crop.Height);
        weights[2 * at] = static_cast<float>(spot.LeftWeight);
        weights[2 * at + 1] = static_cast<float>(spot.RightWeight);
      }
    }
  });
}

// A row in which no column has both eyes at full weight keeps 1, the right edge, so the left eye
// has precedence there.
LensSeam::LensSeam(const LensView& view, int rows, int columns) : seam_(static_cast<size_t>(std::max(rows, 0)), 1.0f) {
  const LensView::Turn turn(view);
  Workers::Each(seam_.size(), [&](size_t row) {
    int first = -1, last = -1;
    for (int column = 0; column < columns; ++column) {
      const LensView::Spot spot = view.Sample(turn, (column + 0.5) / columns, (static_cast<double>(row) + 0.5) / rows);
      if (std::min(spot.LeftWeight, spot.RightWeight) < 0.999) continue;
      if (first < 0) first = column;
      last = column;
    }
    // Across says how far the seam lies from the first shared column to the last. With 64 and 191
    // of 256 columns, 0.5 would give (63.5 + 64.5) / 256 = 0.5. As a share of the width, it fits
    // pictures with other column counts.
    if (first >= 0) seam_[row] = static_cast<float>(((last - first) * Across + first + 0.5) / columns);
  });
}

}  // namespace Quelt::HeadsetHub
