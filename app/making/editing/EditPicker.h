#pragma once
#include <span>

#include "app/making/editing/state/EditTarget.h"
#include "engine/render/Camera.h"

namespace Quelt::Editing {

// Finds the thing under the pointer: the front-most one that is seen there, or very near, so that thin things can be
// hit too. What can't be edited hides what stands behind it.
class EditPicker {
 public:
  static constexpr int Region = 5;  // pixels across that are looked at
  static IEditTarget* Pick(const Camera& camera, Vector2 point);

  static std::optional<Bounds> TryMeasure(const IEditTarget& target);  // in the world
  static std::optional<Bounds> TryMeasureLocal(const IEditTarget& target);
  static std::optional<Bounds> TryMeasureAll(std::span<const Ref<IEditTarget>> targets);
};

}  // namespace Quelt::Editing
