#pragma once
#include <vector>

#include "base/Math.h"

// What remains of a way that somebody walked: its corners, and its two ends.
class RecordedWay {
 public:
  static std::vector<Vector3> Tidied(const std::vector<Vector3>& places, float apart);
};
