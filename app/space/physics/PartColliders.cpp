/*
 * Chooses colliders for an element's parts and prepares their shapes. Callers take the parts from
 * Of, wait for Cook with a form, then call Add with the same form on the main thread. Cook and Add
 * both ask CanHull, so they agree on which parts get a hull.
 */
#include "app/space/physics/PartColliders.h"

#include <set>

#include "app/space/elements/RuntimeMadeObject.h"
#include "app/space/nodes/EditBounds.h"
#include "base/Workers.h"
#include "engine/interface/graphics/SpriteRenderer.h"
#include "engine/scene/Layers.h"
#include "engine/shapes/MeshShape.h"

std::vector<Renderer*> PartColliders::Of(const Node& element) {
  std::vector<Renderer*> parts = element.AllBelow<Renderer>();
  std::erase_if(parts, [&](const Renderer* part) {
    return !part->mesh() || part->node().Above<EditExcludeFromBounds>() || !RuntimeMadeObject::Holds(element, *part);
  });
  return parts;
}

bool PartColliders::CanHull(const Mesh& mesh) {
  constexpr float Flat = 0.001f;
  constexpr size_t Few = 64;  // corners that are looked at one by one
  const Vector3 size = mesh.bounds.size();
  const float longest = std::max({size.x, size.y, size.z});
  const std::vector<Vector3>& corners = mesh.positions;
  if (longest <= 0 || std::min({size.x, size.y, size.z}) <= Flat * longest) return false;
  if (!mesh.readable() || corners.size() > Few) return true;
  // The box of a tilted square is thick on all sides, so few corners are tested against a plane
  // through the first one. If all lie on one line the normal stays zero and the answer is no. At 2
  // metres long, some corner must be over 0.002 metres off the plane.
  Vector3 normal;
  for (size_t i = 1; i < corners.size() && normal == Vector3{}; ++i) {
    for (size_t j = i + 1; j < corners.size() && normal == Vector3{}; ++j) {
      Vector3 across = Cross(corners[i] - corners[0], corners[j] - corners[0]);
      if (across.LengthSquared() > std::pow(longest, 4.0f) * 1e-8f) normal = across.Unit();
    }
  }
  return std::ranges::any_of(
      corners, [&](Vector3 corner) { return std::abs(Dot(corner - corners[0], normal)) > Flat * longest; });
}

Task<> PartColliders::Cook(std::vector<Ref<Renderer>> parts, Form form) {
  // A set, because several parts may share a mesh, whose shape is then cooked once.
  std::set<std::shared_ptr<MeshShape>> shapes;
  for (const Ref<Renderer>& part : parts) {
    if (form == Form::Box || !part || !part->mesh()->readable() || (form == Form::Hull && !CanHull(*part->mesh())))
      continue;
    const std::shared_ptr<MeshShape>& shape = part->mesh()->Solid();
    if (!shape->Cooked(form == Form::Hull)) shapes.insert(shape);
  }
  if (shapes.empty()) co_return;
  co_await Workers::Run([all = std::vector(shapes.begin(), shapes.end()), hull = form == Form::Hull] {
    Workers::Each(all.size(), [&](size_t i) { all[i]->Cook(hull); });
  });
}

Collider* PartColliders::Add(Renderer& part, Form form, bool through) {
  constexpr float Picture = 0.2f, Thinnest = 0.005f, Thin = 0.01f;
  const Own<Mesh>& mesh = part.mesh();
  if (!mesh) return nullptr;
  Node& node = part.node();
  Collider& made = node.Add<Collider>([&](Collider& collider) {
    // What remains in `size` decides the shape: it is cleared once a mesh is set, otherwise a box
    // follows. Unreadable meshes and flat ones in hull form end up there. A flat panel 3 metres
    // long becomes 0.03 thick, one of 0.3 metres gets the minimum of 0.005.
    Vector3 size = mesh->bounds.size();
    if (As<SpriteRenderer>(part)) {
      size.z = Picture;
    } else if (mesh->readable() && (form == Form::Hollow || (form == Form::Hull && CanHull(*mesh)))) {
      collider.SetMesh(mesh->Solid(), form == Form::Hull);
      size = {};
    }
    if (size != Vector3{})
      collider.SetBox(mesh->bounds.center(),
                      Max(size, One * std::max(Thinnest, Thin * std::max({size.x, size.y, size.z}))));
    collider.SetTrigger(through);
  });
  node.layer = static_cast<uint8_t>(Layers::Number("Grabbable"));
  return &made;
}
