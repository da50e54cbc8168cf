#pragma once
#include <algorithm>
#include <cmath>
#include <optional>
#include <string>

#include "base/AnyOf.h"
#include "base/Numbers.h"
#include "base/PerRoom.h"

namespace Quelt::Creator {

// The tools of the learner here, for windows of features that come before the kit:
// `if ((*KitTools::Has)("calculator")) ...`
struct KitTools {
  static inline PerRun<AnyOf<const std::string&>> Has;
  static inline PerRun<Event<const std::string&>> OpenBeside;  // the window that is open
  static inline PerRoom<std::optional<double>> result;         // of the calculator; none yet
  // A result as it stands there, with as many decimals as small numbers need: "0.000000001".
  static std::string Say(double result) {
    constexpr int Decimals = 8, Figures = 6, Most = 40;
    const double size = std::abs(result);
    const int needs = size > 0 ? Figures - 1 - static_cast<int>(std::floor(std::log10(size))) : 0;
    return Numbers::Format(result, "0." + std::string(static_cast<size_t>(std::clamp(needs, Decimals, Most)), '#'));
  }
};

}  // namespace Quelt::Creator
