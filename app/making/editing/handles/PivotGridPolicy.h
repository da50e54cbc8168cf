#pragma once
#include <optional>

#include "base/Math.h"

// Pivots by choice: nine cells, row by row from the upper left, and three depths from the front.
namespace Quelt::Editing::PivotGridPolicy {

inline constexpr int Columns = 3, CellCount = 9, DepthCount = 3, CentreCell = 4, CentreDepth = 1;

inline float DepthOffset(int depth) { return static_cast<float>(1 - std::clamp(depth, 0, DepthCount - 1)) * 0.5f; }
inline Vector3 PivotFor(int cell, int depth) {
  cell = std::clamp(cell, 0, CellCount - 1);
  return {static_cast<float>(cell % Columns - 1) * 0.5f, static_cast<float>(1 - cell / Columns) * 0.5f,
          DepthOffset(depth)};
}

// -1, 0 or 1; none beside the grid.
inline std::optional<int> TryReadStep(float value) {
  const float step = std::round(value * 2);
  if (std::abs(step) > 1 || std::abs(value - step * 0.5f) > 0.001f) return {};
  return static_cast<int>(step);
}
inline std::optional<int> TryReadCell(Vector3 pivot) {
  const auto across = TryReadStep(pivot.x), up = TryReadStep(pivot.y);
  return across && up ? std::optional((1 - *up) * Columns + *across + 1) : std::nullopt;
}
inline std::optional<int> TryReadDepth(Vector3 pivot) {
  const auto step = TryReadStep(pivot.z);
  return step ? std::optional(1 - *step) : std::nullopt;
}

}  // namespace Quelt::Editing::PivotGridPolicy
