#pragma once
#include "app/activity/conditions/TaskConditions.h"

namespace Quelt::Creator {

// A task that is done by passing a quiz: the quiz says what that takes, and the task can ask for more. The quiz opens
// with the task, unless a script of the scene starts it, or its makers say that somebody leads it.
class QuizTask final : public ITaskCondition {
 public:
  std::string_view Id() const override { return "quiz"; }
  std::string_view Icon() const override { return "quiz"; }
  void BuildFields(Node& page, TaskCondition& condition, const Action<>& changed) const override;
  bool Met(const TaskCondition& condition, const ObjectiveCheck& check) const override;
  bool Lost(const TaskCondition& condition, const RoomPlayer* player) const override;
  std::string Summary(const TaskCondition& condition) const override;
  void Defaults(TaskCondition& condition) const override;
  void Begin(const TaskCondition& condition, bool isOnly) const override;
  std::string OpenKey(const TaskCondition& condition) const override;
  std::string WaitsKey(const TaskCondition& condition) const override;
  void Open(const TaskCondition& condition) const override;
  std::string Problem(const TaskCondition& condition) const override;
  static bool ScriptStarts(const std::string& quiz);
};

}  // namespace Quelt::Creator
