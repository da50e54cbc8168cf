#pragma once
#include "base/Record.h"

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

  std::string Target() const { return target.value_or(""); }
  std::string Extra() const { return extra.value_or(""); }
  std::string Item() const { return item.value_or(""); }
};

}  // namespace Quelt::Creator
