#pragma once
#include <optional>

#include "app/interface/kit/EditMarks.h"
#include "engine/scene/Node.h"

class Visual;

// How large things are as they are drawn.
class EditBounds {
 public:
  static constexpr float Least = 0.05f;  // metres along each side, so that flat things can be got hold of
  // The bounds of everything shown below the root, in the space of another node, or in the world. None if nothing is.
  static std::optional<Bounds> TryMeasure(const Node& space, const Node& root) {
    return Measure(space.world().Inverse(), root);
  }
  static std::optional<Bounds> TryMeasureWorld(const Node& root) { return Measure(Matrix4(), root); }

  // A thing in its own measure, without what hangs under it: other things, which come and go.
  static std::optional<Bounds> TryMeasureAlone(const Node& thing) {
    return Measure(thing.world().Inverse(), thing, true);
  }

  // The same without a least size, in any measure. Empty where nothing is shown.
  static Bounds Exact(const Matrix4& toSpace, const Node& root, bool alone = false);

  static bool IsInWorld(const Visual& visual);

 private:
  static std::optional<Bounds> Measure(const Matrix4& toSpace, const Node& root, bool alone = false);
};
