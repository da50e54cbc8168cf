// How large a thing is, and which way it rises, for a shape that its makers don't measure themselves.
#include "app/space/nodes/EditBounds.h"
#include "app/space/nodes/EditPivotAnchor.h"
#include "app/space/physics/PartColliders.h"
#include "app/space/physics/QueltHull.h"
#include "engine/interface/graphics/SpriteRenderer.h"
#include "engine/render/SkinnedRenderer.h"

namespace {

constexpr float Thinnest = 0.0001f;

// One thin side is enough to reject the box, so callers that get one can divide by its sides.
std::optional<Bounds> Measurable(const std::optional<Bounds>& box) {
  if (!box) return {};
  const Vector3 size = box->size();
  return std::min({size.x, size.y, size.z}) > Thinnest ? box : std::nullopt;
}

}  // namespace

// A known rest box is preferred to measuring. If that box is too thin the answer is none, without
// a second try by measuring.
std::optional<Bounds> QueltHull::Measure(const Node& element) {
  auto* anchor = element.Get<EditPivotAnchor>();
  return Measurable(anchor && anchor->RestBounds() ? anchor->RestBounds() : EditBounds::TryMeasureAlone(element));
}

// Falls back to the rest box when what is drawn now is missing or flat.
std::optional<Bounds> QueltHull::MeasureNow(const Node& element) {
  const std::optional<Bounds> now = Measurable(EditBounds::TryMeasureAlone(element));
  return now ? now : Measure(element);
}

int QueltHull::DetectRamp(const Node& element) {
  constexpr size_t Enough = 20'000;  // corners of a part
  constexpr float Clearly = 1.15f;   // what it rises more along x than along z
  std::vector<Vector3> points;
  // Corners are compared in the element's own space, so how it is turned or scaled in the world
  // doesn't matter.
  const Matrix4 inside = element.world().Inverse();
  for (Renderer* part : PartColliders::Of(element)) {
    if (!part->mesh()->readable() || As<SkinnedRenderer>(*part) || As<SpriteRenderer>(*part)) continue;
    const Matrix4 place = inside * part->node().world();
    const std::vector<Vector3>& corners = part->mesh()->positions;
    // Large parts are sampled: 50,000 corners give a step of 2 and 25,000 points. Below 40,000 the
    // step is 1.
    for (size_t i = 0, step = std::max<size_t>(corners.size() / Enough, 1); i < corners.size(); i += step)
      points.push_back(place.Point(corners[i]));
  }
  if (points.size() < 4) return 0;
  const float alongX = Rise(points, &Vector3::x), alongZ = Rise(points, &Vector3::z);
  // Near ties go to z: rises of 0.5 along x and 0.45 along z give 0, as 0.5 is not above 0.5175.
  // Something level gives 0 as well.
  if (std::abs(alongX) > Clearly * std::abs(alongZ)) return alongX >= 0 ? 1 : 3;
  return alongZ >= 0 ? 0 : 2;
}

// Compares the highest points of eight slices, for a ramp may be hollow below or have a rail.
float QueltHull::Rise(std::span<const Vector3> points, float Vector3::* axis) {
  constexpr int Slices = 8;
  if (points.empty()) return 0;
  const auto [low, high] = std::ranges::minmax(points, {}, axis);
  const float from = low.*axis, across = high.*axis - from, floor = std::ranges::min(points, {}, &Vector3::y).y;
  if (across <= 0.00001f) return 0;
  std::array<std::optional<float>, Slices> tops;
  for (const Vector3& point : points) {
    // The farthest point would come out as slice 8, so it is clamped into the last one, 7.
    const int slice = std::clamp(static_cast<int>((point.*axis - from) / across * Slices), 0, Slices - 1);
    auto& top = tops[static_cast<size_t>(slice)];
    top = std::max(top.value_or(point.y), point.y);
  }
  float n = 0, sumX = 0, sumY = 0, sumXX = 0, sumXY = 0;
  for (int i = 0; i < Slices; ++i) {
    // A slice without corners is left out, not taken as height 0, which would bend the line.
    if (!tops[static_cast<size_t>(i)]) continue;
    const float x = (static_cast<float>(i) + 0.5f) / Slices, y = *tops[static_cast<size_t>(i)] - floor;
    ++n;
    sumX += x;
    sumY += y;
    sumXX += x * x;
    sumXY += x * y;
  }
  // The slope of the least-squares line through the tops, in height over the whole length. A wedge
  // 1 high with corners only at its ends has tops 0 at 0.0625 and 1 at 0.9375, which gives 0.875 /
  // 0.765625, about 1.14.
  const float spread = n * sumXX - sumX * sumX;
  return n < 2 || std::abs(spread) < 1e-8f ? 0 : (n * sumXY - sumX * sumY) / spread;
}
