#pragma once
#include <span>

#include "engine/interface/graphics/Image.h"
#include "engine/physics/Collider.h"
#include "engine/render/Renderer.h"

namespace Quelt::UI {

// The parts of an object, for those who look at them every frame: searched again only when its tree has another
// size, or one of them has gone. Read the lists; don't keep them.
class QueltParts {
 public:
  static std::span<Renderer* const> Renderers(const Node* root);
  static std::span<Collider* const> Colliders(const Node* root);
  static std::span<Renderer* const> Shapes(const Node* root);       // what draws meshes and is no text
  static std::span<TextureImage* const> Screens(const Node* root);  // films and pictures on its interfaces
  static bool DrawnBounds(const Node* root, Bounds& bounds);        // around what is drawn now
  static void Forget();
};

}  // namespace Quelt::UI
