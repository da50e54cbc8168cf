/*
 * Finds the edge lines of a collider's mesh, and a filled surface for hulls, once for each pair of
 * mesh and form. Of hands out a shared trace at once; it is either complete already or filled in
 * later by Run, which lets workers do the search. Whoever holds a trace must therefore expect
 * empty meshes and look again.
 */
#include "app/space/physics/HullTrace.h"

#include "base/PerRun.h"
#include "base/Workers.h"
#include "engine/shapes/MeshShape.h"

namespace {

struct Known {
  // Weak, so that this list doesn't keep a mesh alive; Of drops the entry once the mesh is gone.
  std::weak_ptr<MeshShape> mesh;
  bool convex;
  std::shared_ptr<HullTrace> trace;
};
PerRun<std::vector<Known>> known;

Own<Mesh> Filled(std::span<const Vector3> corners, std::vector<uint32_t> indices) {
  auto mesh = Make<Mesh>("Hull");
  mesh->positions.assign(corners.begin(), corners.end());
  mesh->SetTriangles(std::move(indices));
  mesh->Changed();
  return mesh;
}

}  // namespace

HullTrace::Found HullTrace::Trace(MeshShape& mesh, bool convex) {
  std::vector<Face> faces;
  if (const Hull* hull = convex ? mesh.Convex() : nullptr) {
    for (size_t i = 0; i + 2 < hull->triangles.size(); i += 3)
      faces.push_back({hull->triangles[i], hull->triangles[i + 1], hull->triangles[i + 2]});
    return {HullLines::Make(HullLines::Creases(hull->corners, faces, HullCrease, MostEdges), "Hull edges"),
            Filled(hull->corners, hull->triangles)};
  }
  const TriangleTree* tree = convex ? nullptr : mesh.Hollow();
  // Without a tree, or with too many faces, both meshes stay empty for good, as the entry is not
  // traced again.
  if (!tree || tree->size() > MostFaces) return {};
  return {HullLines::Make(HullLines::Creases(tree->corners(), tree->triangles(), Crease, MostEdges), "Edges"), nullptr};
}

std::shared_ptr<HullTrace> HullTrace::Of(const std::shared_ptr<MeshShape>& mesh, bool convex) {
  std::erase_if(known.Get(), [](const Known& one) { return one.mesh.expired(); });
  for (const Known& one : known.Get()) {
    if (one.convex == convex && one.mesh.lock() == mesh) return one.trace;
  }
  auto trace = std::make_shared<HullTrace>();
  // Listed before the work starts, so that a second call meanwhile shares this trace and starts no
  // other.
  known->push_back({mesh, convex, trace});
  // Hulls of a few corners change while somebody pulls at them, and take no time.
  constexpr size_t Few = 64;
  const Hull* hull = convex && mesh->Cooked(true) ? mesh->Convex() : nullptr;
  if (hull && hull->corners.size() <= Few) {
    const Found found = Trace(*mesh, true);
    trace->lines = found.lines;
    trace->fill = found.fill;
  } else {
    Run(trace, mesh, convex).Forget();
  }
  return trace;
}

// Takes its pointers by value: the caller returns at the first wait, and both objects must last
// until the result is stored.
Task<> HullTrace::Run(std::shared_ptr<HullTrace> trace, std::shared_ptr<MeshShape> mesh, bool convex) {
  const Found found = co_await Workers::Run([mesh, convex] {
    Found made = Trace(*mesh, convex);
    for (const Own<Mesh>& one : {made.lines, made.fill}) {
      if (one && !one->positions.empty()) one->SendBeside();
    }
    return made;
  });
  trace->lines = found.lines;
  trace->fill = found.fill;
}
