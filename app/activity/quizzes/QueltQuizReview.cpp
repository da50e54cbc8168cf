/*
 * Takes quiz answers from the learner who gave them to the hosts who judge them, and brings the
 * decision back. On the learner's device, Send notes each entry in waiting_ and Offer repeats
 * those entries to one host; HearBack takes an entry out and applies the decision to its attempt.
 * On a host's device, HearEntry collects entries in pending_, and Decide moves one from there to
 * decided_ and tells the learner and the other hosts. All three collections belong to the one
 * component that Boot adds and start empty with each room, except after a rejoin. Entries are
 * matched by their review name throughout.
 */
#include "app/activity/quizzes/QueltQuizReview.h"

#include "app/activity/players/QueltPlayers.h"
#include "app/activity/questions/QuestionTypes.h"
#include "app/activity/quizzes/QueltQuizzes.h"
#include "app/activity/quizzes/QuizMemory.h"
#include "app/activity/quizzes/QuizTaking.h"
#include "app/interface/kit/QueltNumbers.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/making/hub/QueltSessions.h"
#include "engine/scene/Scene.h"

namespace Quelt::Creator {

using Net = QueltCreatorNet;
using UI::QueltToasts, UI::ToastKind, UI::QueltLoc, UI::QueltNumbers;

namespace {

bool Hosts(const RoomPlayer* player) { return player && QueltPlayers::HostsHere(player); }

// Nobody reads their own answers.
std::vector<RoomPlayer*> OtherHosts() {
  std::vector<RoomPlayer*> hosts;
  // Outside a room there is nobody to ask, so HasReviewer says no and a real attempt marks the
  // answer Unreviewed instead of Pending.
  if (!Net::Online()) return hosts;
  std::ranges::copy_if(Net::EveryoneNow(), std::back_inserter(hosts),
                       [](const RoomPlayer* player) { return player != Net::Me() && Hosts(player); });
  return hosts;
}

// Without a hint in the language asked for, the first one in the object serves: one that has only
// "de" is given for "en" too. None if there is no object or it is empty.
std::optional<std::string> HintOf(const QuizItem& item, const std::string& language) {
  const Json& hints = PartOf(item.data, "hostHint");
  if (!hints.is_object() || hints.empty()) return {};
  const Json& own = PartOf(hints, language);
  return AsText(own.is_null() ? hints.begin().value() : own);
}

}  // namespace

void QueltQuizReview::Boot() {
  Net::OnNotice(ToHosts, &HearEntry);
  Net::OnNotice(Taken, &HearTaken, &Hosts);
  Net::OnNotice(Back, &HearBack, &Hosts);
  for (const char* kind : {ToHosts, Taken, Back}) Net::KeepUntilHeard(kind);
  // The attempt asks this while it gives points, to choose between Pending and Unreviewed.
  QuizAttempt::HasReviewer->Add([] { return !OtherHosts().empty(); });
  Scenes::Kept().Add("QueltQuizReview").Add<QueltQuizReview>();
}

void QueltQuizReview::OnCreate() {
  // The static functions reach the three collections through this pointer, so it has to be set
  // before any of them runs.
  instance_ = this;
  Net::InRoomChanged->Listen(this, &QueltQuizReview::HearInRoom);
  Net::PlayerArrived->Listen(this, &QueltQuizReview::HearArrived);
  QueltPlayers::RoleChanged->Listen(this, &QueltQuizReview::HearRole);
}

// ---- learners

void QueltQuizReview::Send(QuizAttempt& attempt, const QuizItem& item, const QuizAnswer& answer) {
  const QuizDef& quiz = *attempt.def;
  QuizReviewEntry entry{.id = attempt.ReviewName(answer),
                        .run = attempt.run ? std::optional(attempt.run->run) : std::nullopt,
                        .quiz = quiz.id,
                        .q = item.id,
                        .question = QuestionTypes::Say(item.text, quiz.mainLanguage),
                        .text = AsText(answer.answer).value_or(""),
                        .hint = HintOf(item, quiz.mainLanguage),
                        .who = quiz.Anonymous() ? QueltLoc::Get("quiz.anonymous") : Net::NameOf(Net::Me()),
                        .actor = Net::Me() ? Net::Me()->actor : 0};
  // An anonymous quiz sends neither the name nor the attempt. The number still goes along:
  // HearEntry compares it with the sender, and Decide finds the learner by it.
  if (!quiz.Anonymous()) entry.attempt = attempt.LogName();
  Net::Notice(ToHosts, entry, OtherHosts());
  // The place is kept, not a pointer: the answers can move in memory as more are added, and the
  // attempt may be rebuilt before the decision comes. The subtraction needs an answer that stands
  // in attempt.answers itself, not a copy.
  const auto place = static_cast<size_t>(&answer - attempt.answers.data());
  instance_->waiting_[entry.id] = {entry, attempt.def, attempt.id, place};
}

void QueltQuizReview::Offer(RoomPlayer* host) const {
  if (host == Net::Me() || !Hosts(host)) return;
  for (const auto& [id, waiting] : waiting_) Net::Notice(ToHosts, waiting.entry, host);
}

// After a restart: what nobody had decided before.
Task<> QueltQuizReview::BringBack() {
  // Works on a copy, since the list of runs may change while a quiz is awaited.
  for (const QuizRunState& run : std::vector(QuizRuns::All())) {
    if (QuizMemory::Unread(run.run).empty()) continue;
    const QuizAttempt::Quiz quiz = co_await QuizRuns::Quiz(run);
    // The component may have ended during the wait, or the quiz couldn't be had.
    if (Ended() || !quiz) continue;
    for (const QuizAttempt::Kept& kept : QuizMemory::Unread(run.run)) {
      const auto attempt = Make<QuizAttempt>(quiz, run, kept);
      for (const QuizAnswer& answer : attempt->answers) {
        const QuizItem* item = quiz->Item(answer.q);
        // An answer may have been sent since the room was entered. Its review name is the same
        // after a restart, as it is made of the kept id and the place, so it is recognised and not
        // sent twice.
        if (item && answer.review == QuizAnswer::Pending && !waiting_.contains(attempt->ReviewName(answer)))
          Send(*attempt, *item, answer);
      }
    }
  }
}

// The one that the person here is at, or as it was kept: meanwhile, they may have begun another one.
Own<QuizAttempt> QueltQuizReview::AttemptOf(const Waiting& waiting) {
  QuizAttempt* now = QueltQuizzes::Playing();
  // The attempt being played comes first, so that the decision changes what the person sees and
  // not just a copy made from memory.
  if (now && now->id == waiting.attempt) return Own<QuizAttempt>(now);
  const QuizRunState* run = QuizRuns::Find(waiting.entry.run.value_or(""));
  if (!run) return {};
  for (const QuizAttempt::Kept& kept : QuizMemory::Unread(run->run)) {
    if (kept.id == waiting.attempt) return Make<QuizAttempt>(waiting.quiz, *run, kept);
  }
  return {};
}

void QueltQuizReview::HearBack(RoomPlayer*, const Decision& decision) {
  const auto found = instance_->waiting_.find(decision.id);
  if (found == instance_->waiting_.end()) return;
  // Copied before the entry is erased. It is erased before the decision is applied, so a second
  // decision on the same answer finds nothing and can't credit the points twice.
  const Waiting waiting = found->second;
  instance_->waiting_.erase(found);
  const Own<QuizAttempt> attempt = AttemptOf(waiting);
  if (!attempt || waiting.answer >= attempt->answers.size()) return;
  QuizAnswer& answer = attempt->answers[waiting.answer];
  // A decision that doesn't say counts as accepted.
  if (decision.accepted.value_or(true))
    Accept(*attempt, answer);
  else
    Refuse(*attempt, answer, decision.note.value_or(""));
  QuizMemory::Keep(*attempt);
}

// Points that were held move into the answer: with 2 held, points go from 0 to 2 and held to 0. If
// nothing was held, the answer had its points at once and only its mark changes.
void QueltQuizReview::Accept(QuizAttempt& attempt, QuizAnswer& answer) {
  answer.review = QuizAnswer::Accepted;
  const float held = std::exchange(answer.held, 0.0f);
  if (held <= 0) {
    attempt.Rescore();
    return QueltToasts::ShowKey("quiz.review.accepted", ToastKind::Success);
  }
  QueltToasts::ShowKeyWith("quiz.review.acceptedPoints", ToastKind::Success, {QueltNumbers::Say(held, "0.#")});
  answer.points += held;
  QuizMemory::Credit(attempt, held);
  // Comes after the points are in the answer, and before the attempt and its result are published
  // with the new score.
  attempt.Rescore();
  QuizTaking::Publish(attempt);
  QuizTaking::PublishResult(*attempt.def);
  if (const QuizItem* item = attempt.def->Item(answer.q)) (*QueltQuizzes::Reviewed)(attempt, *item, answer);
}

void QueltQuizReview::Refuse(QuizAttempt& attempt, QuizAnswer& answer, const std::string& note) {
  answer.review = QuizAnswer::Refused;
  answer.right = false;
  answer.held = 0;
  if (note.empty())
    QueltToasts::ShowKey("quiz.review.redoAsked", ToastKind::Warning);
  else
    QueltToasts::ShowKeyWith("quiz.review.redoNote", ToastKind::Warning, {note});
  // A finished or live attempt can't ask the question again by itself, so points that the answer
  // had at once stay. Otherwise they are cleared, because the repeated question gets a record of
  // its own and both would be summed.
  if (attempt.Over() || attempt.Live()) return attempt.Rescore();
  answer.points = 0;  // the next answer earns them
  attempt.AskRedo(answer.q);
}

// ---- hosts

const std::vector<QuizReviewEntry>& QueltQuizReview::Pending() { return instance_->pending_; }

// An entry without a run matches no name, not even an empty one.
size_t QueltQuizReview::PendingOf(std::string_view run) {
  return static_cast<size_t>(std::ranges::count_if(Pending(), [&](const auto& entry) { return entry.run == run; }));
}

void QueltQuizReview::HearEntry(RoomPlayer* by, const QuizReviewEntry& entry) {
  // The number in the entry must be that of the sender, as Decide later sends the decision to that
  // number.
  if (!by || by->actor != entry.actor || entry.id.empty() || !QueltPlayers::HostsHere()) return;
  // An entry that comes again after it was decided gets the stored decision and doesn't return to
  // the list.
  if (const auto decided = instance_->decided_.find(entry.id); decided != instance_->decided_.end())
    return Net::Notice(Back, decided->second, by);
  const auto known = std::ranges::find(instance_->pending_, entry.id, &QuizReviewEntry::id);
  if (known != instance_->pending_.end()) {
    known->actor = entry.actor;  // the learner is back, under another number
    return;
  }
  instance_->pending_.push_back(entry);
  (*Arrived)(entry);
  (*Changed)();
}

void QueltQuizReview::HearTaken(RoomPlayer*, const std::string& id) {
  // Listeners are told only if an entry was really taken out.
  if (std::erase_if(instance_->pending_, [&](const auto& entry) { return entry.id == id; })) (*Changed)();
}

void QueltQuizReview::Decide(const QuizReviewEntry& of, bool accept, const std::string& note) {
  // Copied first: the caller's reference may point into pending_, as Pending hands it out, and the
  // next line erases that element.
  const QuizReviewEntry entry = of;
  std::erase_if(instance_->pending_, [&](const auto& one) { return one.id == entry.id; });
  Decision decision{.id = entry.id, .run = entry.run, .quiz = entry.quiz, .q = entry.q, .accepted = accept};
  if (!accept) decision.note = note;
  instance_->decided_[entry.id] = decision;
  Net::Notice(Taken, entry.id, OtherHosts());
  // If the learner isn't in the room, nothing is sent now. The decision stays in decided_, and
  // HearEntry answers with it once the entry is offered again.
  if (RoomPlayer* learner = Net::Find(entry.actor)) Net::Notice(Back, decision, learner);
  Json data{{"q", entry.q}, {"accepted", accept}, {"note", accept ? Json() : Json(note)}, {"actor", entry.actor}};
  if (entry.attempt) data["who"] = *entry.attempt;
  QueltSessions::Record(
      {.sys = "quiz", .type = "review", .ref = entry.quiz, .run = entry.run.value_or(""), .data = std::move(data)});
  (*Changed)();
}

void QueltQuizReview::HearInRoom(bool in) {
  // After a rejoin the lists still hold good. In any other case they belong to the room before.
  if (Net::Rejoined) return;
  pending_.clear();
  decided_.clear();
  waiting_.clear();
  // Has to follow the clearing: BringBack passes over what is already in waiting_.
  if (in) BringBack().Forget();
  (*Changed)();
}

}  // namespace Quelt::Creator
