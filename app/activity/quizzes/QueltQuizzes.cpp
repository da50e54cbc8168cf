/*
 * Starts, steps and stops quiz runs, and tells how people do in them. Nothing here changes a run
 * directly: Launch, Advance, Stop and StopFor send requests that QuizDesk names, and what comes of
 * them is read from the list in QuizRuns. Launch therefore sends a wish with an id of its own and
 * waits until a run carries that id. What the person here does goes through QuizTaking and their
 * past results through QuizMemory, while the progress of others comes from QuizRuns. The questions
 * about everyone are put together from those about one person.
 */
#include "app/activity/quizzes/QueltQuizzes.h"

#include "app/activity/quizzes/QuizChecks.h"
#include "app/activity/quizzes/QuizDesk.h"
#include "app/activity/quizzes/QuizPlayer.h"
#include "app/activity/quizzes/QuizTaking.h"
#include "app/activity/quizzes/results/QuizLog.h"
#include "app/activity/quizzes/results/QuizMemory.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/making/documents/QueltOrganizer.h"
#include "base/Log.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Waits.h"

namespace Quelt::Creator {

using Net = QueltCreatorNet;
using UI::QueltToasts, UI::ToastKind, UI::QueltLoc;

namespace {

constexpr double AnswerTakes = 25;  // seconds for the deciding device, if a line is down meanwhile

std::string NewRunId() { return "r_" + Secure::HexId().substr(0, 8); }

QuizRunState RunOf(const QuizDef& quiz, LaunchOptions options) {
  // A self-paced start by a script for exactly one number. It has to be worked out here, before
  // the list is moved into the run below.
  const bool isForOne = options.byScript && !options.live && options.to && options.to->size() == 1;
  // Some options give way to the quiz: an anonymous one, or one that shows nothing at its end, has
  // no leaderboard. The limit on attempts binds only tasks and scripts; a start by hand gets 0,
  // which HasHadEnough takes for no limit.
  QuizRunState run{
      .run = NewRunId(),
      .quiz = quiz.id,
      .version = quiz.version,
      .runner = Net::Me() ? Net::Me()->actor : 0,
      .to = std::move(options.to),
      .role = std::move(options.role),
      .live = options.live,
      .board = std::move(options.board),
      .lateJoin = options.lateJoin,
      .record = options.record,
      .showScore = options.showScore,
      .leaderboard = options.leaderboard && !quiz.Anonymous() && quiz.settings.endShows != QuizSettings::Nothing,
      .speed = options.speed,
      .percentages = options.live && options.percentages,  // how others answer is no help to whoever still thinks
      .sounds = options.sounds,
      .goesOn = options.goesOn,
      .led = options.led,
      .most = options.forTask || options.byScript ? quiz.settings.attempts : 0,
      .letsRead = isForOne};
  // A run that isn't live needs no common order, as each attempt draws its own plan.
  if (!run.live) return run;
  // Drawn once for the whole run: live attempts take this order instead of planning, so all are
  // asked the same questions.
  run.order = QuizAttempt::Plan(quiz, Random::Shared());
  for (const std::string& id : *run.order) {
    const QuizItem* item = quiz.Item(id);
    // One time for each place in the order, also where the question isn't found, so both lists
    // stay in step. 20 seconds become 20000; 0 takes the usual time.
    run.times.push_back(item && item->options.timeSec > 0 ? item->options.timeSec * 1000 : QuizRunState::UsualMs);
  }
  return run;
}

// What came of a wish: a run of its own, or one that goes on.
const QuizRunState* Granted(const std::string& wish) {
  // A run that goes on keeps its own name and carries the wish in "again", so both are compared.
  // The pointer leads into the list of runs and is good only until that changes.
  const auto& all = QuizRuns::All();
  const auto found =
      std::ranges::find_if(all, [&](const QuizRunState& run) { return run.run == wish || run.again == wish; });
  return found == all.end() ? nullptr : &*found;
}

}  // namespace

// ---- runs

Task<std::optional<QuizRunState>> QueltQuizzes::Launch(std::string nameOrId, LaunchOptions options) {
  // Only a start by hand shows the general failure. That the quiz isn't saved or isn't ready is
  // shown to scripts and tasks as well.
  const bool byHand = !options.forTask && !options.byScript;
  const auto fail = [byHand]() -> std::optional<QuizRunState> {
    if (byHand) QueltToasts::ShowKey("quiz.launch.failed", ToastKind::Error);  // whoever has pressed "Start" waits
    return std::nullopt;
  };
  // One's own quizzes have to be read before the name is looked up among them.
  if (!MineRead()) co_await LoadMine();
  Quiz quiz = co_await Resolve(nameOrId);
  // A quiz of one's own is replaced by its saved version within the condition; the branch is
  // entered only if there is none.
  if (quiz && FindMine(quiz->id) && !(quiz = co_await Saved(quiz->id))) {
    QueltToasts::ShowKey("quiz.launch.notSaved", ToastKind::Warning);
    co_return std::nullopt;
  }
  if (!quiz) {
    Log::Warning("[Quizzes] no quiz " + nameOrId);
    co_return fail();
  }
  if (QuizChecks::Blocks(QuizChecks::Of(*quiz))) {
    QueltToasts::ShowKey("quiz.launch.notReady", ToastKind::Warning);
    co_return std::nullopt;
  }
  // Read before the options are moved away in the next statement.
  const bool forTask = options.forTask;
  const QuizRunState wish = RunOf(*quiz, std::move(options));
  Net::Request(forTask ? QuizDesk::AskForTask : QuizDesk::AskLaunch, wish);
  const bool online = Net::Online();
  // Looks once a frame for the run that was wished for. The wait ends after 25 seconds of real
  // time, or as soon as the device goes online or offline, since the request was made under other
  // conditions.
  for (const double end = Clock::RealTime() + AnswerTakes; !Granted(wish.run);) {
    if (Net::Online() != online || Clock::RealTime() > end) co_return fail();
    co_await NextFrame();
  }
  // Copied at once, as the pointer may go stale when the list changes.
  const QuizRunState run = *Granted(wish.run);
  // A task's run is not noted as used and not announced by Launched.
  if (forTask) co_return run;
  QueltOrganizer::UsedHere(QuizDef::Kind, quiz->id);
  (*Launched)(run);
  co_return run;
}

std::vector<QuizRunState> QueltQuizzes::Runs(bool endedToo) {
  std::vector<QuizRunState> runs;
  std::ranges::copy_if(QuizRuns::All(), std::back_inserter(runs),
                       [&](const QuizRunState& run) { return endedToo || !run.Over(); });
  return runs;
}

// With a leaderboard the steps are question, reveal, board, next; without one, the reveal is
// followed by next.
std::string QueltQuizzes::NextStep(const QuizRunState& run) {
  if (run.phase == QuizRunState::Question) return QuizRunState::Reveal;
  return run.phase == QuizRunState::Reveal && run.leaderboard ? QuizRunState::Board : QuizDesk::Next;
}

void QueltQuizzes::Advance(const std::string& id, std::string target) {
  const QuizRunState* run = State(id);
  if (!run || !run->live || run->Over()) return;
  if (target.empty()) target = NextStep(*run);
  // The phase and index that are seen here go along, so the receiver can tell which moment the
  // step was meant for.
  Net::Request(QuizDesk::AskStep,
               QuizDesk::Step{.run = id, .to = std::move(target), .phase = run->phase, .index = run->index});
}

void QueltQuizzes::Stop(const std::string& id) {
  const QuizRunState* run = State(id);
  if (!run || run->Over()) return;
  // Copied before the request, which may change the run. Listeners get it as it stood before its
  // end.
  const QuizRunState stopped = *run;
  Net::Request(QuizDesk::AskEnd, id);
  (*Stopped)(stopped);
}

void QueltQuizzes::StopFor(const std::string& run, const std::vector<RoomPlayer*>& players) {
  QuizDesk::EndFor wish{.run = run};
  // A null player goes out as 0, the number that stands for the person outside a room.
  for (const RoomPlayer* player : players) wish.people.push_back(player ? player->actor : 0);
  Net::Request(QuizDesk::AskEndFor, wish);
}

// One's own quiz comes before the one that was read for a run.
QueltQuizzes::Quiz QueltQuizzes::Known(const std::string& id) {
  const Quiz mine = QuizLibrary::Known(id);
  return mine ? mine : QuizRuns::ReadOnce(id);
}

// ---- the person here

QuizAttempt* QueltQuizzes::Playing() { return QuizTaking::Now(); }

void QueltQuizzes::Preview(const QuizDef& quiz, const std::string& item, const std::string& language) {
  // The attempt gets its own copy of the quiz, so later edits don't reach a preview that is open.
  const auto attempt = Make<QuizAttempt>(std::make_shared<const QuizDef>(quiz), std::nullopt, true, language, 1);
  QuizTaking::Start(attempt);
  const QuizItem* from = quiz.Item(item);
  // A pool is no question of its own; with one, the preview stays at the first planned question.
  if (from && !from->IsPool()) attempt->Jump(item);
}

void QueltQuizzes::TryAgain() {
  // Held here, because starting the new attempt below replaces the one being played.
  const Own<QuizAttempt> last(Playing());
  if (!last || !last->Over()) return;
  const QuizRunState* run = last->run ? State(last->run->run) : nullptr;
  // An attempt of a run that is over or gone can't be repeated; the card is only drawn again.
  if (!last->preview && last->run && (!run || run->Over())) return QuizPlayer::Redraw();
  // The number goes up by one for a real attempt, while previews stay at 1. The run is taken as it
  // is now, not as the last attempt knew it.
  QuizTaking::Start(Make<QuizAttempt>(last->def, run ? std::optional(*run) : std::nullopt, last->preview,
                                      last->language, last->preview ? 1 : last->attempt + 1));
}

bool QueltQuizzes::GoOn(std::string_view quiz) { return QuizTaking::GoOn(quiz); }

const QuizRunState* QueltQuizzes::LeftOpen() {
  const auto isLeft = [](const QuizRunState& run) {
    const QuizAttempt::Kept* kept = run.Over() || !run.IsFor(Net::Me()) ? nullptr : QuizMemory::Find(run.run);
    return kept && kept->left;
  };
  const auto& all = QuizRuns::All();
  // Searched from the back, so the run that stands last in the list wins if several were left.
  const auto left = std::ranges::find_if(all.rbegin(), all.rend(), isLeft);
  return left == all.rend() ? nullptr : &*left;
}

std::string QueltQuizzes::PlayerLanguage(const QuizDef& quiz) {
  const std::string& mine = QueltLoc::Language();
  return std::ranges::count(quiz.languages, mine) ? mine : quiz.mainLanguage;
}

int QueltQuizzes::TimesFinished(const std::string& quiz) {
  return quiz.empty() ? 0 : static_cast<int>(QuizMemory::Results(quiz).size());
}

bool QueltQuizzes::MayTake(const std::string& id) {
  const Quiz quiz = Known(id);
  // A quiz that isn't known is allowed, and so is one with a limit below 1. With a limit of 2, the
  // second completed attempt makes this false.
  return !quiz || quiz->settings.attempts < 1 || TimesTaken(nullptr, id) < quiz->settings.attempts;
}

// ---- how people do

namespace {
// A learner's program can't say more of itself than the quiz gives, nor that the quiz asks for less.
QuizResult Checked(QuizResult result, const QuizDef& quiz) {
  float most = 0;
  // Sums every question, pooled ones too, as an upper bound: which members were drawn isn't known
  // here.
  for (const QuizItem& item : quiz.items) most += std::max(item.points, 0.0f);
  result.total = std::clamp(result.total, 0.0f, most);
  // The quiz can replace the reported values only if both are of the same version. Without pools
  // everybody is asked the same questions, so the total is known; with pools it stays as reported,
  // within the bound.
  if (quiz.version == result.version) {
    if (std::ranges::none_of(quiz.items, &QuizItem::IsPool)) result.total = quiz.IsGraded() ? quiz.TotalPoints() : 0;
    result.needed = quiz.IsGraded() ? quiz.settings.passMark : 0;
  }
  // Comes last, because percent and passed are worked out from the total and the needed mark. With
  // 6 points in all, a reported 9 becomes 6; links may repeat questions, so there the bound is
  // multiplied by the passes allowed.
  result.SetScore(std::min<double>(result.score, quiz.links.empty() ? most : most * QuizAttempt::MostPasses));
  return result;
}
}  // namespace

std::optional<QuizResult> QueltQuizzes::ResultOf(const std::string& quiz, Player player) {
  if (player && player != Net::Me()) {
    // Others' results are read from what they publish in the room, one's own from memory further
    // down. Text that is missing or can't be read gives no result.
    const std::string_view text = Net::Info(player, QuizRuns::ResultKey + quiz);
    if (text.empty()) return {};
    const Reading<QuizResult> read = Record::Read<QuizResult>(text);
    const QuizRunState* run = read ? State(read->run.value_or("")) : nullptr;
    Quiz known = run && run->quiz == quiz ? QuizRuns::Here(*run) : nullptr;  // it may have other questions by now
    if (read && !known) known = Known(quiz);
    return !read ? std::nullopt : std::optional(known ? Checked(*read, *known) : *read);
  }
  const std::vector<QuizResult>& results = QuizMemory::Results(quiz);
  if (results.empty()) return {};
  const Quiz mine = Known(quiz);
  const QuizAttempt* playing = Playing();
  // Which result stands is told by the quiz if it is known, else by the attempt being played, else
  // by what memory has noted for it.
  const std::string keep = mine                                  ? mine->settings.keep
                           : playing && playing->def->id == quiz ? playing->def->settings.keep
                                                                 : QuizMemory::KeepOf(quiz);
  if (keep == QuizSettings::First) return results.front();
  if (keep == QuizSettings::Last) return results.back();
  // Of equal scores, the earliest stands.
  return *std::ranges::max_element(results, {}, &QuizResult::score);
}

int QueltQuizzes::TimesTaken(Player player, const std::string& quiz) {
  int times = !player || player == Net::Me() ? TimesFinished(quiz) : 0;
  for (const QuizRunState& run : QuizRuns::All()) {
    const auto progress = run.quiz == quiz ? QuizRuns::ProgressOf(player, run.run) : std::nullopt;
    // An attempt under way counts only those before it: the third one gives 2 until it is done,
    // then 3. The highest number is taken, not the sum, because memory and progress may tell of
    // the same attempts.
    if (progress) times = std::max(times, progress->attempt - (progress->done ? 0 : 1));
  }
  return times;
}

// Live, all answer together.
bool QueltQuizzes::HasHadEnough(Player player, const QuizRunState& run) {
  return !run.live && run.most > 0 && TimesTaken(player, run.quiz) >= run.most;
}

bool QueltQuizzes::HasFinished(Player player, const std::string& run) {
  const auto progress = QuizRuns::ProgressOf(player, run);
  return progress && progress->done;
}

bool QueltQuizzes::HasLeft(Player player, const std::string& id) {
  const auto progress = QuizRuns::ProgressOf(player, id);
  const QuizRunState* run = State(id);
  // Having left counts only for the same continuation of the run: once it goes on under another
  // "again", the old mark no longer holds. For a run that isn't found, the mark alone decides.
  return progress && progress->left && (!run || run->again == progress->again);
}

// Nobody waits for those who take it once more.
static bool HasEverFinished(QueltQuizzes::Player player, const std::string& run) {
  const auto progress = QuizRuns::ProgressOf(player, run);
  return progress && progress->HasFinished();
}

// A run that is over or gone gives true, so that whoever waits for it doesn't wait on. People
// without an attempt left count as finished.
bool QueltQuizzes::EveryoneFinished(const std::string& id) {
  const QuizRunState* run = State(id);
  return !run || run->Over() || QuizRuns::IsTrueOfAll(*run, [&](Player player) {
    return HasEverFinished(player, id) || HasHadEnough(player, *run);
  });
}

// Unlike EveryoneFinished, this takes leaving for an end too.
bool QueltQuizzes::EveryoneEnded(const std::string& id) {
  const QuizRunState* run = State(id);
  const bool hasNobody = run && Net::Online() && QuizRuns::PeopleOf(*run).empty();  // all have left the room
  return !run || run->Over() || hasNobody || QuizRuns::IsTrueOfAll(*run, [&](Player player) {
    return HasEverFinished(player, id) || HasLeft(player, id) || HasHadEnough(player, *run);
  });
}

// Here a run that is over or gone gives false. A single person who has finished it once makes it
// false as well.
bool QueltQuizzes::EveryoneLeft(const std::string& id) {
  const QuizRunState* run = State(id);
  return run && !run->Over() && QuizRuns::IsTrueOfAll(*run, [&](Player player) {
           return (HasLeft(player, id) || HasHadEnough(player, *run)) && !HasEverFinished(player, id);
         });
}

int QueltQuizzes::FinishedCount(const std::string& quiz) {
  const auto finished = [&](Player player) {
    return std::ranges::any_of(
        QuizRuns::All(), [&](const QuizRunState& run) { return run.quiz == quiz && HasEverFinished(player, run.run); });
  };
  // Outside a room only the person here counts, which gives 0 or 1. In a room each person counts
  // once, however many runs of the quiz they have finished.
  if (!Net::Online()) return finished(nullptr);
  return static_cast<int>(std::ranges::count_if(Net::EveryoneNow(), finished));
}

}  // namespace Quelt::Creator
