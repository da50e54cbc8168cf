#pragma once
#include <optional>

#include "base/Math.h"

class Node;

// Finds the place for a new thing: on the floor or a table, where it fits and can be seen.
struct RoomyFloor {
  // On what one looks at. None where that is far away, or full.
  static std::optional<Vector3> Looked(Vector3 size, const Node* own = nullptr);
  // At the start or near it. What the thing meets of itself doesn't count.
  static Vector3 Near(Vector3 start, Vector3 size, const Node* own = nullptr);  // metres
  static bool IsFree(const Bounds& place, const Node* own);                     // nothing else stands there
  // From side to side under no panel, and behind no wall and no other thing.
  static bool IsSeen(Vector3 place, Vector3 size, const Node* own = nullptr);
};
