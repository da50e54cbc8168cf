/*
 * Places a loaded model below a parent, then destroys the mesh nodes whose names mark them as
 * collision shapes, unless the caller asks to keep them.
 */
#include "app/files/models/GlbScenes.h"

#include "engine/render/Renderer.h"

namespace QUELT::GlbTools {

std::vector<Node*> GlbColliders::Find(const Node* root) {
  std::vector<Node*> found;
  if (!root) return found;
  for (Renderer* shown : root->AllBelow<Renderer>()) {
    if (shown->mesh() && shown->node().name.starts_with(Prefix)) found.push_back(&shown->node());
  }
  return found;
}

void GlbColliders::Remove(const Node* root) {
  std::vector<Ref<Node>> all;
  for (Node* node : Find(root)) all.emplace_back(node);
  for (Ref<Node>& node : all) {
    if (node) DestroyNow(*node);  // it may have gone with one above it
  }
}

// A model without a default scene but with exactly one scene gets number 0. In other cases this is
// empty, and `InstantiateAsync` passes -1 on.
std::optional<int> GlbScenes::Pick(const Model& import) {
  return import.DefaultScene() < 0 && import.SceneCount() == 1 ? std::optional(0) : std::nullopt;
}

Task<Ref<Node>> GlbScenes::InstantiateAsync(Own<Model> import, Ref<Node> parent, bool colliders, bool unbroken) {
  if (!import || !parent) co_return nullptr;
  const int scene = Pick(*import).value_or(-1);
  Ref<Node> placed = unbroken ? Ref<Node>(import->Place(*parent, scene)) : co_await import->PlaceInTurns(parent, scene);
  if (placed && !colliders) GlbColliders::Remove(placed.Get());
  co_return placed;
}

}  // namespace QUELT::GlbTools
