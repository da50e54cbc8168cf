/*
 * Looks for a node by its exact path, first from the root and then from each of its children. If
 * that fails, it searches the whole tree by name.
 */
#include "app/interface/kit/QueltHudPath.h"

#include "engine/interface/controls/Control.h"

namespace Quelt::UI {

namespace {

// Goes depth first. When a button is preferred, the first match without one is kept in reserve
// while the search goes on for a button of that name.
Node* Named(Node& root, std::string_view name, bool preferButton) {
  Node* first = nullptr;
  for (Node* child : root.children()) {
    if (child->name == name) {
      if (!preferButton || child->Get<Button>()) return child;
      if (!first) first = child;
    }
    Node* below = Named(*child, name, preferButton);
    if (below && (!preferButton || below->Get<Button>())) return below;
    if (!first) first = below;
  }
  return first;
}

}  // namespace

Node* QueltHudPath::Resolve(Node* root, std::string_view path, bool preferButton) {
  if (!root || path.empty()) return nullptr;
  if (Node* found = root->Child(path)) return found;
  for (Node* child : root->children()) {
    if (Node* found = child->Child(path)) return found;
  }
  if (Node* found = Named(*root, path, preferButton)) return found;
  size_t slash = path.rfind('/');
  // Only the last part of the path still counts here: "Old/Panel/Close" is searched for as
  // "Close".
  return slash == std::string_view::npos ? nullptr : Named(*root, path.substr(slash + 1), preferButton);
}

}  // namespace Quelt::UI
