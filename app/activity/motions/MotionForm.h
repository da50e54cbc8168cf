#pragma once
#include "app/activity/motions/QueltAnimations.h"
#include "app/interface/panels/CreatorUI.h"

namespace Quelt::Creator {

// The fields with which somebody adjusts a motion of theirs.
class MotionForm {
 public:
  static constexpr size_t LongestName = 80;
  static constexpr float LabelWidth = 130;
  using Find = std::function<MotionDef*()>;  // the one that is open; none if it is gone
  // `changed` hears false while somebody still drags.
  static void Add(Node& column, const Find& motion, const Action<bool>& changed, QueltAnimations::Entry entry);
  static void AddName(Node& column, const Find& motion, const Action<bool>& changed);  // where no title has it
  static std::string CategoryName(std::string_view category);
};

}  // namespace Quelt::Creator
