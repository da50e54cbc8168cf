#pragma once
#include <string>

namespace Quelt::Creator {

class QueltObjectives;
struct TaskDef;

// What keeps some people from a task though others can do it, or keeps them from it once they have done those before.
// As the key of a text for its makers; empty: nothing does.
struct TaskObstacles {
  static std::string Of(const QueltObjectives& list, const TaskDef& task);
};

}  // namespace Quelt::Creator
