#pragma once
#include "base/data/Record.h"

namespace Quelt::Creator {

// When a task is done: a kind of condition, and what that kind needs to know.
struct TaskCondition {
  static constexpr const char* Script = "script";  // only scripts and hosts close it
  std::string kind = Script;
  std::optional<std::string> target, extra, item;
  int32_t count = 1;
  float radius = 1.5f;  // metres
  float min = 0;
  bool rightOnly = true;
  std::vector<std::string> tasks;
  FIELDS(kind, target, extra, item, count, radius, min, rightOnly, tasks)

  std::string_view Target() const { return target ? *target : std::string_view(); }
  std::string_view Extra() const { return extra ? *extra : std::string_view(); }
  std::string_view Item() const { return item ? *item : std::string_view(); }
};

}  // namespace Quelt::Creator
