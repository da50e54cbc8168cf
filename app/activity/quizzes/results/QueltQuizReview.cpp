/*
 * Carries written answers to hosts and their decisions back to the learner. Send notes the answer
 * in waiting_ and requests an entry; HearEntry checks and stores it, and Collect builds pending_
 * from what is stored. A host's Decide sends a request, HearDecide writes the first decision into
 * the run's table, and HearDecisions finds it there and lets Apply correct the attempt and publish
 * the result. Boot has to come before the rest, because the component it adds fills instance_ and
 * kept, which the static methods use.
 */
#include "app/activity/quizzes/results/QueltQuizReview.h"

#include "app/activity/players/QueltPlayers.h"
#include "app/activity/questions/QuestionTypes.h"
#include "app/activity/quizzes/QueltQuizzes.h"
#include "app/activity/quizzes/QuizDesk.h"
#include "app/activity/quizzes/QuizTaking.h"
#include "app/activity/quizzes/results/QuizLog.h"
#include "app/activity/quizzes/results/QuizMemory.h"
#include "app/interface/kit/QueltNumbers.h"
#include "app/interface/notices/PlayNotice.h"
#include "app/network/hub/QueltSessions.h"
#include "app/network/hub/RoomEntries.h"
#include "engine/scene/Scene.h"

namespace Quelt::Creator {

using Net = QueltCreatorNet;
using UI::PlayNotice, UI::ToastKind, UI::QueltLoc, UI::QueltNumbers;

namespace {

constexpr size_t MostOfOne = 200;  // answers of one person that wait
PerRun<Own<RoomEntries<QuizReviewEntry>>> kept;

bool Hosts(const RoomPlayer* player) { return player && QueltPlayers::HostsHere(player); }

// Nobody reads their own answers.
bool HasOtherHost() {
  // Offline there is nobody to ask, and a host who is alone doesn't count as a reviewer of their
  // own answers.
  return Net::Online() && std::ranges::any_of(Net::EveryoneNow(), [](const RoomPlayer* player) {
           return player != Net::Me() && Hosts(player);
         });
}

bool IsDecided(const std::string& run, const std::string& id) {
  return QuizRuns::Read(QuizRuns::DecisionsKey + run).contains(id);
}

// Takes the hint in the wanted language, or else the first one there is, since a hint in another
// language helps a host more than none.
std::optional<std::string> HintOf(const QuizItem& item, const std::string& language) {
  const Json& hints = PartOf(item.data, "hostHint");
  if (!hints.is_object() || hints.empty()) return {};
  const Json& own = PartOf(hints, language);
  return AsText(own.is_null() ? hints.begin().value() : own);
}

}  // namespace

void QueltQuizReview::Boot() {
  // Entries may come from anybody, as learners write them; decisions are heard from hosts alone.
  Net::OnRequest(ToHosts, &HearEntry, &Net::Anybody);
  Net::OnRequest(AskDecide, &HearDecide, &Hosts);
  QuizAttempt::HasReviewer->Add([] { return HasOtherHost(); });
  Scenes::Kept().Add("QueltQuizReview").Add<QueltQuizReview>();
}

void QueltQuizReview::OnCreate() {
  instance_ = this;
  Net::InRoomChanged->Listen(this, &QueltQuizReview::HearInRoom);
  // The entries have to exist before the two listeners below can be attached. An entry without a
  // value before it is a new one, which HearKept needs to know.
  kept = Make<RoomEntries<QuizReviewEntry>>(Prefix);
  (*kept)->Changed.Listen(this,
                          [this](const std::string& id, const auto& before, const auto&) { HearKept(id, !before); });
  (*kept)->Refilled.Listen(this, &QueltQuizReview::Collect);
  QuizRuns::DecisionsChanged->Listen(this, &QueltQuizReview::HearDecisions);
}

// ---- learners

void QueltQuizReview::Send(QuizAttempt& attempt, const QuizItem& item, const QuizAnswer& answer) {
  // The answer must be an element of attempt.answers and not a copy, because its place is worked
  // out below from its address.
  const QuizDef& quiz = *attempt.def;
  QuizReviewEntry entry{.id = attempt.ReviewName(answer),
                        .run = attempt.run ? std::optional(attempt.run->run) : std::nullopt,
                        .quiz = quiz.id,
                        .q = item.id,
                        .question = QuestionTypes::Say(item.text, quiz.mainLanguage),
                        .text = AsText(answer.answer).value_or(""),
                        .hint = HintOf(item, quiz.mainLanguage),
                        .who = quiz.Anonymous() ? QueltLoc::Get("quiz.anonymous") : Net::NameOf(Net::Me()),
                        .actor = Net::MyNumber()};
  // A missing attempt name marks the entry as anonymous: HearEntry goes by it when it fills in the
  // name, and Decide when it writes the log.
  if (!quiz.Anonymous()) entry.attempt = attempt.LogName();
  // An entry that the room has already isn't sent twice, which matters when BringBack sends old
  // answers again. Offline nothing goes out, but the answer still waits here.
  if (Net::Online() && !(*kept)->Find(entry.id)) Net::Request(ToHosts, entry);
  const auto place = static_cast<size_t>(&answer - attempt.answers.data());
  // Keeps the place and the attempt's id instead of a pointer, since the attempt may have to be
  // rebuilt from memory by the time a host decides.
  instance_->waiting_[entry.id] = {entry, attempt.def, attempt.id, place};
  instance_->HearDecisions(entry.run.value_or(""));  // it may have been decided while they were away
}

// After a restart: what nobody had decided before.
Task<> QueltQuizReview::BringBack() {
  // Goes through a copy, because the list of runs can change while a quiz is being fetched.
  for (const QuizRunState& run : std::vector(QuizRuns::All())) {
    if (QuizMemory::Unread(run.run).empty()) continue;
    const QuizAttempt::Quiz quiz = co_await QuizRuns::Quiz(run);
    // The component may have ended during the wait, so this is asked before its members are used
    // again.
    if (Ended() || !quiz) continue;
    for (const QuizAttempt::Kept& kept : QuizMemory::Unread(run.run)) {
      const auto attempt = Make<QuizAttempt>(quiz, run, kept);
      for (const QuizAnswer& answer : attempt->answers) {
        const QuizItem* item = quiz->Item(answer.q);
        if (item && answer.review == QuizAnswer::Pending && !waiting_.contains(attempt->ReviewName(answer)))
          Send(*attempt, *item, answer);
      }
    }
  }
}

// The one that the person here is at, or as it was kept: meanwhile, they may have begun another one.
Own<QuizAttempt> QueltQuizReview::AttemptOf(const Waiting& waiting) {
  // An attempt in play is used itself, so that the correction shows there at once. Otherwise it is
  // rebuilt from what memory kept; if the run or the attempt is gone the result is empty, and
  // Apply stops.
  QuizAttempt* now = QueltQuizzes::Playing();
  if (now && now->id == waiting.attempt) return Own<QuizAttempt>(now);
  const QuizRunState* run = QuizRuns::Find(waiting.entry.run.value_or(""));
  if (!run) return {};
  for (const QuizAttempt::Kept& kept : QuizMemory::Unread(run->run)) {
    if (kept.id == waiting.attempt) return Make<QuizAttempt>(waiting.quiz, *run, kept);
  }
  return {};
}

// Reads the run's whole table each time, and waiting_ picks out those that concern this person.
// Anything but an object means that nothing has been decided yet.
void QueltQuizReview::HearDecisions(const std::string& run) {
  const Json decisions = QuizRuns::Read(QuizRuns::DecisionsKey + run);
  if (!decisions.is_object()) return;
  for (const auto& [id, decision] : decisions.items()) {
    if (waiting_.contains(id)) Apply(id, Record::Read<Decision>(decision, Record::Blocks).OrDefault());
  }
}

// Everything that shows or counts this result hears of the decision, however late it comes.
void QueltQuizReview::Apply(const std::string& id, const Decision& decision) {
  // Copied before the erase, which would destroy it. Erasing first also makes a decision count
  // once, though the same table is read again after later decisions.
  const Waiting waiting = waiting_.at(id);
  waiting_.erase(id);
  const Own<QuizAttempt> attempt = AttemptOf(waiting);
  if (!attempt || waiting.answer >= attempt->answers.size()) return;
  // A copy from before the change: Accept and Refuse alter the points and the held ones, and the
  // events below need the old values.
  const QuizAnswer before = attempt->answers[waiting.answer];
  const QuizItem* item = attempt->def->Item(before.q);
  const bool accepted = decision.accepted.value_or(true);
  // Told before Refuse sets the points to 0, so that listeners can still see how many are to be
  // taken back.
  if (item && !accepted && before.points > 0)
    (*QueltQuizzes::Refused)(*attempt, *item, attempt->answers[waiting.answer]);
  if (accepted)
    Accept(*attempt, attempt->answers[waiting.answer]);
  else
    Refuse(*attempt, attempt->answers[waiting.answer], decision.note.value_or(""));
  // The corrected result is kept and the attempt scored anew before anything is published, so that
  // others get the new numbers.
  const QuizResult result = QuizMemory::Correct(*attempt);
  QuizMemory::Keep(*attempt);
  attempt->Rescore();
  QuizTaking::Publish(*attempt);
  QuizTaking::PublishResult(*attempt->def);
  if (attempt->Over()) QuizLog::Finished(*attempt, result, true);
  const QuizAnswer& now = attempt->answers[waiting.answer];
  // A refused answer in an unfinished quiz that isn't live will be given again, so its review
  // isn't reported as final yet.
  const bool isAskedAgain = now.review == QuizAnswer::Refused && !attempt->Over() && !attempt->Live();
  if (item && before.held > 0 && !isAskedAgain) (*QueltQuizzes::Reviewed)(*attempt, *item, now);
}

// Held points move over to the earned ones: with 2 earned and 3 held, 5 are earned and 0 held.
// Without held points the notice names no number.
void QueltQuizReview::Accept(QuizAttempt& attempt, QuizAnswer& answer) {
  answer.review = QuizAnswer::Accepted;
  const float held = std::exchange(answer.held, 0.0f);
  answer.points += held;
  if (held > 0)
    PlayNotice::ShowKeyWith("quiz.review.acceptedPoints", ToastKind::Success, {QueltNumbers::Say(held, "0.#")});
  else
    PlayNotice::ShowKey("quiz.review.accepted", ToastKind::Success);
}

void QueltQuizReview::Refuse(QuizAttempt& attempt, QuizAnswer& answer, const std::string& note) {
  answer.review = QuizAnswer::Refused;
  answer.right = false;
  answer.held = answer.points = 0;
  const bool comesBack = !attempt.Over() && !attempt.Live();
  // The key is put together from two parts: a refusal with a note in a quiz that goes on gives
  // "quiz.review.redoNote", and one without a note in a finished quiz gives
  // "quiz.review.refusedAsked".
  const std::string key = comesBack ? "quiz.review.redo" : "quiz.review.refused";
  if (note.empty())
    PlayNotice::ShowKey(key + "Asked", ToastKind::Warning);
  else
    PlayNotice::ShowKeyWith(key + "Note", ToastKind::Warning, {note});
  if (comesBack) attempt.AskRedo(std::string(answer.q));  // the next answer earns them
}

// ---- hosts

const std::vector<QuizReviewEntry>& QueltQuizReview::Pending() {
  // Returned by reference, so the empty list for those who don't host has to outlive the call.
  static const std::vector<QuizReviewEntry> none;
  return QueltPlayers::HostsHere() ? instance_->pending_ : none;
}

size_t QueltQuizReview::PendingOf(std::string_view run) {
  // An entry without a run matches no name, not even an empty one.
  return static_cast<size_t>(std::ranges::count_if(Pending(), [&](const auto& entry) { return entry.run == run; }));
}

// On the deciding device. Nobody writes in another's name, or over another's answer.
void QueltQuizReview::HearEntry(RoomPlayer* by, const QuizReviewEntry& entry) {
  constexpr size_t LongestId = 80;
  // The sender has to be the person whose number the entry carries.
  if (!by || !by->Is(entry.actor) || entry.id.empty() || entry.id.size() > LongestId) return;
  const auto isTheirs = [by](const auto& one) { return by->Is(one.second->actor); };
  if ((*kept)->Find(entry.id) || IsDecided(entry.run.value_or(""), entry.id) ||
      std::cmp_greater_equal(std::ranges::count_if((*kept)->all(), isTheirs), MostOfOne))
    return;
  // The name, the number and the time are set here and not taken from the message, so entries from
  // different devices are ordered by one clock.
  QuizReviewEntry read = entry;
  read.who = entry.attempt ? Net::NameOf(by) : QueltLoc::Get("quiz.anonymous");
  read.actor = by->person;
  read.at = QuizRunState::ServerMs();
  (*kept)->Put(entry.id, read);
}

// Collects first, so that a new entry is in the list before it is looked up. Someone's own answer,
// or one that arrives where nobody hosts, isn't found and raises no event. Listeners get a copy,
// as they may change the list.
void QueltQuizReview::HearKept(const std::string& id, bool isNew) {
  Collect();
  const auto entry = std::ranges::find(Pending(), id, &QuizReviewEntry::id);
  if (isNew && entry != Pending().end()) (*Arrived)(QuizReviewEntry(*entry));
}

void QueltQuizReview::Collect() {
  std::vector<QuizReviewEntry> now;
  const RoomPlayer* me = Net::Me();
  for (const auto& [id, entry] : (*kept)->all()) {
    // Leaves out what was decided here, even while the room still has it, and the host's own
    // answers.
    if (!decided_.contains(id) && !(me && me->Is(entry->actor))) now.push_back(*entry);
  }
  // Entries of the same millisecond are ordered by their id, so that hosts see one and the same
  // order.
  std::ranges::sort(now, {}, [](const auto& one) { return std::tuple(one.at, one.id); });
  // The exchange returns the old list, which is compared with the new one: an unchanged list
  // raises no event.
  if (std::exchange(pending_, std::move(now)) != pending_) (*Changed)();
}

// Matches the condition under which Refuse asks for a new answer, and needs the learner to be in
// the room as well.
bool QueltQuizReview::CanAskAgain(const QuizReviewEntry& entry) {
  const QuizRunState* run = QuizRuns::Find(entry.run.value_or(""));
  const RoomPlayer* learner = Net::WhoIs(entry.actor);
  return learner && run && !run->Over() && !run->live && !QueltQuizzes::HasFinished(learner, run->run);
}

// The first host who decides counts.
void QueltQuizReview::HearDecide(RoomPlayer*, const Decision& decision) {
  const std::string run = decision.run.value_or(""), key = QuizRuns::DecisionsKey + run;
  Json all = QuizRuns::Read(key);
  if (!all.is_object()) all = Json::object();
  if (decision.id.empty() || all.contains(decision.id)) return;
  all[decision.id] = Record::ToTree(decision, Record::Blocks);
  // The decision, the removal of the entry and the count go out as one change, so the room doesn't
  // show one without the others.
  RoomTable changes{{RoomKey(key), WriteJson(all)}};
  (*kept)->Remove(changes, decision.id);
  QuizDesk::CountDecision(changes, run, decision.id, decision.accepted.value_or(true));
  Net::SetRoomInfo(changes);
}

void QueltQuizReview::Decide(const QuizReviewEntry& of, bool accept, const std::string& note) {
  // Copied because the entry may come from pending_, which Collect replaces two lines further on.
  const QuizReviewEntry entry = of;
  // Hides the entry at once, without waiting for the room's reply.
  instance_->decided_.insert(entry.id);
  instance_->Collect();
  Decision decision{.id = entry.id, .run = entry.run, .quiz = entry.quiz, .q = entry.q, .accepted = accept};
  if (!accept) decision.note = note;
  Net::Request(AskDecide, decision);
  Json data{{"q", entry.q}, {"accepted", accept}, {"note", accept ? Json() : Json(note)}, {"actor", entry.actor}};
  data["learner"] = entry.who;
  data["question"] = entry.question;
  if (entry.attempt) data["who"] = *entry.attempt;
  QueltSessions::Record(
      {.sys = "quiz", .type = "review", .ref = entry.quiz, .run = entry.run.value_or(""), .data = std::move(data)});
}

void QueltQuizReview::HearInRoom(bool in) {
  // After a rejoin the lists still hold, so they stay. Otherwise they belong to another room and
  // are emptied before BringBack fills waiting_ anew.
  if (Net::Rejoined) return;
  decided_.clear();
  waiting_.clear();
  if (in) BringBack().Forget();
}

}  // namespace Quelt::Creator
