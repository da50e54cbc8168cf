#pragma once
#include "base/Math.h"
#include "engine/scene/Node.h"

namespace Quelt::Interactables {

// Finds and measures the pieces of a lab object.
struct LabParts {
  static Node* Find(Node* root, std::string_view ending);  // the first whose name ends so, itself included; or none
  static void FindAll(Node& root, std::string_view part, std::vector<Node*>& into);  // whose name contains it
  static Bounds BoundsOf(const Node& root);      // in the world, of all that is shown; a point where there is nothing
  static Quaternion Upright(const Node& thing);  // as it stands on a bench: it keeps its heading
  static Vector3 Size(const Node& node);         // of its own mesh, in metres along its own axes
  static Vector3 ThinAxis(const Node& node, Vector3 behind);  // across its flat mesh, away from that point
};

}  // namespace Quelt::Interactables
