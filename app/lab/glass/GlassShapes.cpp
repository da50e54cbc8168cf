#include "app/lab/glass/GlassShapes.h"

#include "base/PerRun.h"

namespace Quelt::Interactables {

namespace {

constexpr int Steps = 24;  // around

struct Ring {
  float radius, height;
};

// Half the steps around, without bands so thin that one doesn't see them from afar. The rim stays as it is.
void TurnCoarsely(std::vector<uint32_t>& triangles, const std::vector<Ring>& line, uint32_t first, uint32_t around) {
  constexpr float Thin = 0.002f;
  size_t above = line.size() - 1;
  for (size_t i = above; i-- > 0;) {
    const Vector2 band{line[above].radius - line[i].radius, line[above].height - line[i].height};
    if (i > 0 && band.Length() < Thin) continue;
    const uint32_t from = first + static_cast<uint32_t>(i) * around, to = first + static_cast<uint32_t>(above) * around;
    for (uint32_t k = 0; k + 2 < around; k += 2)
      triangles.insert(triangles.end(), {from + k, to + k, from + k + 2, from + k + 2, to + k, to + k + 2});
    above = i;
  }
}

// For glasses that look small: there may be a hundred on the tables of a class.
void SetCoarse(Mesh& mesh, std::vector<uint32_t> triangles) {
  constexpr float Pixels = 110;  // across the whole glass
  const int count = static_cast<int>(triangles.size());
  mesh.SetLevels(
      {.indices = std::move(triangles), .parts = {{0, count}}, .slope = 1, .bias = 1 + std::log2(4 * Pixels)});
}

// Turns a line around the y axis; it runs from the bottom to the top, and its outer side is the front.
void Turn(Mesh& mesh, const std::vector<Ring>& line, int steps, std::vector<uint32_t>& coarse) {
  std::vector<uint32_t> triangles = mesh.indices;
  const auto first = static_cast<uint32_t>(mesh.positions.size()), around = static_cast<uint32_t>(steps + 1);
  TurnCoarsely(coarse, line, first, around);
  for (size_t i = 0; i < line.size(); ++i) {
    const Ring &from = line[i ? i - 1 : 0], &to = line[std::min(i + 1, line.size() - 1)];
    const Vector2 out = Vector2{to.height - from.height, from.radius - to.radius};
    const float length = std::max(out.Length(), 1e-9f);
    for (int k = 0; k <= steps; ++k) {
      const float angle = static_cast<float>(k) / static_cast<float>(steps) * 2 * Pi;
      const float x = std::cos(angle), z = std::sin(angle);
      mesh.positions.push_back({x * line[i].radius, line[i].height, z * line[i].radius});
      mesh.normals.push_back({x * out.x / length, out.y / length, z * out.x / length});
    }
    if (i + 1 == line.size()) break;
    for (uint32_t a = first + static_cast<uint32_t>(i) * around, end = a + around - 1; a < end; ++a)
      triangles.insert(triangles.end(), {a, a + around, a + 1, a + 1, a + around, a + around + 1});
  }
  mesh.SetTriangles(std::move(triangles));
}

// The lower half of a ball, or a flat floor, and up to the rim.
std::vector<Ring> Line(const LabVessel& vessel, float radius, float floor, float top) {
  std::vector<Ring> line;
  if (vessel.round) {
    for (int i = 0; i <= 7; ++i) {
      const float angle = (static_cast<float>(i) / 7 - 1) * Pi / 2;
      line.push_back({radius * std::cos(angle), floor + radius + radius * std::sin(angle)});
    }
  } else {
    line = {{0, floor}, {radius - 0.0012f, floor}, {radius, floor + 0.0012f}};
  }
  line.push_back({radius, top});
  return line;
}

struct Shapes {
  Own<Mesh> inside;
  std::map<std::pair<bool, bool>, Own<Mesh>> glass;  // with a spout, with marks
};

Shapes& Of(const LabVessel& vessel) {
  static PerRun<std::map<std::pair<float, float>, Shapes>> all;
  return all.Get()[{vessel.innerR, vessel.top}];
}

}  // namespace

const Own<Mesh>& GlassShapes::Inside(const LabVessel& vessel) {
  Own<Mesh>& mesh = Of(vessel).inside;
  if (mesh) return mesh;
  mesh = Make<Mesh>("LabVessel");
  const float radius = vessel.innerR - 0.0004f, top = vessel.top - 0.001f;
  std::vector<Ring> line = Line(vessel, radius, vessel.bottom + 0.0003f, top);
  const float wall = top - line[line.size() - 2].height;
  std::vector<uint32_t> coarse;
  Turn(*mesh, line, Steps, coarse);
  // The upper end sinks to the surface when it is drawn, see the shader.
  std::vector<Vector3> sinks(mesh->positions.size());
  std::fill(sinks.end() - (Steps + 1), sinks.end(), Vector3{wall, 0, 0});
  Turn(*mesh, {{radius, top}, {0, top}}, Steps, coarse);
  sinks.resize(mesh->positions.size() - (Steps + 1), {wall, 0, 1});
  sinks.resize(mesh->positions.size(), {wall, radius, 1});
  mesh->uv[0] = sinks;
  mesh->Changed();
  SetCoarse(*mesh, std::move(coarse));
  return mesh;
}

namespace {

// A long mark for each half of what it holds, shorter ones for each tenth and between, which one sees from near alone.
void AddMarks(Mesh& mesh, const LabVessel& vessel, float middle, std::vector<uint32_t>& coarse) {
  std::vector<uint32_t> triangles = mesh.indices;
  const float radius = vessel.innerR + GlassShapes::Wall + 0.0003f;
  for (int mark = 2; mark <= 20; ++mark) {
    const float high = vessel.HeightFor(vessel.capacityMl * static_cast<float>(mark) / 20);
    const float wide = (mark % 10 == 0 ? 0.013f : mark % 2 ? 0.0045f : 0.0075f) / radius, thick = 0.0005f;
    for (int k = 0; k <= 2; ++k) {  // from the left
      const float angle = middle + wide * (static_cast<float>(k) / 2 - 0.5f);
      const Vector3 out{std::cos(angle), 0, std::sin(angle)};
      const auto at = static_cast<uint32_t>(mesh.positions.size());
      mesh.positions.insert(mesh.positions.end(),
                            {out * radius + Up * (high - thick), out * radius + Up * (high + thick)});
      mesh.normals.insert(mesh.normals.end(), {out, out});
      if (k < 2) triangles.insert(triangles.end(), {at, at + 1, at + 2, at + 2, at + 1, at + 3});
      if (k == 0 && mark % 2 == 0) coarse.insert(coarse.end(), {at, at + 1, at + 4, at + 4, at + 1, at + 5});
    }
  }
  mesh.SetTriangles(std::move(triangles));
}

}  // namespace

const Own<Mesh>& GlassShapes::Glass(const LabVessel& vessel, bool spout, bool marks) {
  Own<Mesh>& mesh = Of(vessel).glass[{spout, marks}];
  if (mesh) return mesh;
  mesh = Make<Mesh>("LabGlass");
  const float radius = vessel.innerR + Wall, top = vessel.top;
  std::vector<Ring> line = Line(vessel, radius, 0, top - 0.0035f);
  line.insert(line.end(), {{radius + 0.0014f, top - 0.001f}, {radius + 0.0014f, top}, {vessel.innerR, top}});
  std::vector<uint32_t> coarse;
  Turn(*mesh, line, Steps + 8, coarse);
  if (spout) {  // the rim is drawn out to one side
    for (Vector3& at : mesh->positions) {
      const float high = SmoothStep(top - 0.012f, top, at.y), aside = Clamp01(at.x / radius);
      at.x += high * std::pow(aside, 12.0f) * 0.006f;
    }
  }
  mesh->colors.resize(mesh->positions.size(), {1, 1, 1, 1});
  if (marks) {  // people stand on both sides of a table
    for (const float middle : {-Pi / 2, Pi / 2}) AddMarks(*mesh, vessel, middle, coarse);
  }
  mesh->colors.resize(mesh->positions.size(), {0, 0, 0, 1});
  mesh->Changed();
  SetCoarse(*mesh, std::move(coarse));
  return mesh;
}

}  // namespace Quelt::Interactables
