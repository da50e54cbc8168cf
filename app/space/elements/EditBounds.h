#pragma once
#include <optional>

#include "engine/scene/Node.h"

// Marks what only helps to edit or to wait: it counts neither for the size of things nor for what people bump into.
class EditExcludeFromBounds final : public Component {};

// How large things are as they are drawn.
class EditBounds {
 public:
  static constexpr float Least = 0.05f;  // metres along each side, so that flat things can be got hold of
  // Of all that is shown below the root, in the measure of another node. None where nothing is.
  static std::optional<Bounds> TryMeasure(const Node& space, const Node& root);
};
