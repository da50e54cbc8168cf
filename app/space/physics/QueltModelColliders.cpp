/*
 * Turns the collision meshes found in a model into colliders on its parts, and switches them as
 * the body changes between resting and moving. Build collects the shapes, cooks those that are not
 * boxes on workers, then adds the colliders and calls Refresh. Refresh, repeated from OnFrame,
 * reads the body's state and hands it to Wear, which does the switching.
 */
#include "app/space/physics/QueltModelColliders.h"

#include "app/files/models/GlbScenes.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "app/space/nodes/EditBounds.h"
#include "app/space/physics/QueltHull.h"
#include "base/Workers.h"
#include "engine/physics/Body.h"
#include "engine/render/Renderer.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Layers.h"
#include "engine/shapes/MeshShape.h"

Task<> QueltModelColliders::Build(Ref<Node> element, Ref<Node> model) {
  struct Shape {
    Ref<Node> node;
    Own<Mesh> mesh;
  };
  // Holds on to the meshes, because the renderers they came from are destroyed within the loop.
  std::vector<Shape> found;
  std::vector<std::shared_ptr<MeshShape>> hollow;
  for (Node* node : QUELT::GlbTools::GlbColliders::Find(model.Get())) {
    auto* shown = node->Get<Renderer>();
    const Own<Mesh>& mesh = found.emplace_back(Shape{Ref<Node>(node), shown->mesh()}).mesh;
    if (!IsBox(*mesh)) hollow.push_back(mesh->Solid());
    DestroyNow(*shown);
  }
  // Comes before the check for an empty result, so a model without shapes still clears those of
  // the one before.
  if (auto* known = element->Get<QueltModelColliders>()) known->Drop();
  if (found.empty()) co_return;
  if (!hollow.empty()) {
    co_await Workers::Run([hollow] { Workers::Each(hollow.size(), [&](size_t i) { hollow[i]->Cook(false); }); });
  }
  // The element or single parts may have gone while the workers cooked, so both are checked again
  // after the wait.
  if (!element) co_return;
  auto& made = element->Need<QueltModelColliders>();
  for (const Shape& shape : found) {
    if (!shape.node) continue;
    shape.node->layer = static_cast<uint8_t>(Layers::Number("Grabbable"));
    made.shapes_.emplace_back(shape.node->Add<Collider>([&](Collider& collider) {
      if (IsBox(*shape.mesh))
        collider.SetBox(shape.mesh->bounds.center(), shape.mesh->bounds.size());
      else
        collider.SetMesh(shape.mesh->Solid(), false);
    }));
  }
  made.Refresh();
}

void QueltModelColliders::Drop() {
  for (const Ref<Collider>& shape : shapes_) {
    if (shape) DestroyNow(*shape);
  }
  shapes_.clear();
  if (whole_) DestroyNow(*whole_);
}

bool QueltModelColliders::IsBox(const Mesh& mesh) {
  const Vector3 middle = mesh.bounds.center(), half = mesh.bounds.size() / 2;
  // The tolerance follows the largest half side: halves of 1, 0.5 and 0.25 allow 0.004 on each
  // axis.
  const float near = 0.004f * std::max({half.x, half.y, half.z});
  auto atCorner = [&](Vector3 corner) {
    Vector3 off = corner - middle;
    return std::abs(std::abs(off.x) - half.x) <= near && std::abs(std::abs(off.y) - half.y) <= near &&
           std::abs(std::abs(off.z) - half.z) <= near;
  };
  // Twelve triangles make 36 indices, two triangles for each side of a box. The number of
  // positions is left open, since corners may be repeated.
  return mesh.readable() && mesh.indices.size() == 36 && std::ranges::all_of(mesh.positions, atCorner);
}

bool QueltModelColliders::Owns(const Collider& collider) const {
  return whole_ == &collider ||
         std::ranges::any_of(shapes_, [&](const Ref<Collider>& one) { return one == &collider; });
}

void QueltModelColliders::Refresh() {
  auto* body = node().Above<Body>();
  Wear(!body || body->kinematic());
}

void QueltModelColliders::Wear(bool still) {
  auto* hull = node().Get<QueltHull>();
  auto* element = node().Get<RuntimeMadeObject>();
  const bool solid = (!hull || hull->Wearing().empty()) && !(element && element->isTrigger);
  bool anyHollow = false;
  for (const Ref<Collider>& shape : shapes_) {
    if (!shape) continue;
    bool hollow = shape->kind() == Collider::Kind::Hollow;
    anyHollow = anyHollow || hollow;
    shape->SetEnabled(solid && (still || !hollow));
  }
  // The box around everything is made at the first need and then only switched. If measuring gives
  // nothing, the next Refresh tries again.
  const bool needed = solid && !still && anyHollow;
  if (needed && !whole_) {
    if (std::optional<Bounds> all = EditBounds::TryMeasure(node(), node())) {
      whole_ = Ref<Collider>(node().Add<Collider>([&](Collider& made) { made.SetBox(all->center(), all->size()); }));
    }
  }
  if (whole_) whole_->SetEnabled(needed);
}

void QueltModelColliders::BeforeFree(Node& element) {
  // Passes false outright, since Refresh would still find a kinematic body here and keep the
  // hollow shapes on.
  if (auto* own = element.Get<QueltModelColliders>()) own->Wear(false);
}

void QueltModelColliders::OnFrame() {
  if (Clock::RealTime() < next_) return;
  next_ = Clock::RealTime() + LooksEvery;
  Refresh();
}
