#pragma once
#include "engine/interface/graphics/Image.h"

namespace Quelt::Interactables {

// Photographs of lab objects and kits for the catalogue. Each is taken once, when it is first needed, and one after
// another, so that the window opens at once.
struct LabPictures {
  static constexpr int Width = 232, Height = 150;
  // The picture of a template, or of a kit by its name. `come` isn't called if there is nothing to see.
  static void Bring(const std::string& prefab, const Action<const Own<Sprite>&>& come);
};

}  // namespace Quelt::Interactables
