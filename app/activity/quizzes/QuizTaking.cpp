/*
 * Chooses which quiz run opens for the person here, plays it and tells the room how it goes. Look
 * takes a run from Next, Prepare loads its quiz and asks for the screen, Open resumes or makes the
 * attempt, and Start connects its events and shows it. Closed clears the attempt and looks again.
 * Notices from the room change the sets of run ids, which Next and Open read. The attempt's events
 * lead to the log, to QuizMemory and, through Publish, to values that others in the room can see.
 */
#include "app/activity/quizzes/QuizTaking.h"

#include "app/activity/players/QueltPlayers.h"
#include "app/activity/quizzes/QueltQuizzes.h"
#include "app/activity/quizzes/QuizDesk.h"
#include "app/activity/quizzes/QuizPlayer.h"
#include "app/activity/quizzes/results/QueltQuizReview.h"
#include "app/activity/quizzes/results/QuizLog.h"
#include "app/activity/quizzes/results/QuizMemory.h"
#include "app/interface/focus/ScreenTurns.h"
#include "app/interface/notices/PlayNotice.h"
#include "app/network/hub/PlayValues.h"
#include "base/Log.h"
#include "engine/scene/Scene.h"

namespace Quelt::Creator {

using Net = QueltCreatorNet;
using UI::PlayNotice;

namespace {

// A quiz that people are at. One that they left opens once they, or whoever gives it to them, ask for it.
const QuizAttempt::Kept* Begun(const std::string& run) {
  const QuizAttempt::Kept* kept = QuizMemory::Find(run);
  return kept && !kept->left ? kept : nullptr;
}

// They have finished it since it was given to them for the last time.
bool IsDone(const QuizRunState& run) {
  const auto progress = QuizRuns::ProgressOf(nullptr, run.run);
  // A finished attempt counts, and so does one that was left after an earlier one was finished.
  // Both hold only for the same `again`: progress with 1 doesn't settle a run that now has 2.
  // Without such progress, what is kept here decides.
  if (progress && (progress->done || (progress->before && progress->left))) return progress->again == run.again;
  const QuizAttempt::Kept* kept = Begun(run.run);
  return kept && kept->step == QuizAttempt::Step::Finished;
}

bool IsSameQuiz(const QuizRunState& run, const QuizDef& quiz) {
  return !run.live && run.quiz == quiz.id && run.version == quiz.version;
}

// The same quiz, which they had from somewhere else and haven't finished.
const QuizRunState* BegunElsewhere(const QuizRunState& run, const QuizDef& quiz) {
  const auto isBegun = [&](const QuizRunState& other) {
    // Find instead of Begun, so that one they have left counts too.
    const QuizAttempt::Kept* kept = QuizMemory::Find(other.run);
    return other.run != run.run && !other.Over() && IsSameQuiz(other, quiz) && other.IsFor(Net::Me()) && kept &&
           kept->step != QuizAttempt::Step::Finished;
  };
  const auto found = run.live ? QuizRuns::All().end() : std::ranges::find_if(QuizRuns::All(), isBegun);
  return found == QuizRuns::All().end() ? nullptr : &*found;
}

// What they did at another device stands in the room.
void BringResults() {
  for (const auto& [key, text] : Net::InfoStartingWith(Net::Me(), QuizRuns::ResultKey)) {
    Reading<QuizResult> result = Record::Read<QuizResult>(text);
    // Results that this device already has for the quiz win over the room's.
    if (!result || !QuizMemory::Results(result->quiz).empty()) continue;
    const QuizAttempt::Kept* kept = QuizMemory::Find(result->run.value_or(""));
    // PublishResult sends results without answers, so they are filled in from the kept attempt
    // when it is the same one.
    if (kept && kept->attempt == result->attempt) result->answers = kept->answers;
    QuizMemory::Results(result->quiz).push_back(*result);
  }
}

}  // namespace

void QuizTaking::Boot() {
  Net::OnNotice(QuizDesk::StopNotice, &HearStop, &Net::IsDecider);
  Scenes::Kept().Add("QueltQuizTaking").Add<QuizTaking>();
}

void QuizTaking::OnCreate() {
  // Start, Closed and HearStop use the instance without a check, so this must have run before
  // them.
  instance_ = this;
  QuizRuns::Changed->Listen(this, &QuizTaking::HearRun);
  Net::InRoomChanged->Listen(this, &QuizTaking::HearInRoom);
  QueltPlayers::RoleChanged->Listen(this, &QuizTaking::HearRole);
  PlayValues::PersonForgets->Listen(this, &QuizTaking::HearForget);
}

QuizAttempt* QuizTaking::Now() { return instance_ ? instance_->now_.Get() : nullptr; }

// ---- which one

// Quizzes that began while this person was here open in their order. Of older ones, they go on with one that they had
// begun, and otherwise take the newest alone.
const QuizRunState* QuizTaking::Next() const {
  // With early runs A and B, of which none is begun, and a later run C, the loop notes A, then B,
  // and returns C at once. B comes up only when C has passed. Early ones that don't allow joining
  // late are never noted.
  const QuizRunState* newest = nullptr;
  for (const QuizRunState& run : QuizRuns::All()) {
    if (run.Over() || passed_.contains(run.run) || !run.IsFor(Net::Me())) continue;
    if (!early_.contains(run.run) || Begun(run.run)) return &run;
    if (run.lateJoin) newest = &run;
  }
  return newest;
}

void QuizTaking::Look() {
  const QuizRunState* next = Next();
  // Look is called after nearly every event; a run that is already being prepared must not be
  // started on twice.
  if (!next || next->run == waiting_) return;
  // A preview never holds a run back. An attempt that is over still does while its card is open,
  // except against a live run.
  const bool busy = now_ && !now_->preview && (!now_->Over() || !next->live);
  if (!busy) return Prepare(*next).Forget();
  if (!now_->Over() && told_.insert(next->run).second) PlayNotice::ShowKey("quiz.play.alreadyPlaying");
}

// A live one doesn't wait for its turn on the screen: its clock runs.
Task<> QuizTaking::Prepare(QuizRunState run) {
  // The run is a copy, because the room's list can change while the quiz loads. waiting_ also
  // serves as a ticket: if it names another run after the wait, this one gives up.
  waiting_ = run.run;
  const QuizAttempt::Quiz quiz = co_await QuizRuns::Quiz(run);
  if (Ended() || waiting_ != run.run) co_return;
  if (!quiz) {
    Log::Warning("[Quizzes] The quiz of " + run.run + " could not be read.");
    // Otherwise Next would return the same run and this would go round without end.
    passed_.insert(run.run);
    waiting_.clear();
    co_return Look();
  }
  if (run.live) {
    (*ScreenTurns::Begins)();
    co_return Open(run.run, quiz);
  }
  // The turn can come much later, so the request carries the run's id and a check that this run is
  // still the one waited for.
  ScreenTurns::Ask({ScreenTurns::Quiz,
                    {this, [this, id = run.run, quiz] { Open(id, quiz); }},
                    &QuizPlayer::IsOpen,
                    [here = Ref<QuizTaking>(this), id = run.run] { return here && here->waiting_ == id; },
                    run.letsRead});
}

void QuizTaking::Open(const std::string& id, const QuizAttempt::Quiz& quiz) {
  // Cleared first, because Look ignores the run that waiting_ names.
  waiting_.clear();
  // Looked up anew: since Prepare, the run may have ended or may no longer be for this person.
  const QuizRunState* run = QuizRuns::Find(id);
  if (!run || run->Over() || !run->IsFor(Net::Me()) || passed_.contains(id)) return Look();
  passed_.insert(id);
  // Taking one early run drops the other early ones, so somebody who arrives at five old runs gets
  // one quiz and not five.
  if (!Begun(id) && early_.contains(id)) passed_.insert(early_.begin(), early_.end());
  same_.erase(id);
  const QuizAttempt::Kept* kept = QuizMemory::Find(id);
  // Nothing is kept for this run, but the same quiz is under way in another. They go on there, and
  // same_ lets that progress count for this run as well.
  if (const QuizRunState* other = kept ? nullptr : BegunElsewhere(*run, *quiz)) {
    same_.insert(id);
    Ask(other->run);
  } else if (kept && kept->step != QuizAttempt::Step::Finished) {
    const auto attempt = Make<QuizAttempt>(quiz, *run, *kept);
    attempt->GoOn();
    Start(attempt);
  } else if (IsDone(*run) || QueltQuizzes::HasHadEnough(nullptr, *run)) {
    Look();
  } else {
    // Counts from 1: after two earlier times this is number 3.
    const int number = QueltQuizzes::TimesTaken(nullptr, quiz->id) + 1;
    Start(Make<QuizAttempt>(quiz, *run, false, QueltQuizzes::PlayerLanguage(*quiz), number));
  }
}

// One that they have begun comes before others.
bool QuizTaking::GoOn(std::string_view quiz) {
  const QuizRunState* open = nullptr;
  // From the newest to the oldest. With A begun and B and C newer, C is noted first, B changes
  // nothing, and A replaces C and ends the search. Without a begun one, the newest stays.
  for (const QuizRunState& run : std::views::reverse(QuizRuns::All())) {
    if (run.quiz != quiz || run.Over() || !run.IsFor(Net::Me()) || QueltQuizzes::HasFinished(nullptr, run.run))
      continue;
    const bool isBegun = QuizMemory::Find(run.run) != nullptr;
    if (!open || isBegun) open = &run;
    if (isBegun) break;
  }
  if (open) instance_->Ask(open->run);
  return open != nullptr;
}

void QuizTaking::Ask(const std::string& run) {
  // Out of both sets, so that Next treats it like a run that has just come, even if it was left or
  // opened before.
  passed_.erase(run);
  early_.erase(run);
  Look();
}

// ---- the room

void QuizTaking::HearRun(const QuizRunState& run, const QuizRunState* before) {
  // Only on the step from not done to done; later changes of the run don't repeat it.
  if (before && run.allDone && !before->allDone) (*QueltQuizzes::AllFinished)(run);
  if (!run.Over()) QuizRuns::Quiz(run).Forget();  // whoever decides needs it at once
  if (now_ && now_->run && now_->run->run == run.run) {
    now_->Follow(run);
    if (run.Over() && before && !before->Over()) QuizPlayer::Redraw();  // there is no other try any more
  }
  // On arrival, all runs of the room are told of before it is known which of them came too early for this person.
  if (!here_ && Net::Online()) return;
  // A new run of the quiz they are in the middle of doesn't open after it. It is marked as passed,
  // and the present attempt is published for both.
  const bool isAtIt = now_ && !now_->preview && !now_->Live() && !now_->Over() && IsSameQuiz(run, *now_->def);
  if (isAtIt && !before && run.IsFor(Net::Me())) {
    same_.insert(run.run);
    passed_.insert(run.run);
    return Publish(*now_);
  }
  // A changed `again` means that the run was given once more, so it may open although it has
  // passed.
  if (before && before->again != run.again && !isAtIt)
    Ask(run.run);
  else
    Look();
}

void QuizTaking::HearInRoom(bool in) {
  // After a rejoin the open attempt and all sets stay as they are.
  if (Net::Rejoined) return;
  passed_.clear();
  early_.clear();
  told_.clear();
  same_.clear();
  waiting_.clear();
  here_ = in;
  if (now_ && !now_->preview) QuizPlayer::Close();
  if (!in) return;
  QuizMemory::Forget();  // those of another room, or of a session that is over
  for (const QuizRunState& run : QuizRuns::All()) {
    early_.insert(run.run);
    QuizMemory::BringBack(run.run);
    const auto elsewhere = Record::Read<QuizAttempt::Kept>(Net::Info(Net::Me(), QuizRuns::KeptKey + run.run));
    // The room's copy may come from another device. It is taken only if the run named inside
    // matches its key.
    if (elsewhere && elsewhere->run == run.run) QuizMemory::TakeOver(*elsewhere);
    if (!run.Over()) QuizRuns::Quiz(run).Forget();
    if (IsDone(run)) passed_.insert(run.run);
  }
  // After the loop, since it takes answers from the attempts that were brought back there.
  BringResults();
  Look();
}

// Their results are stored on this device, and would come back with the runs that are still in the room.
void QuizTaking::HearForget() {
  // Marked first, so that closing the card doesn't open the next run. Memory is emptied last,
  // because closing may still keep the attempt.
  for (const QuizRunState& run : QuizRuns::All()) passed_.insert(run.run);
  if (now_ && !now_->preview) QuizPlayer::Close();
  for (const QuizRunState& run : QuizRuns::All()) QuizMemory::Forget(run.run);
}

void QuizTaking::HearRole(RoomPlayer* player, const std::string&) {
  if (!player || player == Net::Me()) Look();
}

void QuizTaking::HearStop(RoomPlayer*, const std::string& run) {
  // Also when it isn't open now, so that it doesn't open later.
  instance_->passed_.insert(run);
  QuizAttempt* now = Now();
  if (!now || !now->run || now->run->run != run || now->Over()) return;
  // Set before Finish, so that whatever runs during it can already tell.
  now->Stopped = true;
  now->Finish();
}

// ---- playing

void QuizTaking::Start(const Own<QuizAttempt>& attempt) {
  instance_->now_ = attempt;
  // Before Begin, so that no event of the first question is missed.
  instance_->Listen(*attempt);
  // An attempt with nothing current hasn't begun. One that is resumed instead catches up with what
  // its run has become meanwhile.
  if (attempt->Current().empty())
    attempt->Begin();
  else if (attempt->run)
    attempt->Follow(*attempt->run);
  Publish(*attempt);
  QuizPlayer::Show(*attempt);
}

void QuizTaking::Closed() {
  instance_->now_ = {};
  instance_->Look();
}

// The handlers hold the attempt by reference, which works because the events are its own members.
void QuizTaking::Listen(QuizAttempt& attempt) {
  attempt.Shown.Listen(this, [&attempt](const QuizItem& item) { (*QueltQuizzes::QuestionShown)(attempt, item); });
  attempt.Answered.Listen(
      this, [this, &attempt](const QuizItem& item, QuizAnswer& answer) { OnAnswered(attempt, item, answer); });
  attempt.Finished.Listen(this, [this, &attempt](const QuizResult& result) { OnFinished(attempt, result); });
  attempt.LeftEarly.Listen(this, [this, &attempt] { OnLeft(attempt); });
  attempt.Changed.Listen(this, [&attempt] {
    QuizMemory::Keep(attempt);
    // Once it is over, OnFinished or OnLeft publishes the last state.
    if (!attempt.Over()) Publish(attempt);
  });
}

void QuizTaking::OnAnswered(QuizAttempt& attempt, const QuizItem& item, const QuizAnswer& answer) {
  QuizLog::Answered(attempt, item, answer);
  if (attempt.Live()) {
    // Of 20000 ms with 14500 left, 5500 were used. It can't go below 0, even if more seems to be
    // left than the whole.
    const auto ms = static_cast<int>(attempt.run->durationMs - attempt.run->Left());
    Net::Request(QuizDesk::SayAnswer, QuizDesk::Given{.run = attempt.run->run,
                                                      .q = item.id,
                                                      .answer = answer.answer,
                                                      .ms = std::max(ms, 0),
                                                      .points = answer.points,
                                                      .review = attempt.ReviewName(answer)});
  } else if (attempt.run && (attempt.def->settings.showOthers || attempt.run->percentages)) {
    Net::Request(QuizDesk::SayCount,
                 QuizDesk::Counted{attempt.run->run, item.id, QuizDesk::KeysOf(item, answer.answer)});
  }
  if (!attempt.preview && answer.review == QuizAnswer::Pending) QueltQuizReview::Send(attempt, item, answer);
  (*QueltQuizzes::Answered)(attempt, item, answer);
}

void QuizTaking::OnFinished(QuizAttempt& attempt, const QuizResult& result) {
  QuizLog::Finished(attempt, result);
  QuizMemory::Keep(attempt);
  // Added before PublishResult, which asks for the result that stands. Listeners are told last and
  // find all of it in place.
  if (!attempt.preview) QuizMemory::Add(result, attempt.def->settings.keep);
  Publish(attempt);
  if (!attempt.preview) PublishResult(*attempt.def);
  (*QueltQuizzes::Finished)(attempt, result);
}

void QuizTaking::OnLeft(QuizAttempt& attempt) {
  QuizLog::Left(attempt);
  QuizMemory::Keep(attempt);
  Publish(attempt);
}

// ---- what others see

void QuizTaking::Publish(const QuizAttempt& attempt) {
  // An older attempt must not overwrite what a later one has published.
  if (attempt.preview || !attempt.run || !QuizMemory::IsLatest(attempt)) return;
  QuizRuns::Progress progress{.answered = static_cast<int>(attempt.answers.size()),
                              .done = attempt.Over() && !attempt.Left(),
                              .questions = static_cast<int>(attempt.plan.size()),
                              .attempt = attempt.attempt,
                              .again = attempt.run->again};
  // Left or anonymous attempts show how far they got, but no score.
  if (attempt.Left())
    progress.left = true;
  else if (!attempt.def->Anonymous())
    progress.score = static_cast<float>(Numbers::Round(attempt.Score(), 1));
  const auto publish = [&](const std::string& run) {
    const auto known = QuizRuns::ProgressOf(nullptr, run);
    // Reads what was published last, so it must come before the new value is set. If attempt 1 was
    // done, attempt 2 sets `before`, and later calls carry it on. A new `again` starts it from
    // false.
    progress.before = known && known->again == progress.again &&
                      (known->before || (known->done && known->attempt < progress.attempt));
    const std::string key = QuizRuns::ProgressKey + run, text = Record::Write(progress);
    // This runs on every change of the attempt; the room hears only of real differences.
    if (Net::Info(Net::Me(), key) != text) Net::SetInfo(Net::Me(), key, text);
  };
  publish(attempt.run->run);
  for (const std::string& same : instance_->same_) {
    const QuizRunState* run = QuizRuns::Find(same);
    if (!run || !IsSameQuiz(*run, *attempt.def)) continue;
    // Each run has its own `again`, and the comparison inside publish needs the right one.
    progress.again = run->again;
    publish(same);
  }
  if (attempt.def->Anonymous()) return;
  // Kept with the service, so that people can change the device and go on there.
  QuizAttempt::Kept kept = attempt.Keep();
  kept.view = Json::object();
  Net::SetInfo(Net::Me(), QuizRuns::KeptKey + attempt.run->run, Record::Write(kept));
}

void QuizTaking::PublishResult(const QuizDef& quiz) {
  std::optional<QuizResult> result = QueltQuizzes::ResultOf(quiz.id);
  if (!result || !Net::Online() || quiz.Anonymous()) return;
  // The answers stay out of what is sent; BringResults gets them from the kept attempt.
  result->answers.clear();
  Net::SetInfo(Net::Me(), QuizRuns::ResultKey + quiz.id, Record::Write(*result));
}

}  // namespace Quelt::Creator
