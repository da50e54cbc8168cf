/*
 * Searches the node tree below a lab object for pieces by name, and measures them from their
 * meshes and renderers. The searches also visit inactive nodes, while BoundsOf leaves them out
 * together with all that hangs below them.
 */
#include "app/lab/core/LabParts.h"

#include "base/AlongGround.h"
#include "engine/render/Renderer.h"

namespace Quelt::Interactables {

namespace {

const Mesh* MeshOf(const Node& node) {
  const auto* renderer = node.Get<Renderer>();
  return renderer ? renderer->mesh().Get() : nullptr;
}

void AddBounds(const Node& node, Bounds& to) {
  if (!node.active()) return;
  for (const Own<Component>& component : node.components()) {
    auto* renderer = As<Renderer>(*component);
    // Lines, smoke and beams of light have no shape of their own: a laser is as large as its body.
    if (!renderer || !renderer->enabled() || !renderer->mesh()) continue;
    if (const Bounds& one = renderer->WorldBounds(); !one.Empty()) to.Add(one);
  }
  for (const Node* child : node.children()) AddBounds(*child, to);
}

}  // namespace

Node* LabParts::Find(Node* root, std::string_view ending) {
  // Depth first, so a match deep under the first child comes before a second child that matches
  // itself. A null root gives null.
  if (!root || root->name.ends_with(ending)) return root;
  for (Node* child : root->children()) {
    if (Node* found = Find(child, ending)) return found;
  }
  return nullptr;
}

// Adds to `into` without clearing it, so results of several searches can be gathered.
void LabParts::FindAll(Node& root, std::string_view part, std::vector<Node*>& into) {
  if (root.name.find(part) != std::string::npos) into.push_back(&root);
  for (Node* child : root.children()) FindAll(*child, part, into);
}

Bounds LabParts::BoundsOf(const Node& root) {
  Bounds bounds;
  AddBounds(root, bounds);
  // Callers get a usable centre even if nothing is shown.
  if (bounds.Empty()) bounds.Add(root.position());
  return bounds;
}

Quaternion LabParts::Upright(const Node& thing) { return Quaternion::Looking(HeadingOf(thing.forward())); }

Vector3 LabParts::Size(const Node& node) {
  const Mesh* mesh = MeshOf(node);
  // The mesh bounds are without scale: a width of 2 at scale 0.5 gives 1. No mesh gives zero.
  return mesh ? mesh->bounds.size() * node.worldScale() : Vector3{};
}

Vector3 LabParts::ThinAxis(const Node& node, Vector3 behind) {
  const Mesh* mesh = MeshOf(node);
  if (!mesh) return node.forward();
  const Vector3 size = mesh->bounds.size();
  // A size of 0.4, 0.3, 0.01 gives Forward; between equal sides x goes before y, and y before z.
  const Vector3 thinnest = size.x <= size.y && size.x <= size.z ? Vector3{1, 0, 0} : size.y <= size.z ? Up : Forward;
  const Vector3 axis = node.rotation() * thinnest;
  return Dot(axis, node.Get<Renderer>()->WorldBounds().center() - behind) < 0 ? -axis : axis;
}

}  // namespace Quelt::Interactables
