#pragma once
#include "engine/scene/Node.h"

namespace Quelt::UI {

// Finds a part of an older screen, also when it has moved since its path was written down.
class QueltHudPath {
 public:
  static Node* Resolve(Node* root, std::string_view path, bool preferButton = false);
};

}  // namespace Quelt::UI
