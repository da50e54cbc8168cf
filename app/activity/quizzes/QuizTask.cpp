/*
 * Lets a task ask for a quiz: it offers the fields, opens the quiz, and says whether the task is
 * met, lost or not ready. A condition holds the quiz as its target, the points needed as `min`,
 * and in `extra` whether a host starts it. Begin and OpenKey share OpensItself to decide whether
 * the task may open the quiz. Open either launches it for all or goes on with a run before it asks
 * for a new one. All tasks share askedAt, which holds back a second request.
 */
#include "app/activity/quizzes/QuizTask.h"

#include "app/activity/players/QueltPlayers.h"
#include "app/activity/quizzes/QueltQuizzes.h"
#include "app/activity/quizzes/QuizChecks.h"
#include "app/activity/quizzes/QuizLaunch.h"
#include "app/blocks/pages/SceneBlocks.h"
#include "app/interface/focus/ScreenBusy.h"
#include "app/interface/kit/QueltNumbers.h"
#include "app/interface/notices/PlayNotice.h"
#include "app/making/documents/QueltOrganizer.h"
#include "engine/scene/Clock.h"

namespace Quelt::Creator {

namespace {

constexpr const char* ByHost = "host";  // a task's `extra`: a host starts the quiz, for all at once
constexpr double Takes = 5;             // seconds until a quiz that was asked for is there
// Starts at -5, so a request at time 0 already passes: 0 - (-5) is not less than 5.
PerRun<double> askedAt{-Takes};

TaskConditions::Options Offered(std::string_view chosen = {}) {
  TaskConditions::Options options;
  for (const QuizDef& quiz : QueltQuizzes::Here())
    options.push_back({quiz.id, quiz.Name(), QueltOrganizer::BelongsHere(QuizDef::Kind, quiz.id)});
  TaskConditions::SortByName(options);
  // The chosen quiz stays in the list even if it isn't among those here, so that the field can
  // still show it.
  if (!chosen.empty()) TaskConditions::Keep(options, chosen, QuizLibrary::Library().NameOf(std::string(chosen)));
  return options;
}

// Its task opens it: also one that a host starts, where there is none.
bool OpensItself(const TaskCondition& condition) {
  // With "host" set, it waits while somebody hosts here, and also for a person who doesn't lead.
  // Only a leader without any host opens it from the task. A quiz that a script starts is never
  // opened by its task.
  const bool waitsForHost = condition.Extra() == ByHost && (QueltPlayers::HostsHere() || !QueltPlayers::Leads());
  return !condition.Target().empty() && !waitsForHost && !QuizTask::ScriptStarts(std::string(condition.Target()));
}

// Somebody has started it for them, or they have it from before.
bool HasRun(std::string_view quiz) {
  // Runs that are over count too, so a task doesn't hand out the same quiz again by itself.
  return std::ranges::any_of(QueltQuizzes::Runs(), [&](const QuizRunState& run) {
    return run.quiz == quiz && run.IsFor(QueltCreatorNet::Me());
  });
}

// Until then nobody has it.
bool WaitsForHost(const TaskCondition& condition) {
  return !condition.Target().empty() && condition.Extra() == ByHost && !HasRun(condition.Target());
}

bool IsPlaying() {
  const QuizAttempt* now = QueltQuizzes::Playing();
  return now && !now->preview && !now->Over();
}

// Points that somebody can get in it; none where it has none.
std::optional<float> MostOf(const TaskCondition& condition) {
  // No value means that the quiz is unknown, while 0 means that it is known and has no points.
  // Callers fall back to the condition's own minimum in the first case.
  const std::string id(condition.Target());
  const auto quiz = id.empty() ? nullptr : QueltQuizzes::Known(id);
  return quiz ? std::optional(quiz->HasPoints() ? quiz->TotalPoints() : 0) : std::nullopt;
}

// The quiz may have got shorter since.
double NeededFor(const TaskCondition& condition) {
  // If 10 points are asked for and the quiz now has 8, then 8 are enough; without points, 0 are.
  return static_cast<double>(std::min(condition.min, MostOf(condition).value_or(condition.min)));
}

}  // namespace

bool QuizTask::ScriptStarts(const std::string& quiz) {
  constexpr std::string_view Starts[]{"quiz_start"};
  // Blocks may name the quiz by its id, its name or its scenario name. While the quiz isn't known,
  // only the id is looked for.
  std::vector<std::string> names{quiz};
  if (const auto known = QueltQuizzes::Known(quiz)) {
    names.push_back(known->Name());
    names.push_back(known->scenarioName.value_or(""));
  }
  return SceneBlocks::HasFor(Starts, names);
}

void QuizTask::BuildFields(Node& page, TaskCondition& condition, const Action<>& changed) const {
  // The handlers write straight into the condition by reference, so it must live as long as the
  // page.
  TaskConditions::Pick(page, {"objectives.field.quiz", "quizzes"}, Offered(condition.Target()),
                       std::string(condition.Target()),
                       Action<const std::string&>([&condition, changed](const std::string& quiz) {
                         condition.target = quiz;
                         changed();
                       }));
  TaskConditions::Number(page, "objectives.field.minScore", condition.min,
                         Action<float>([&condition, changed](float min) {
                           // More than the quiz can give is cut down to its total, so that the
                           // task can be met.
                           condition.min = std::min(min, MostOf(condition).value_or(min));
                           changed();
                         }),
                         "objectives.field.minScore.unit");
  const auto quiz = condition.Target().empty() ? nullptr : QueltQuizzes::Known(std::string(condition.Target()));
  if (quiz && quiz->IsGraded() && quiz->settings.passMark > 0)
    CreatorUI::Hint(page, "objectives.field.passMark.hint", {quiz->settings.passMark});
  CreatorUI::SwitchRow(page, "objectives.field.quizOpens", "objectives.field.quizOpens.hint",
                       condition.Extra() != ByHost, Action<bool>([&condition, changed](bool on) {
                         condition.extra = on ? std::nullopt : std::optional<std::string>(ByHost);
                         changed();
                       }));
}

bool QuizTask::Met(const TaskCondition& condition, const ObjectiveCheck&) const {
  if (condition.Target().empty()) return false;
  const std::optional<QuizResult> result = QueltQuizzes::ResultOf(std::string(condition.Target()));
  // Two separate hurdles: the result must be enough for the quiz itself, and its score must reach
  // what the task asks.
  return result && result->IsEnough() && result->score >= NeededFor(condition);
}

// Nobody waits for a quiz that they may not take again.
bool QuizTask::Lost(const TaskCondition& condition, const RoomPlayer* player) const {
  const std::string id(condition.Target());
  const auto quiz = id.empty() ? nullptr : QueltQuizzes::Known(id);
  // Fewer than 1 allowed attempt means no limit, so such a task is never lost. Neither is one with
  // tries left.
  if (!quiz || quiz->settings.attempts < 1 || QueltQuizzes::TimesTaken(player, id) < quiz->settings.attempts)
    return false;
  const std::optional<QuizResult> result = QueltQuizzes::ResultOf(id, player);
  if (!result || result->Verdict() == QuizResult::Mark::Waiting) return false;
  // Held points are counted as if they were given: with a score of 6, 3 held and 8 needed, the
  // task isn't lost yet.
  return !result->IsEnough() || result->score + result->Held() < NeededFor(condition);
}

std::string QuizTask::Summary(const TaskCondition& condition) const {
  const std::string name = TaskConditions::NameOf(Offered(condition.Target()), condition.Target());
  if (condition.min <= 0) return QueltLoc::Get("objectives.sum.quiz", {name});
  return QueltLoc::Get("objectives.sum.quizMin", {name, UI::QueltNumbers::Say(condition.min, "0.#")});
}

// People who lead the others don't get the quiz by themselves.
void QuizTask::Begin(const TaskCondition& condition, bool isOnly) const {
  // A host who is alone counts as a player and gets the quiz.
  const bool leads = QueltPlayers::IsHost() && QueltCreatorNet::EveryoneNow().size() > 1;
  if (!isOnly || leads || !OpensItself(condition) || HasRun(condition.Target())) return;
  askedAt = -Takes;  // what was asked before may have been for somebody who has begun again
  Open(condition);
}

std::string QuizTask::OpenKey(const TaskCondition& condition) const {
  // Asked first, because where somebody hosts, OpensItself is false for such a task and the key
  // would stay empty.
  if (WaitsForHost(condition) && QueltPlayers::HostsHere()) return "objectives.open.quizForAll";
  return OpensItself(condition) && QueltQuizzes::MayTake(std::string(condition.Target())) ? "objectives.open.quiz" : "";
}

std::string QuizTask::WaitsKey(const TaskCondition& condition) const {
  return WaitsForHost(condition) ? "objectives.wait.quiz" : "";
}

void QuizTask::Open(const TaskCondition& condition) const {
  if (condition.Extra() == ByHost) {
    // Once there is a run for this person, a further call does nothing, so the quiz isn't launched
    // twice.
    if (WaitsForHost(condition)) QuizLaunch::Open(std::string(condition.Target())).Forget();
    return;
  }
  const std::string quiz(condition.Target());
  if (IsPlaying()) return;
  // Only a notice; the request goes on, and the quiz opens when the screen is free.
  if (ScreenBusy::Now()) UI::PlayNotice::ShowKey("quiz.play.opensLater");
  // The order matters: GoOn has an effect and brings back a run that exists. Only without one do
  // the five seconds count, in which a run already asked for may still be on its way.
  if (QueltQuizzes::GoOn(quiz) || Clock::RealTime() - *askedAt < Takes || !QueltQuizzes::MayTake(quiz)) return;
  // Set before the launch, which isn't waited for, so that a second press is already held back.
  askedAt = Clock::RealTime();
  QueltQuizzes::Launch(quiz, {.forTask = true}).Forget();
}

std::string QuizTask::Problem(const TaskCondition& condition) const {
  if (condition.Target().empty()) return TaskConditions::Gone;
  const std::string id(condition.Target());
  if (QuizLibrary::Library().IsGone(id)) return TaskConditions::Gone;
  const auto quiz = QueltQuizzes::Known(id);
  if (quiz && QuizChecks::Blocks(QuizChecks::Of(*quiz))) return "check.task.quizNotReady";
  // The first problem found is the one told. An unknown quiz can't ask for too many points, since
  // `min` is then compared with itself.
  return condition.min > MostOf(condition).value_or(condition.min) ? "check.task.tooManyPoints" : "";
}

void QuizTask::Defaults(TaskCondition& condition) const {
  TaskConditions::Choose(condition, &TaskCondition::target, Offered());
}

}  // namespace Quelt::Creator
