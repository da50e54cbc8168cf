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
#include "engine/scene/Scene.h"

namespace Quelt::Creator {

using Net = QueltCreatorNet;
using UI::PlayNotice, UI::ToastKind, UI::QueltLoc, UI::QueltNumbers;

namespace {

bool Hosts(const RoomPlayer* player) { return player && QueltPlayers::HostsHere(player); }

// Nobody reads their own answers.
std::vector<RoomPlayer*> OtherHosts() {
  std::vector<RoomPlayer*> hosts;
  if (!Net::Online()) return hosts;
  std::ranges::copy_if(Net::EveryoneNow(), std::back_inserter(hosts),
                       [](const RoomPlayer* player) { return player != Net::Me() && Hosts(player); });
  return hosts;
}

std::optional<std::string> HintOf(const QuizItem& item, const std::string& language) {
  const Json& hints = PartOf(item.data, "hostHint");
  if (!hints.is_object() || hints.empty()) return {};
  const Json& own = PartOf(hints, language);
  return AsText(own.is_null() ? hints.begin().value() : own);
}

}  // namespace

void QueltQuizReview::Boot() {
  Net::OnNotice(ToHosts, &HearEntry, &Net::Anybody);
  Net::KeepUntilHeard(ToHosts);
  Net::OnRequest(AskDecide, &HearDecide, &Hosts);
  QuizAttempt::HasReviewer->Add([] { return !OtherHosts().empty(); });
  Scenes::Kept().Add("QueltQuizReview").Add<QueltQuizReview>();
}

void QueltQuizReview::OnCreate() {
  instance_ = this;
  Net::InRoomChanged->Listen(this, &QueltQuizReview::HearInRoom);
  Net::PlayerArrived->Listen(this, &QueltQuizReview::HearArrived);
  QueltPlayers::RoleChanged->Listen(this, &QueltQuizReview::HearRole);
  QuizRuns::DecisionsChanged->Listen(this, &QueltQuizReview::HearDecisions);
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
  if (!quiz.Anonymous()) entry.attempt = attempt.LogName();
  Net::Notice(ToHosts, entry, OtherHosts());
  const auto place = static_cast<size_t>(&answer - attempt.answers.data());
  instance_->waiting_[entry.id] = {entry, attempt.def, attempt.id, place};
  instance_->HearDecisions(entry.run.value_or(""));  // it may have been decided while they were away
}

void QueltQuizReview::Offer(RoomPlayer* host) const {
  if (host == Net::Me() || !Hosts(host)) return;
  for (const auto& [id, waiting] : waiting_) Net::Notice(ToHosts, waiting.entry, host);
}

// After a restart: what nobody had decided before.
Task<> QueltQuizReview::BringBack() {
  for (const QuizRunState& run : std::vector(QuizRuns::All())) {
    if (QuizMemory::Unread(run.run).empty()) continue;
    const QuizAttempt::Quiz quiz = co_await QuizRuns::Quiz(run);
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
  QuizAttempt* now = QueltQuizzes::Playing();
  if (now && now->id == waiting.attempt) return Own<QuizAttempt>(now);
  const QuizRunState* run = QuizRuns::Find(waiting.entry.run.value_or(""));
  if (!run) return {};
  for (const QuizAttempt::Kept& kept : QuizMemory::Unread(run->run)) {
    if (kept.id == waiting.attempt) return Make<QuizAttempt>(waiting.quiz, *run, kept);
  }
  return {};
}

void QueltQuizReview::HearDecisions(const std::string& run) {
  const Json decisions = QuizRuns::Read(QuizRuns::DecisionsKey + run);
  if (!decisions.is_object()) return;
  for (const auto& [id, decision] : decisions.items()) {
    if (std::erase_if(pending_, [&](const auto& entry) { return entry.id == id; })) (*Changed)();
    if (waiting_.contains(id)) Apply(id, Record::Read<Decision>(decision, Record::Blocks).OrDefault());
  }
}

// Everything that shows or counts this result hears of the decision, however late it comes.
void QueltQuizReview::Apply(const std::string& id, const Decision& decision) {
  const Waiting waiting = waiting_.at(id);
  waiting_.erase(id);
  const Own<QuizAttempt> attempt = AttemptOf(waiting);
  if (!attempt || waiting.answer >= attempt->answers.size()) return;
  const QuizAnswer before = attempt->answers[waiting.answer];
  const QuizItem* item = attempt->def->Item(before.q);
  const bool accepted = decision.accepted.value_or(true);
  if (item && !accepted && before.points > 0)
    (*QueltQuizzes::Refused)(*attempt, *item, attempt->answers[waiting.answer]);
  if (accepted)
    Accept(*attempt, attempt->answers[waiting.answer]);
  else
    Refuse(*attempt, attempt->answers[waiting.answer], decision.note.value_or(""));
  const QuizResult result = QuizMemory::Correct(*attempt);
  QuizMemory::Keep(*attempt);
  attempt->Rescore();
  QuizTaking::Publish(*attempt);
  QuizTaking::PublishResult(*attempt->def);
  if (attempt->Over()) QuizLog::Finished(*attempt, result, true);
  const QuizAnswer& now = attempt->answers[waiting.answer];
  const bool isAskedAgain = now.review == QuizAnswer::Refused && !attempt->Over() && !attempt->Live();
  if (item && before.held > 0 && !isAskedAgain) (*QueltQuizzes::Reviewed)(*attempt, *item, now);
}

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
  const std::string key = comesBack ? "quiz.review.redo" : "quiz.review.refused";
  if (note.empty())
    PlayNotice::ShowKey(key + "Asked", ToastKind::Warning);
  else
    PlayNotice::ShowKeyWith(key + "Note", ToastKind::Warning, {note});
  if (comesBack) attempt.AskRedo(std::string(answer.q));  // the next answer earns them
}

// ---- hosts

const std::vector<QuizReviewEntry>& QueltQuizReview::Pending() { return instance_->pending_; }

size_t QueltQuizReview::PendingOf(std::string_view run) {
  return static_cast<size_t>(std::ranges::count_if(Pending(), [&](const auto& entry) { return entry.run == run; }));
}

void QueltQuizReview::HearEntry(RoomPlayer* by, const QuizReviewEntry& entry) {
  if (!by || by->actor != entry.actor || entry.id.empty() || !QueltPlayers::HostsHere()) return;
  if (QuizRuns::Read(QuizRuns::DecisionsKey + entry.run.value_or("")).contains(entry.id)) return;
  const auto known = std::ranges::find(instance_->pending_, entry.id, &QuizReviewEntry::id);
  if (known != instance_->pending_.end()) {
    known->actor = entry.actor;  // the learner is back, under another number
    return;
  }
  QuizReviewEntry read = entry;
  read.who = entry.attempt ? Net::NameOf(by) : QueltLoc::Get("quiz.anonymous");  // nobody writes in another's name
  instance_->pending_.push_back(read);
  (*Arrived)(read);
  (*Changed)();
}

bool QueltQuizReview::CanAskAgain(const QuizReviewEntry& entry) {
  const QuizRunState* run = QuizRuns::Find(entry.run.value_or(""));
  const RoomPlayer* learner = Net::Find(entry.actor);
  return learner && run && !run->Over() && !run->live && !QueltQuizzes::HasFinished(learner, run->run);
}

// The first host who decides counts.
void QueltQuizReview::HearDecide(RoomPlayer*, const Decision& decision) {
  const std::string run = decision.run.value_or(""), key = QuizRuns::DecisionsKey + run;
  Json all = QuizRuns::Read(key);
  if (!all.is_object()) all = Json::object();
  if (decision.id.empty() || all.contains(decision.id)) return;
  all[decision.id] = Record::ToTree(decision, Record::Blocks);
  RoomTable changes{{RoomKey(key), WriteJson(all)}};
  QuizDesk::CountDecision(changes, run, decision.id, decision.accepted.value_or(true));
  Net::SetRoomInfo(changes);
}

void QueltQuizReview::Decide(const QuizReviewEntry& of, bool accept, const std::string& note) {
  const QuizReviewEntry entry = of;
  std::erase_if(instance_->pending_, [&](const auto& one) { return one.id == entry.id; });
  Decision decision{.id = entry.id, .run = entry.run, .quiz = entry.quiz, .q = entry.q, .accepted = accept};
  if (!accept) decision.note = note;
  Net::Request(AskDecide, decision);
  Json data{{"q", entry.q}, {"accepted", accept}, {"note", accept ? Json() : Json(note)}, {"actor", entry.actor}};
  data["learner"] = entry.who;
  data["question"] = entry.question;
  if (entry.attempt) data["who"] = *entry.attempt;
  QueltSessions::Record(
      {.sys = "quiz", .type = "review", .ref = entry.quiz, .run = entry.run.value_or(""), .data = std::move(data)});
  (*Changed)();
}

void QueltQuizReview::HearInRoom(bool in) {
  if (Net::Rejoined) return;
  pending_.clear();
  waiting_.clear();
  if (in) BringBack().Forget();
  (*Changed)();
}

}  // namespace Quelt::Creator
