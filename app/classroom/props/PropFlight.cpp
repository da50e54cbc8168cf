/*
 * Turns two points and a wanted angle of descent into a starting velocity, and draws the arc such
 * a velocity gives up to the first obstacle. Solve and Nearest keep no state; Show and Hide work
 * on the line that OnCreate makes, so they need that to have run.
 */
#include "app/classroom/props/PropFlight.h"

#include <cmath>

#include "app/people/pointing/QueltFocusHighlight.h"
#include "base/AlongGround.h"
#include "engine/render/LineRenderer.h"

// The angle at which a way through both points comes down as wanted; steeper where that can't reach it.
Vector3 PropFlight::Solve(Vector3 from, Vector3 to, float entryDegrees, float fastest) {
  constexpr float Flattest = 15, Steepest = 80, Limit = 85, Steeper = 6, Solvable = 0.001f;  // degrees
  constexpr int Tries = 8;
  const Vector3 way = to - from, flat = AlongGround(way), towards = flat.Unit();
  const float far = flat.Length(), high = way.y, pull = -Physics::Gravity().y;
  // On a parabola the slopes at both ends differ by 2 * high / far. For far 4, high 1 and entry 45
  // the tangent is 0.5 + 1 = 1.5, an angle of about 56 degrees.
  float angle =
      std::clamp(std::atan(2 * high / far + std::tan(entryDegrees * ToRadians)) / ToRadians, Flattest, Steepest);
  for (int i = 0; i < Tries; ++i, angle = std::min(angle + Steeper, Limit)) {
    const float cosine = std::cos(angle * ToRadians), sine = std::sin(angle * ToRadians);
    // Not positive when a straight line at this angle passes no higher than the target: no speed
    // reaches it then, and a steeper angle is tried.
    const float drop = 2 * cosine * cosine * (far * sine / cosine - high);
    if (drop <= Solvable) continue;
    return (towards * cosine + Up * sine) * std::min(std::sqrt(far * far * pull / drop), fastest);
  }
  return (towards + Up).Unit() * fastest;
}

const Physics::Hit* PropFlight::Nearest(std::span<const Physics::Hit> hits, const Passes& passes, float least) {
  const Physics::Hit* nearest = nullptr;
  for (const Physics::Hit& hit : hits) {
    // The filter comes last, so it is asked only about hits that would become the nearest. The
    // result points into the caller's array.
    if (hit.distance >= least && (!nearest || hit.distance < nearest->distance) && !passes(*hit.collider))
      nearest = &hit;
  }
  return nearest;
}

void PropFlight::OnCreate() {
  constexpr float Width = 0.035f;  // metres
  const Color color = QueltFocusHighlight::Colour();
  line_ = node().Add<LineRenderer>([&](LineRenderer& line) {
    line.SetLook({.startWidth = Width,
                  .endWidth = Width,
                  .startColor = color.WithAlpha(0.9f),
                  .endColor = color.WithAlpha(0.1f),
                  .caps = 4});
    line.SetMaterial(Material::Of("Sprites/Default"));
  });
}

void PropFlight::Show(Vector3 from, Vector3 velocity, const Passes& passes) {
  std::vector<Vector3> points{from};
  points.reserve(Points);
  while (points.size() < Points) {
    const float time = Slice * static_cast<float>(points.size());
    // Each point is worked out from the start, so errors don't add up; 40 points cover 39 slices,
    // or 1.95 seconds.
    const Vector3 next = from + velocity * time + Physics::Gravity() * (time * time / 2), way = next - points.back();
    Physics::Hit hits[16];
    const size_t count =
        Physics::CastAll({points.back(), way}, hits, way.Length(), {Physics::Filter::Usual, Physics::Filter::Pass});
    const Physics::Hit* wall = Nearest({hits, count}, passes);
    points.push_back(wall ? wall->point : next);
    if (wall) break;
  }
  line_->SetPoints(std::move(points));
  line_->SetEnabled(true);
}

void PropFlight::Hide() { line_->SetEnabled(false); }
