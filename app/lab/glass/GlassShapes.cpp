#include "app/lab/glass/GlassShapes.h"

#include "base/PerRun.h"

namespace Quelt::Interactables {

namespace {

struct Ring {
  float radius, height;
};

// Turns a line around the y axis; it runs from the bottom to the top, and its outer side is the front.
void Turn(Mesh& mesh, const std::vector<Ring>& line, int steps) {
  std::vector<uint32_t> triangles;
  const auto around = static_cast<uint32_t>(steps + 1);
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
    for (uint32_t a = static_cast<uint32_t>(i) * around, end = a + around - 1; a < end; ++a)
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
  Own<Mesh> inside, glass, spouted, marks;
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
  std::vector<Ring> line = Line(vessel, vessel.innerR - 0.0004f, vessel.bottom + 0.0003f, vessel.top - 0.001f);
  line.push_back({0, vessel.top - 0.001f});
  Turn(*mesh, line, 24);
  mesh->Changed();
  return mesh;
}

const Own<Mesh>& GlassShapes::Glass(const LabVessel& vessel, bool spout) {
  Own<Mesh>& mesh = spout ? Of(vessel).spouted : Of(vessel).glass;
  if (mesh) return mesh;
  mesh = Make<Mesh>("LabGlass");
  const float radius = vessel.innerR + Wall, top = vessel.top;
  std::vector<Ring> line = Line(vessel, radius, 0, top - 0.0035f);
  line.insert(line.end(), {{radius + 0.0014f, top - 0.001f}, {radius + 0.0014f, top}, {vessel.innerR, top}});
  Turn(*mesh, line, 28);
  if (spout) {  // the rim is drawn out to one side
    for (Vector3& at : mesh->positions) {
      const float high = SmoothStep(top - 0.012f, top, at.y), aside = Clamp01(at.x / radius);
      at.x += high * std::pow(aside, 12.0f) * 0.006f;
    }
  }
  mesh->Changed();
  return mesh;
}

// A long mark for each tenth of what it holds, short ones between.
const Own<Mesh>& GlassShapes::Marks(const LabVessel& vessel) {
  Own<Mesh>& mesh = Of(vessel).marks;
  if (mesh) return mesh;
  mesh = Make<Mesh>("LabMarks");
  std::vector<uint32_t> triangles;
  const float radius = vessel.innerR + Wall + 0.0003f;
  for (int mark = 2; mark <= 20; ++mark) {
    const float high = vessel.HeightFor(vessel.capacityMl * static_cast<float>(mark) / 20);
    const float wide = (mark % 10 == 0 ? 0.0075f : mark % 2 ? 0.0025f : 0.0045f) / radius, thick = 0.00025f;
    for (int k = 0; k <= 4; ++k) {  // seen from -z, from the left
      const float angle = -Pi / 2 + wide * (static_cast<float>(k) / 4 - 0.5f);
      const Vector3 out{std::cos(angle), 0, std::sin(angle)};
      const auto at = static_cast<uint32_t>(mesh->positions.size());
      mesh->positions.insert(mesh->positions.end(),
                             {out * radius + Up * (high - thick), out * radius + Up * (high + thick)});
      mesh->normals.insert(mesh->normals.end(), {out, out});
      if (k < 4) triangles.insert(triangles.end(), {at, at + 1, at + 2, at + 2, at + 1, at + 3});
    }
  }
  mesh->SetTriangles(std::move(triangles));
  mesh->Changed();
  return mesh;
}

}  // namespace Quelt::Interactables
