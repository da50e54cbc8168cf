#pragma once
#include <cmath>
#include <limits>

namespace Quelt::Creator {

// Of those that have a value at all (no NaN); NaN if none has.
template <class List, class F>
float AverageOf(const List& all, F valueOf) {
  float sum = 0;
  int count = 0;
  for (const auto& one : all) {
    const float value = valueOf(one);
    if (std::isnan(value)) continue;
    sum += value;
    ++count;
  }
  return count ? sum / static_cast<float>(count) : std::numeric_limits<float>::quiet_NaN();
}

}  // namespace Quelt::Creator
