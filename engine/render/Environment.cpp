/*
 * Works out the soft light of a scene and bends light for the display. Light from many sides is
 * summed into nine coefficients a colour, and from these comes what a surface with a given normal
 * gets. A place takes its coefficients from the first grid that holds it, mixed from the points
 * around it, or else from the common ambient light.
 */
#include "engine/render/Environment.h"

#include "base/PerRun.h"

namespace {

PerRun<Environment> environment;

// Finds a value on an axis of points: the point below, and the share of the next one.
std::pair<size_t, float> Find(const std::vector<float>& axis, float value) {
  if (axis.size() < 2 || value <= axis.front()) return {0, 0};
  // The index stays one below the last, so that a point above it exists. On the points 0, 2 and 6,
  // the value 3 gives {1, 0.25}.
  if (value >= axis.back()) return {axis.size() - 2, 1};
  size_t above = static_cast<size_t>(std::upper_bound(axis.begin(), axis.end(), value) - axis.begin());
  return {above - 1, (value - axis[above - 1]) / (axis[above] - axis[above - 1])};
}

}  // namespace

Environment& Environment::Now() { return environment; }

Vector3 Environment::Tone::Shown(Vector3 light) const {
  if (!on) return light;
  const auto bend = [this](float x) {
    return x * (curve[0] * x + curve[1]) / (x * (curve[2] * x + curve[3]) + curve[4]);
  };
  light = light * exposure;
  // The floor keeps black from dividing by zero below.
  const float bright = std::max(Dot(light, {0.2126f, 0.7152f, 0.0722f}), 1e-4f);
  const Vector3 channels{bend(light.x * scale), bend(light.y * scale), bend(light.z * scale)};
  // Mixes two ways: bending only the brightness keeps the hue, bending each channel lets bright
  // colours pale. For grey both agree: with the default values, light of 1 is shown as about
  // 0.705.
  return Lerp(light * (bend(bright * scale) / bright), channels, byChannel);
}

// Step by step: what is still too dark becomes as much lighter.
Vector3 Environment::Tone::Before(Color wanted) const {
  constexpr float Most = 0.975f;  // white itself would need endless light
  const Vector3 goal = Min(Vector3{ToLinear(wanted.r), ToLinear(wanted.g), ToLinear(wanted.b)}, One * Most);
  Vector3 light = goal;
  for (int step = 0; step < 12; ++step) {
    const Vector3 now = Shown(light);
    // Each channel is corrected by its own ratio, though the channels influence each other in
    // Shown; hence the repeated steps. A channel whose goal is 0 stays 0.
    for (int i = 0; i < 3; ++i) light[i] *= goal[i] / std::max(now[i], 1e-5f);
  }
  return light;
}

Harmonics Harmonics::Even(const Color& color, float intensity) {
  Harmonics made;
  // The divisor cancels the first factor in At, so every normal gets Pi times the linear colour.
  made.c[0] = Vector3{ToLinear(color.r), ToLinear(color.g), ToLinear(color.b)} * (intensity * Pi / 0.886227f);
  return made;
}

void Harmonics::Add(Vector3 d, Vector3 light) {
  d = d.Unit();
  // The order of these nine is the one At reads; change both together.
  const float basis[9] = {0.282095f,
                          0.488603f * d.y,
                          0.488603f * d.z,
                          0.488603f * d.x,
                          1.092548f * d.x * d.y,
                          1.092548f * d.y * d.z,
                          0.315392f * (3 * d.z * d.z - 1),
                          1.092548f * d.x * d.z,
                          0.546274f * (d.x * d.x - d.y * d.y)};
  for (size_t i = 0; i < 9; ++i) c[i] += light * basis[i];
}

// The normal must have length 1, as it is not made so here. Light of 1 added from +z gives about
// 1.06 to a surface facing it and 0.09 to one facing +x.
Vector3 Harmonics::At(Vector3 n) const {
  Vector3 sum = c[0] * 0.886227f + (c[1] * n.y + c[2] * n.z + c[3] * n.x) * 1.023328f +
                (c[4] * (n.x * n.y) + c[5] * (n.y * n.z) + c[7] * (n.x * n.z)) * 0.858086f +
                c[6] * (0.743125f * n.z * n.z - 0.247708f) + c[8] * (0.429043f * (n.x * n.x - n.y * n.y));
  // Nine values only approximate a light from one side, and the sum can dip below zero on surfaces
  // turned away.
  return Max(sum, {});
}

Harmonics Harmonics::operator*(float s) const {
  Harmonics made;
  for (size_t i = 0; i < 9; ++i) made.c[i] = c[i] * s;
  return made;
}
Harmonics Harmonics::operator+(const Harmonics& o) const {
  Harmonics made;
  for (size_t i = 0; i < 9; ++i) made.c[i] = c[i] + o.c[i];
  return made;
}

Harmonics LightGrid::At(Vector3 place) const {
  auto [ix, sx] = Find(x, place.x);
  auto [iy, sy] = Find(y, place.y);
  auto [iz, sz] = Find(z, place.z);
  Harmonics sum;
  for (size_t corner = 0; corner < 8; ++corner) {
    size_t dx = corner & 1, dy = corner >> 1 & 1, dz = corner >> 2;
    float share = (dx ? sx : 1 - sx) * (dy ? sy : 1 - sy) * (dz ? sz : 1 - sz);
    // Corners without a share are skipped, which also keeps the index within an axis that has a
    // single point.
    if (share > 0) sum = sum + points[((iy + dy) * z.size() + iz + dz) * x.size() + ix + dx] * share;
  }
  return sum;
}

Harmonics Environment::AmbientAt(Vector3 place) const {
  for (const LightGrid& grid : grids) {
    if (grid.area.Contains(place)) return grid.At(place);
  }
  return ambient;
}

void Environment::SetGlobal(PropertyId id, Vector4 value) {
  // Replacing a known value keeps each id in the list once.
  for (auto& [known, old] : globals_) {
    if (known == id) {
      old = value;
      return;
    }
  }
  globals_.emplace_back(id, value);
}

Vector4 Environment::Global(PropertyId id) const {
  for (const auto& [known, value] : globals_) {
    if (known == id) return value;
  }
  return {};
}
