/*
 * Turns moments of a quiz into events for the session's log: launch, answer, finish and leave.
 * Those about an attempt go through the local Record, which checks whether logging is on and adds
 * which attempt and whose it is; a launch has no attempt yet and is written directly. The keys are
 * a contract with QuizHistory, which reads answers and finishes back by the same names.
 */
#include "app/activity/quizzes/results/QuizLog.h"

#include "app/activity/questions/QuestionTypes.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "app/network/hub/QueltSessions.h"
#include "engine/scene/Clock.h"

namespace Quelt::Creator {

namespace {

// Keeps the key in the event with null as its value, so an absent value can be told from a key
// that wasn't logged.
template <class T>
Json OrNull(const std::optional<T>& value) {
  return value ? Json(*value) : Json();
}

// QuizHistory groups events by "who" and, where that is empty, by "attempt", so both are added
// here for each kind of event.
void Record(const QuizAttempt& attempt, const char* type, Json data) {
  if (!QuizLog::Records(attempt)) return;
  data["attempt"] = attempt.attempt;
  data["who"] = attempt.LogName();  // the answers of one person belong together, also where nobody is named
  QueltSessions::Record({.sys = "quiz",
                         .type = type,
                         .ref = attempt.def->id,
                         .ver = attempt.def->version,
                         .run = attempt.run ? attempt.run->run : "",
                         .data = std::move(data),
                         .anonymous = attempt.def->Anonymous()});
}

}  // namespace

// The quiz and the run must both agree, where there is a run; previews and offline play leave no
// trace.
bool QuizLog::Records(const QuizAttempt& attempt) {
  return !attempt.preview && (!attempt.run || attempt.run->record) && attempt.def->settings.record &&
         QueltCreatorNet::Online();
}

void QuizLog::Launched(const QuizRunState& run, const QuizDef& quiz) {
  if (!run.record || !quiz.settings.record) return;
  QueltSessions::Record({.sys = "quiz",
                         .type = "launch",
                         .ref = quiz.id,
                         .ver = quiz.version,
                         .run = run.run,
                         .data = Json{{"live", run.live}, {"to", OrNull(run.to)}, {"role", OrNull(run.role)}},
                         .user = run.by,
                         .anonymous = quiz.Anonymous()});
}

void QuizLog::Answered(const QuizAttempt& attempt, const QuizItem& item, const QuizAnswer& answer) {
  // Record checks this again, but stopping here saves describing an answer nobody will log.
  if (!Records(attempt)) return;
  const IQuestionType* type = QuestionTypes::Get(item.type);
  Json data{{"q", item.id}, {"name", OrNull(item.name)}, {"qtype", item.type}};
  // Question and answer are put into words in the quiz's main language, so that the log reads the
  // same whatever language somebody played in.
  data["question"] = QuestionTypes::Say(item.text, attempt.def->mainLanguage);
  data["answer"] = type ? answer.answer : Json();
  data["text"] =
      type && !answer.answer.is_null() ? Json(type->Describe(item, answer.answer, attempt.def->mainLanguage)) : Json();
  // Null for an ungraded question, which QuizHistory::Right returns as no value, not as wrong.
  data["right"] = attempt.IsGraded(item) ? Json(answer.right) : Json();
  data["points"] = FromFloat(answer.points);
  data["ms"] = answer.ms;
  data["attempt"] = attempt.attempt;
  data["tries"] = answer.tries;
  data["skipped"] = answer.skipped;
  data["review"] = OrNull(answer.review);
  // Left out when nothing is held. If a host accepts the answer, QuizHistory::Points adds this to
  // the points above.
  if (answer.held > 0) data["held"] = FromFloat(answer.held);
  Record(attempt, "answer", std::move(data));
}

void QuizLog::Finished(const QuizAttempt& attempt, const QuizResult& result, bool decided) {
  Json data{{"score", result.score}, {"total", FromFloat(result.total)}, {"percent", result.percent}};
  data["passed"] = attempt.def->IsGraded() ? Json(result.passed) : Json();
  // Its presence alone tells a reader that the attempt was stopped, so it must not be written for
  // others.
  if (attempt.Stopped) data["reachable"] = FromFloat(attempt.Reachable());
  data["needed"] = result.needed;
  // Points by question id. Without an entry the key doesn't appear at all.
  for (const auto& [question, points] : result.waiting) data["waiting"][question] = FromFloat(points);
  for (const auto& [question, points] : result.unread) data["unread"][question] = FromFloat(points);
  if (decided) data["decided"] = true;
  data["right"] = result.right;
  data["asked"] = result.asked;
  data["ms"] = result.ms;
  Record(attempt, "finish", std::move(data));
}

void QuizLog::Left(const QuizAttempt& attempt) {
  // The clock's difference is taken times 1000: 12.5 seconds are logged as 12500.
  Record(attempt, "leave",
         {{"asked", attempt.answers.size()}, {"ms", Numbers::ToInt((Clock::RealTime() - attempt.StartedAt()) * 1000)}});
}

}  // namespace Quelt::Creator
