/*
 * Measures soft light by casting rays from a set of points and summing what comes back. The
 * constructor turns the plan's surfaces into two triangle trees and one paint for each corner.
 * Look finds once, for each point, where its rays end. Sum then runs over those endings in several
 * rounds, and each round reads the light that the one before left in the grid, so light spreads
 * from surface to surface. The factors that brighten the result come last, outside these rounds.
 */
#include "content/spaces/MeasuredLight.h"

#include "base/Workers.h"
#include "content/spaces/SoftLight.h"

namespace {

constexpr float SightLimit = 1500, Near = 0.7f;  // furniture nearer than this is looked through
constexpr float Outside = 1.45f;                 // by how much stored light outside was raised
constexpr int Bounces = 5;

Vector3 VectorFrom(const Json& v) { return {v[0].get<float>(), v[1].get<float>(), v[2].get<float>()}; }

// Even over all directions, the same with every run.
Vector3 Direction(int i, int count) {
  // Heights step evenly, and equal bands of height cover equal areas of a ball, so each ray stands
  // for the same share of all directions; Sum relies on that. With 1500 rays, y runs from 0.9993
  // to -0.9993.
  const float y = 1 - (2 * static_cast<float>(i) + 1) / static_cast<float>(count), out = std::sqrt(1 - y * y),
              angle = 2.3999632f * static_cast<float>(i);
  return {out * std::cos(angle), y, out * std::sin(angle)};
}

// Walls throw back less of their colour than they have: a yellow room would turn everybody yellow.
Vector3 Paler(Vector3 color) {
  const float grey = Dot(color, {0.2126f, 0.7152f, 0.0722f});
  return Lerp(Vector3{grey, grey, grey}, color, 0.75f);
}

Json Rounded(const Harmonics& light, Vector3 by) {
  Json values = Json::array();
  for (Vector3 c : light.c) {
    // Adding 0.0 turns a negative zero into a plain one: -0.004 rounds to -0.
    for (int i = 0; i < 3; ++i) values.push_back(std::round(static_cast<double>(c[i] * by[i]) * 100) / 100 + 0.0);
  }
  return values;
}

}  // namespace

// Keeps only a reference to the plan, which must outlive this object.
MeasuredLight::MeasuredLight(const Json& plan, int rays) : plan_(plan), rays_(rays) {
  const Json& materials = plan["materials"];
  sun_ = VectorFrom(plan["light"]["sun"]["towards"]).Unit();
  sunlight_ = VectorFrom(plan["light"]["sun"]["colour"]) / Pi;
  const auto arrangements = plan.value("arrangements", std::vector<std::string>());
  std::vector<Vector3> corners;
  std::vector<uint32_t> seen, casting;
  for (const SpacePlan::Surface& surface : SpacePlan(plan).Build()) {
    const Json& material = materials[surface.material];
    if (material.contains("alpha")) continue;
    const auto arrangement = std::ranges::find(arrangements, surface.group);
    // Of the groups listed as arrangements only the first is measured; groups that aren't listed
    // stay in.
    if (arrangement != arrangements.end() && arrangement != arrangements.begin()) continue;
    const bool building = surface.group == "building" || surface.group == "overhead" || material.value("ground", false);
    const auto first = static_cast<uint32_t>(corners.size());
    for (const SpacePlan::Corner& corner : surface.corners) {
      corners.push_back(corner.place);
      // Pushed in step with `corners`, as Look finds a paint by a corner's index.
      paints_.push_back({Paler(corner.color), Line::Number(material, "light", 0), !building});
    }
    for (auto [a, b, c] : surface.faces) {
      for (std::vector<uint32_t>* into : {&seen, &casting}) {
        if (into == &casting && !material.value("shadow", true)) continue;
        into->insert(into->end(), {first + a, first + b, first + c, first + a, first + c, first + b});
      }
    }
  }
  all_ = TriangleTree::Build(corners, seen);
  casting_ = TriangleTree::Build(corners, casting);
}

Vector3 MeasuredLight::Sky(Vector3 way) const {
  const Json& sky = plan_["light"]["sky"];
  // The square root brings the upper colour in early: at a height of 0.25 the mix is already half.
  return Lerp(VectorFrom(sky["low"]), VectorFrom(sky["high"]), std::sqrt(std::max(way.y, 0.0f))) +
         VectorFrom(sky["halo"]) * std::pow(std::max(Dot(way, sun_), 0.0f), 20.0f);
}

std::vector<MeasuredLight::Seen> MeasuredLight::Look(Vector3 from) const {
  std::vector<Seen> all(static_cast<size_t>(rays_));
  for (int i = 0; i < rays_; ++i) {
    Seen& seen = all[static_cast<size_t>(i)];
    seen.way = Direction(i, rays_);
    TriangleTree::Hit hit;
    float gone = 0;
    const Paint* paint = nullptr;
    // Furniture up to Near away is passed: `paint` goes back to null, and the ray goes on a little
    // behind it, so as not to hit the same triangle again. If nothing else is hit, `paint` is
    // still null and the ray ends in the sky.
    while (all_ && all_->Cast(from + seen.way * gone, seen.way, SightLimit, hit)) {
      gone += hit.distance;
      paint = &paints_[all_->triangles()[hit.triangle][0]];
      if (!paint->furniture || gone > Near) break;
      paint = nullptr;
      gone += 0.001f;
    }
    if (!paint) {
      seen.light = Sky(seen.way);
      continue;
    }
    // What glows keeps a colour of zero, as the sky does, so Sum adds no reflected light to it.
    if (paint->glow > 0) {
      seen.light = paint->color * paint->glow;
      continue;
    }
    const std::array<Vector3, 3> corners = all_->Corners(hit.triangle);
    seen.normal = Cross(corners[1] - corners[0], corners[2] - corners[0]).Unit();
    if (Dot(seen.normal, seen.way) > 0) seen.normal = -seen.normal;
    const Vector3 place = from + seen.way * gone;
    seen.before = place + seen.normal * 0.2f;
    seen.color = paint->color / Pi;
    const float towards = Dot(seen.normal, sun_);
    // In shadow `light` stays zero, but the colour is already set: the place still throws back
    // soft light. This cast overwrites `hit`, so the corners have to be read before it.
    if (towards <= 0 || (casting_ && casting_->Cast(place + seen.normal * 0.01f, sun_, SightLimit, hit))) continue;
    seen.light = paint->color * sunlight_ * towards;
  }
  return all;
}

Vector3 MeasuredLight::Lights::At(Vector3 place, Vector3 normal) const {
  return (inside.area.Contains(place) ? inside.At(place) : Outside(place)).At(normal);
}

Harmonics MeasuredLight::Sum(const std::vector<Seen>& seen, const Lights& lights) const {
  ::Harmonics sum;
  for (const Seen& one : seen) {
    const bool reflects = one.color.LengthSquared() > 0;
    sum.Add(one.way, reflects ? one.light + one.color * lights.At(one.before, one.normal) : one.light);
  }
  return sum * (4 * Pi / static_cast<float>(rays_));
}

// The factor for each colour that makes a room as bright at eye height as the Studio.
Vector3 MeasuredLight::Brighter(const LightGrid& inside) const {
  const Vector3 wanted{2.68f, 2.44f, 2.1f};
  Vector3 mean;
  const size_t layer = inside.x.size() * inside.z.size();
  const auto eye = std::ranges::min_element(inside.y, {}, [](float y) { return std::abs(y - 1.6f); });
  // Points lie in layers with y outermost. For heights of 0.2, 1.4 and 2.6, the second layer is
  // taken.
  const size_t first = static_cast<size_t>(eye - inside.y.begin()) * layer;
  for (size_t i = first; i < first + layer; ++i) mean += inside.points[i].c[0] / static_cast<float>(layer);
  return {wanted.x / mean.x, wanted.y / mean.y, wanted.z / mean.z};
}

Json MeasuredLight::Harmonics() const {
  Json result = plan_["light"]["harmonics"];
  const Json measuring = plan_["light"].value("measuring", Json::object());
  Lights lights;
  lights.inside.area = SoftLight::Area(result["inside area"]);
  lights.terraceArea = SoftLight::Area(result["terrace area"]);
  lights.inside.x = result["x"].get<std::vector<float>>();
  lights.inside.y = result["y"].get<std::vector<float>>();
  lights.inside.z = result["z"].get<std::vector<float>>();
  std::vector<Vector3> places;
  // The same order as in the grid's points, since results are copied over by index.
  for (float y : lights.inside.y) {
    for (float z : lights.inside.z) {
      for (float x : lights.inside.x) places.push_back({x, y, z});
    }
  }
  const size_t inside = places.size();
  lights.inside.points.resize(inside);
  const bool outside = measuring.contains("terrace");
  if (outside) {
    places.push_back(VectorFrom(measuring["terrace"]));
    places.push_back(VectorFrom(measuring["garden"]));
  } else {
    // With no points outside to measure, the stored light, taken back down, lights what the rays
    // see there. The result keeps its stored values.
    lights.terrace = SoftLight::Read(result["terrace"]) * (1 / Outside);
    lights.garden = SoftLight::Read(result["garden"]) * (1 / Outside);
  }

  std::vector<std::vector<Seen>> seen(places.size());
  Workers::Each(places.size(), [&](size_t i) { seen[i] = Look(places[i]); });
  // Round 0 adds sky, glow and sun to an empty grid; each of the five after it adds a bounce.
  // `next` is filled completely before it is copied, so all workers read the same lights.
  for (int bounce = 0; bounce <= Bounces; ++bounce) {
    std::vector<::Harmonics> next(places.size());
    Workers::Each(places.size(), [&](size_t i) { next[i] = Sum(seen[i], lights); });
    std::copy_n(next.begin(), inside, lights.inside.points.begin());
    if (!outside) continue;
    lights.terrace = next[inside];
    lights.garden = next[inside + 1];
  }

  const Vector3 by = measuring.contains("inside x") ? VectorFrom(measuring["inside x"]) : Brighter(lights.inside);
  result["inside"] = Json::array();
  for (const ::Harmonics& point : lights.inside.points) result["inside"].push_back(Rounded(point, by));
  if (outside) {
    const Vector3 there = VectorFrom(measuring["outside x"]);
    result["terrace"] = Rounded(lights.terrace, there);
    result["garden"] = Rounded(lights.garden, there);
  }
  return result;
}
