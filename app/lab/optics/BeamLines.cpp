#include "app/lab/optics/BeamLines.h"

#include "engine/render/DrawList.h"
#include "engine/scene/Clock.h"

namespace Quelt::Interactables {

BeamLines::BeamLines() {
  shadows = Shadows::Off;
  receivesShadows = false;
}

void BeamLines::SetLines(std::vector<Line>& lines) {
  lines_->swap(lines);
  ++changes_;
  MarkBounds();
}

Bounds BeamLines::ComputeBounds() const {
  Bounds bounds;
  for (const Line& line : *lines_) {
    bounds.Add(line.a);
    bounds.Add(line.b);
  }
  if (!bounds.Empty()) {
    const Vector3 room = One * 0.05f;
    bounds = {bounds.min - room, bounds.max + room};
  }
  return bounds;
}

// Three corners side by side at each end: soft lines are clear at their sides.
void BeamLines::Turn(Turned& into, Vector3 eye) const {
  Mesh& mesh = *into.mesh;
  mesh.positions.clear();
  mesh.colors.clear();
  for (const Line& line : *lines_) {
    const Vector3 way = (line.b - line.a).Unit();
    for (const Vector3 end : {line.a, line.b}) {
      const Vector3 towards = eye - end;
      const float half = std::max(line.width, line.leastWidth * towards.Length()) / 2;
      const Vector3 side = Cross(way, towards).Unit() * half;
      // A little longer than it is, so that there is no gap where two of them meet.
      const Vector3 place = end + way * (end == line.a ? -half / 2 : half / 2);
      for (const float share : {-1.0f, 0.0f, 1.0f}) {
        mesh.positions.push_back(place + side * share);
        mesh.colors.push_back(line.soft && share != 0 ? line.colour.WithAlpha(0) : line.colour);
      }
    }
  }
  if (const size_t wanted = lines_->size() * 12; mesh.indices.size() != wanted) {
    std::vector<uint32_t> triangles;
    triangles.reserve(wanted);
    for (uint32_t first = 0; first + 5 < mesh.positions.size(); first += 6) {
      for (const uint32_t left : {first, first + 1})
        triangles.insert(triangles.end(), {left, left + 3, left + 1, left + 1, left + 3, left + 4});
    }
    mesh.SetTriangles(std::move(triangles));
  }
  mesh.Changed();
  into.eye = eye;
  into.changes = changes_;
}

void BeamLines::List(DrawList& list) {
  if (lines_->empty() || !material()) return;
  const Sight& sight = list.sight();
  const bool flat = sight.projection(3, 3) != 0;  // as if seen from very far away
  const Vector3 eye = flat ? sight.eye - sight.forward * 100 : sight.eye;
  auto found =
      std::ranges::find_if(*turned_, [&](const Turned& one) { return one.changes == changes_ && one.eye == eye; });
  if (found == turned_->end()) {
    // Lines that another camera draws in this frame have to stay as they are.
    found = std::ranges::find_if(*turned_, [](const Turned& one) { return one.frame != Clock::Frame(); });
    if (found == turned_->end()) found = turned_->insert(found, {Make<Mesh>("Beam")});
    Turn(*found, eye);
  }
  found->frame = Clock::Frame();
  list.AddMesh(*found->mesh, *material(), 0, Matrix4(), node().layer, OverridesOf(0), order);
}

}  // namespace Quelt::Interactables
