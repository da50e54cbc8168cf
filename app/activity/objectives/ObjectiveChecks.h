#pragma once
#include <string>

namespace Quelt::Creator {

class QueltObjectives;
struct TaskDef;

// What is missing so that people can do their tasks, and what waits for them that nobody ever starts.
struct ObjectiveChecks {
  static void Register();
  static std::string ProblemOf(const QueltObjectives& list,
                               const TaskDef& task);  // nobody can do it; empty: people can
};

}  // namespace Quelt::Creator
