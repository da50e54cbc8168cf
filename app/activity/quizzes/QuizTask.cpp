#include "app/activity/quizzes/QuizTask.h"

#include "app/activity/quizzes/QueltQuizzes.h"
#include "app/interface/kit/QueltNumbers.h"

namespace Quelt::Creator {

namespace {

TaskConditions::Options Mine() {
  TaskConditions::Options options;
  for (const QuizDef& quiz : QueltQuizzes::Mine()) options.push_back({quiz.id, quiz.Name()});
  TaskConditions::SortByName(options);
  return options;
}

}  // namespace

void QuizTask::BuildFields(Node& page, TaskCondition& condition, const Action<>& changed) const {
  TaskConditions::Pick(page, "objectives.field.quiz", Mine(), std::string(condition.Target()),
                       Action<const std::string&>([&condition, changed](const std::string& quiz) {
                         condition.target = quiz;
                         changed();
                       }));
  TaskConditions::Number(page, "objectives.field.minScore", condition.min,
                         Action<float>([&condition, changed](float min) {
                           condition.min = min;
                           changed();
                         }),
                         "objectives.field.minScore.unit");
}

bool QuizTask::Met(const TaskCondition& condition, const ObjectiveCheck&) const {
  if (condition.Target().empty()) return false;
  const std::optional<QuizResult> result = QueltQuizzes::ResultOf(std::string(condition.Target()));
  return result && result->score >= static_cast<double>(condition.min);
}

std::string QuizTask::Summary(const TaskCondition& condition) const {
  const std::string name = TaskConditions::NameOf(Mine(), condition.Target());
  if (condition.min <= 0) return QueltLoc::Get("objectives.sum.quiz", {name});
  return QueltLoc::Get("objectives.sum.quizMin",
                       {name, Numbers::Format(condition.min, "0.#", UI::QueltNumbers::Shown())});
}

void QuizTask::Defaults(TaskCondition& condition) const { TaskConditions::Choose(condition.target, Mine()); }

}  // namespace Quelt::Creator
