#pragma once
#include "app/space/elements/ElementFeature.h"

namespace Quelt::Creator {

struct SeenFirstBlock {
  int order = 0;  // the newest has the highest
  FIELDS(order)
};

// What people look at who come in, unless a point says how they arrive. Each ready-made activity marks the thing where
// it begins, and the newest of them counts.
class SeenFirst final : public ElementFeature<SeenFirstBlock> {
 public:
  static constexpr const char* Kind = "seenFirst";
  static Json BlockOfNext();
  static std::optional<float> HeadingFrom(Vector3 feet);  // none: nothing of that sort can be seen from there
};

}  // namespace Quelt::Creator
