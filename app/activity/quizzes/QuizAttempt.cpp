/*
 * Leads one person through one quiz: it plans the questions, shows them, grades the answers and
 * sums up the result. At one's own pace, control goes from Show to Answer to Next until nothing
 * follows and Finish ends it; live, Follow moves along with the room's run and Next only waits.
 * step_ says what is allowed: Answer works only while asking or trying again, and Next, Follow,
 * AskRedo, Leave and Finish do nothing once it is over. Points stand in the answers alone and are
 * summed anew each time. Keep and the second constructor belong together, so a field added to one
 * is needed in the other.
 */
#include "app/activity/quizzes/QuizAttempt.h"

#include <set>

#include "app/activity/dialogues/DialogueVariables.h"
#include "app/activity/questions/QuestionTypes.h"
#include "app/activity/questions/text/FreeText.h"
#include "app/activity/quizzes/QuizClock.h"
#include "app/interface/kit/QueltNumbers.h"
#include "base/Text.h"
#include "base/words/Dates.h"
#include "engine/scene/Clock.h"

namespace Quelt::Creator {

using UI::QueltNumbers;

namespace {

// An answer at the last moment loses this share of its points.
constexpr float SlowCosts = 0.5f;
constexpr double Almost = 0.001;  // a percentage that is missed by so little is reached

// Real time doesn't carry over a restart, so moments are kept as wall time. Shown at wall time 990
// and restored at 1060 with real time at 5, a question gets 5 - 70 = -65: a negative moment is
// fine, and the time in between counts.
double WallTime(double realTime) { return Dates::Seconds(Dates::Now()) - (Clock::RealTime() - realTime); }
double RealTime(double wallTime) { return Clock::RealTime() - (Dates::Seconds(Dates::Now()) - wallTime); }

int MsSince(double realTime) { return Numbers::RoundToInt((Clock::RealTime() - realTime) * 1000); }

bool Graded(const QuizDef& quiz, const QuizItem& item) { return quiz.IsGraded() && QuestionTypes::IsGraded(item.type); }

struct Worth {
  bool right;
  float fraction;
};
Worth WorthOf(const QuizDef& quiz, const QuizItem& item, const Json& answer) {
  // What isn't graded counts as right but is worth nothing. Whoever counts right answers has to
  // check the type as well, as Result does.
  if (!Graded(quiz, item)) return {true, 0};
  const QuizGrade grade = answer.is_null() ? QuizGrade::Of(false) : QuestionTypes::Get(item.type)->Grade(item, answer);
  // No answer is wrong without asking the question type. Unless the question gives partial points,
  // half right is worth 0.
  return {grade.right, item.options.partial ? grade.fraction : grade.right ? 1.0f : 0.0f};
}

}  // namespace

// Needs total and needed to be set before. The mark is compared with the exact share, not with the
// rounded percent: 59.6 shows as 60 but doesn't pass where 60 is needed.
void QuizResult::SetScore(double points) {
  score = Numbers::Round(points, 2);
  const double share = total > 0 ? points / total * 100 : 0;
  percent = Numbers::RoundToInt(share);
  passed = needed < 1 || (total > 0 && share >= needed - Almost);
}

float QuizResult::Held() const {
  float held = 0;
  for (const auto& [question, points] : waiting) held += points;
  return held;
}

// Both entries are taken out whatever the decision, so a second one for the same question changes
// nothing. At a score of 5, accepting 2 waiting points gives 7 and refusing them leaves 5; with 2
// unread points, accepting leaves 5 and refusing gives 3.
void QuizResult::Decide(const std::string& question, bool accepted) {
  const auto waited = waiting.extract(question), given = unread.extract(question);
  if (accepted && waited) SetScore(score + static_cast<double>(waited.mapped()));
  if (!accepted && given) SetScore(score - static_cast<double>(given.mapped()));
}

QuizResult::Mark QuizResult::Verdict() const {
  if (needed < 1 || total <= 0) return Mark::None;
  if (passed) return Mark::Passed;
  // Still open if the held points could reach the mark. Of 10 points with 60 needed, a score of 4
  // with 2 held gives 600 against 599.99 and waits; with 1 held, 500 doesn't pass. The 0.01 makes
  // up for rounding.
  const bool mayPass = Held() > 0 && (score + Held()) * 100 >= static_cast<double>(total) * needed - 0.01;
  return mayPass ? Mark::Waiting : Mark::NotPassed;
}

// ---- beginning, and going on after a restart

QuizAttempt::QuizAttempt(Quiz quiz, std::optional<QuizRunState> of, bool inPreview, std::string in, int number)
    : def(std::move(quiz)),
      run(std::move(of)),
      preview(inPreview),
      language(std::move(in)),
      attempt(number),
      id(Secure::HexId().substr(0, 16)),
      viewState(std::make_shared<Json>(Json::object())),
      startedAt_(Clock::RealTime()),
      shownAt_(startedAt_),
      random_(Random::Shared().Next()) {
  // Live, the order comes from the run, so that the index of the room means the same question on
  // each device.
  plan = Live() && run->order ? *run->order : Plan(*def, random_);
  // Only planned questions count for the total, so pool members that weren't drawn add nothing.
  for (const std::string& id : plan) {
    const QuizItem* item = def->Item(id);
    if (item && IsGraded(*item)) total_ += item->points;
  }
}

QuizAttempt::QuizAttempt(Quiz quiz, QuizRunState of, const Kept& kept)
    : QuizAttempt(std::move(quiz), std::move(of), false, kept.language, kept.attempt) {
  // The constructor above has made a new id and a new plan; what was kept now replaces them.
  id = kept.id;
  answers = kept.answers;
  Stopped = kept.stopped;
  step_ = kept.step;
  left_ = kept.left;
  current_ = kept.current;
  index_ = kept.index;
  passes_ = kept.passes;
  orders_ = kept.orders;
  *viewState = kept.view;
  startedAt_ = RealTime(kept.started);
  shownAt_ = RealTime(kept.shown);
  // The total is that of the questions which were planned, not of those that were asked once more.
  if (kept.plan == plan) return;
  plan = kept.plan;
  total_ = 0;
  // AskRedo puts a question into the plan a second time. With 2 points each, a plan of a, b, a
  // makes 4, not 6.
  std::set<std::string_view> counted;
  for (const std::string& id : plan) {
    const QuizItem* item = def->Item(id);
    if (item && IsGraded(*item) && counted.insert(id).second) total_ += item->points;
  }
}

QuizAttempt::Kept QuizAttempt::Keep() const {
  return {.id = id,
          .quiz = def->id,
          .run = run ? run->run : "",
          .language = language,
          .version = def->version,
          .attempt = attempt,
          .step = step_,
          .stopped = Stopped,
          .left = left_,
          .current = current_,
          .index = index_,
          .plan = plan,
          .answers = answers,
          .passes = passes_,
          .orders = orders_,
          .view = *viewState,
          .started = WallTime(startedAt_),
          .shown = WallTime(shownAt_)};
}

// Draws the questions section by section, in the order of the quiz. Shuffling stays within a
// section, so the sections themselves keep their places.
std::vector<std::string> QuizAttempt::Plan(const QuizDef& quiz, Random& random) {
  std::set<std::string_view> pooled, sections;
  for (const QuizItem& item : quiz.items) {
    // Members of a pool are asked only by way of the pool, so they are left out where the
    // questions are listed by themselves.
    if (item.IsPool()) pooled.insert(item.pool.begin(), item.pool.end());
  }
  for (const QuizSection& section : quiz.sections) sections.insert(section.id);
  const auto sectionOf = [&](const QuizItem& item) {  // the first one, if it names none
    // A section that the quiz doesn't have counts as none named, so its questions aren't lost.
    return item.section && sections.contains(*item.section) ? std::string_view(*item.section)
           : quiz.sections.empty()                          ? std::string_view()
                                                            : std::string_view(quiz.sections[0].id);
  };
  const auto ask = [&](std::string_view section, std::vector<std::string>& plan) {
    std::vector<std::string> asked;
    for (const QuizItem& item : quiz.items) {
      if (pooled.contains(item.id) || sectionOf(item) != section) continue;
      if (!item.IsPool()) {
        asked.push_back(item.id);
        continue;
      }
      std::vector<std::string> members;
      // Members that the quiz no longer has are dropped before the draw, so they don't use up one
      // of its places.
      std::ranges::copy_if(item.pool, std::back_inserter(members), [&](const auto& id) { return quiz.Item(id); });
      if (quiz.settings.usePools) {
        random.Shuffle(members);
        // A draw of 2 from 5 gives 2. A draw below 1 gives one, and more than there are gives all.
        // Without usePools, all members are asked in their own order.
        members.resize(std::min(members.size(), static_cast<size_t>(std::max(item.draw, 1))));
      }
      std::ranges::move(members, std::back_inserter(asked));
    }
    if (quiz.settings.shuffleQuestions) random.Shuffle(asked);
    std::ranges::move(asked, std::back_inserter(plan));
  };
  std::vector<std::string> plan;
  for (const QuizSection& section : quiz.sections) ask(section.id, plan);
  if (quiz.sections.empty()) ask("", plan);
  return plan;
}

void QuizAttempt::Begin() {
  // With nothing to ask, the attempt ends at once with an empty result.
  if (plan.empty()) return Finish();
  if (!Live()) return Show(plan[0]);
  index_ = run->index;
  Show(run->Item());
  // Show starts with asking, but the run may be past that already. Follow then reveals the
  // question, or ends the attempt if the run is over.
  Follow(*run);
}

// ---- where it stands

int QuizAttempt::PassesOf(const std::string& item) const {
  const auto found = passes_.find(item);
  return found == passes_.end() ? 0 : found->second;
}
int QuizAttempt::Pass() const { return PassesOf(current_); }

QuizAnswer* QuizAttempt::LastAnswer() {
  // None while a question is being asked, even if it was answered in an earlier pass: that record
  // belongs to the pass before.
  const bool answered = step_ != Step::Asking && !answers.empty() && answers.back().q == current_;
  return answered ? &answers.back() : nullptr;
}

QuizAnswer* QuizAttempt::AnswerTo(std::string_view question) {
  // From the back, so a question that was asked more than once gives its latest record.
  for (size_t i = answers.size(); i-- > 0;) {
    if (answers[i].q == question) return &answers[i];
  }
  return nullptr;
}

QuizItem QuizAttempt::AsSeen(QuizItem item) const {
  // The order is noted when the question is answered with shuffled answers. Until then the item is
  // returned unchanged.
  const auto order = orders_.find(item.id);
  if (order == orders_.end()) return item;
  QuizWords words = QuestionTypes::Words(item.data, "choices");
  QuestionTypes::Sort(words, order->second);
  QuestionTypes::SetWords(item.data, "choices", words);
  return item;
}

float QuizAttempt::Score() const {
  float score = 0;
  for (const QuizAnswer& answer : answers) score += answer.points;
  return score;
}

float QuizAttempt::Held() const {
  float held = 0;
  for (const QuizAnswer& answer : answers) held += answer.held;
  return held;
}

float QuizAttempt::Reachable() const {
  // If it was stopped early, only graded questions that have a record count, each once: 3 of 5
  // questions at 2 points make 6 instead of 10.
  if (!Stopped) return total_;
  std::set<std::string> asked;
  float points = 0;
  for (const QuizAnswer& answer : answers) {
    const QuizItem* item = def->Item(answer.q);
    if (item && IsGraded(*item) && asked.insert(answer.q).second) points += item->points;
  }
  return points;
}

bool QuizAttempt::IsGraded(const QuizItem& item) const { return Graded(*def, item); }

bool QuizAttempt::ShowsFeedback() const {
  if (!Item() || def->kind == QuizDef::Survey) return false;
  // A poll has feedback only where people may see how others answered.
  return def->kind != QuizDef::Poll || def->settings.showOthers || (run && run->percentages);
}

QuizResult QuizAttempt::Result() const {
  QuizResult result{.quiz = def->id,
                    .version = def->version,
                    .attempt = attempt,
                    .total = total_,
                    .asked = static_cast<int>(answers.size()),
                    .ms = Numbers::ToInt((Clock::RealTime() - startedAt_) * 1000),
                    .answers = answers,
                    .needed = def->IsGraded() ? def->settings.passMark : 0};
  if (run) result.run = run->run;
  result.SetScore(Score());
  for (const QuizAnswer& answer : answers) {
    const QuizItem* item = def->Item(answer.q);
    // Held points are listed apart and are not in the score yet. The answer isn't counted among
    // the right ones until it is accepted.
    if (answer.held > 0) {
      result.waiting[answer.q] += answer.held;
      continue;
    }
    // These points are in the score already; they are listed so that Decide can take them back.
    if (answer.review == QuizAnswer::Pending && answer.points > 0) result.unread[answer.q] += answer.points;
    result.right += answer.right && !answer.skipped && item && QuestionTypes::IsGraded(item->type);
  }
  return result;
}

// Made of the second half of the id and the place among the answers: the third one ends in ".2".
// It needs a reference into answers, not a copy, and stays the same after a restart, as id and
// answers are kept.
std::string QuizAttempt::ReviewName(const QuizAnswer& answer) const {
  return id.substr(8) + "." + std::to_string(&answer - answers.data());
}

// ---- answering

void QuizAttempt::Show(const std::string& id) {
  // PlaceOf searches on from the index where the attempt stands, so a question that is planned
  // twice is found at its next place. Live, the index is that of the room.
  if (!Live()) index_ = PlaceOf(id);
  current_ = id;
  ++passes_[id];
  step_ = Step::Asking;
  // A new object rather than an emptied one: whoever still holds the state of the last question
  // keeps it unchanged.
  viewState = std::make_shared<Json>(Json::object());
  shownAt_ = Clock::RealTime();
  // Holds the attempt while listeners run, as they may let go of the last reference to it.
  const Own<QuizAttempt> keep(this);
  Changed();
  // A listener to Changed may have moved on to another question; then this one isn't announced any
  // more.
  if (const QuizItem* item = Item(); item && current_ == id) Shown(*item);
}

// The room's clock has stopped the question, whatever the picture of it still says.
bool QuizAttempt::TooLate() const {
  return Live() && run->phase == QuizRunState::Question && run->durationMs > 0 && run->Left() < 0;
}

QuizAnswer& QuizAttempt::RecordFor(const QuizItem& item) {
  // Another try goes on in the same record, so its tries add up. A new pass gets a record of its
  // own. Adding one may move the others, so references to earlier answers don't last.
  if (step_ != Step::TryAgain || !AnswerTo(item.id)) return answers.emplace_back(QuizAnswer{.q = item.id});
  return *AnswerTo(item.id);
}

void QuizAttempt::Answer(Json answer, bool skipped) {
  const QuizItem* item = Item();
  if (!item || (step_ != Step::Asking && step_ != Step::TryAgain)) return;
  // An answer that comes after the time is up is dropped and counts as skipped, except for items
  // that QuizClock takes for read.
  if (TooLate() && !QuizClock::IsRead(*item)) {
    answer = Json();
    skipped = true;
  }
  // Noted before the view is replaced by the next question, so AsSeen can later show the choices
  // as they stood here.
  if (def->settings.shuffleAnswers) orders_[item->id] = QuestionTypes::Ids(PartOf(*viewState, "order"));
  QuizAnswer& record = RecordFor(*item);
  const Worth worth = WorthOf(*def, *item, answer);
  record.answer = std::move(answer);
  record.skipped = skipped;
  record.ms = MsSince(shownAt_);
  record.right = worth.right;
  record.fraction = worth.fraction;
  // Counted before the checks below, as the limit on tries and the cost of wrong tries both depend
  // on it.
  ++record.tries;
  const Own<QuizAttempt> keep(this);
  // Points are given for the last try alone, so until then neither the score nor the hosts hear of
  // the answer.
  if (MayTryAgain(*item, record)) {
    step_ = Step::TryAgain;
    NoteTry(*item, record.answer);
    return Changed();
  }
  GivePoints(*item, record);
  // Set before Answered is told: LastAnswer gives nothing while the step is Asking, and a listener
  // that calls Next needs it to choose the way.
  step_ = Step::Revealed;
  Answered(*item, record);
  Changed();
}

bool QuizAttempt::MayTryAgain(const QuizItem& item, const QuizAnswer& record) const {
  // With revealAfter at 3, the third wrong try is the last; at 0 there is no limit. An empty
  // answer, as from skipping, ends the tries too.
  const bool revealed = item.options.revealAfter > 0 && record.tries >= item.options.revealAfter;
  return !record.right && item.options.retryUntilRight && !record.answer.is_null() && !revealed && !Live();
}

void QuizAttempt::NoteTry(const QuizItem& item, const Json& answer) {
  Json& view = *viewState;
  if (item.options.keepRight && dynamic_cast<const IKeepsRight*>(QuestionTypes::Get(item.type))) view["marks"] = true;
  if (!item.options.explainTries || !answer.is_string()) return;
  // Picks that were wrong are gathered without doubles, for answers that are a single text.
  Json& picks = view["wrongPicks"];
  if (!picks.is_array()) picks = Json::array();
  if (std::ranges::find(picks, answer) == picks.end()) picks.push_back(answer);
}

float QuizAttempt::PointsOf(const QuizDef& quiz, const QuizItem& item, const Json& answer, int tries,
                            const QuizRunState* run, double seconds) {
  if (!Graded(quiz, item)) return 0;
  const Worth worth = WorthOf(quiz, item, answer);
  // Each try before the last costs its share: at 25 percent, a right answer on the second try
  // brings 3 of 4 points. It can't fall below 0.
  const float cost = std::clamp(static_cast<float>(quiz.settings.wrongTryCostPercent * (tries - 1)) / 100, 0.0f, 1.0f);
  float points = item.points * std::max(0.0f, worth.fraction - cost);
  // Only right answers lose points with time. After 10 of 20 seconds the factor is 1 - 0.5 * 0.5 =
  // 0.75, so 4 points become 3; at the end, half is left.
  if (run && run->live && run->speed && worth.right && run->durationMs > 0)
    points *= 1 - SlowCosts * static_cast<float>(std::clamp(seconds * 1000 / run->durationMs, 0.0, 1.0));
  return points;
}

void QuizAttempt::GivePoints(const QuizItem& item, QuizAnswer& record) const {
  // The time used, from what the room's clock has left: 20000 ms with 5000 left makes 15 seconds.
  const double seconds = Live() ? static_cast<double>(run->durationMs - run->Left()) / 1000 : 0;
  record.points = PointsOf(*def, item, record.answer, record.tries, run ? &*run : nullptr, seconds);
  const bool read = item.type == "text" && FreeText::Check(item) == FreeText::Host && !record.answer.is_null();
  if (!read) return;
  record.review = preview || (*HasReviewer)() ? QuizAnswer::Pending : QuizAnswer::Unreviewed;
  // From here on the points are held back. They stay with the answer in a preview, without a host
  // to read it, or if the question gives its points at once.
  if (preview || !IsGraded(item) || record.review != QuizAnswer::Pending || !FreeText::PointsOnceAccepted(item)) return;
  record.held = std::exchange(record.points, 0.0f);
}

// ---- from one question to the next

// The next one after the question now; else the first one.
int QuizAttempt::PlaceOf(const std::string& item) const {
  // In the plan a, b, a with the index at 0, looking for a gives 2. The start is cut to the length
  // of the plan, so the last place is safe to search from.
  auto found = std::find(plan.begin() + std::min<ptrdiff_t>(index_ + 1, std::ssize(plan)), plan.end(), item);
  if (found == plan.end()) found = std::ranges::find(plan, item);
  return found == plan.end() ? -1 : static_cast<int>(found - plan.begin());
}

std::optional<std::string> QuizAttempt::FollowingInPlan() const {
  // A question that a link or a jump reached outside the plan has the index -1. Nothing follows it
  // in the plan, so without another link the attempt ends there.
  return index_ < 0 || IsLast() ? std::nullopt : std::optional(plan[static_cast<size_t>(index_) + 1]);
}

std::optional<std::string> QuizAttempt::NextOf(const QuizAnswer* record) const {
  // The first link that holds wins, so the order of the links in the quiz matters.
  for (const QuizLink& link : def->links) {
    if (link.from == current_ && Holds(link.when, record)) return link.to;
  }
  return FollowingInPlan();
}

bool QuizAttempt::Holds(const QuizCondition& condition, const QuizAnswer* record) const {
  const std::string value = condition.value.value_or("");
  // A skipped question isn't right, so links for a wrong answer hold for it, and also where there
  // is no record.
  const bool right = record && record->right && !record->skipped;
  if (condition.kind == QuizCondition::Right) return right;
  if (condition.kind == QuizCondition::Wrong) return !right;
  if (condition.kind == QuizCondition::Choice) {
    if (!record || record->answer.is_null()) return false;
    const Json& answer = record->answer;
    // A single answer is compared without regard to case, while the entries of a list have to
    // match exactly.
    if (!answer.is_array()) return Text::EqualIgnoringCase(AsText(answer).value_or(""), value);
    return std::ranges::any_of(answer, [&](const Json& one) { return AsText(one) == value; });
  }
  if (condition.kind == QuizCondition::ScoreBelow || condition.kind == QuizCondition::ScoreAbove) {
    float limit = 0;
    // A limit that isn't a number makes the condition fail in both directions. A score equal to
    // the limit is neither below nor above it.
    if (!QueltNumbers::TryParse(value, limit)) return false;
    return condition.kind == QuizCondition::ScoreBelow ? Score() < limit : Score() > limit;
  }
  if (condition.kind == QuizCondition::Variable) {
    return DialogueVariables::Compare(condition.variable.value_or(""), condition.op.empty() ? "=" : condition.op,
                                      value);
  }
  // Any other kind holds, which makes the link unconditional.
  return true;
}

void QuizAttempt::Next() {
  if (Over()) return;
  // The room decides when a live run goes on; here the person only waits, and Follow brings the
  // next question.
  if (Live()) {
    step_ = Step::Waiting;
    return Changed();
  }
  std::optional<std::string> next = NextOf(LastAnswer());
  // Links that lead round in circles end, and the plan goes on.
  if (next && next != QuizLink::End && PassesOf(*next) >= MostPasses) next = FollowingInPlan();
  // Checked once more, because the question that follows in the plan may have had all its passes
  // too.
  if (!next || next == QuizLink::End || PassesOf(*next) >= MostPasses || !def->Item(*next)) return Finish();
  Show(*next);
}

void QuizAttempt::Jump(const std::string& item) {
  // Jumping to the question that is being asked would count another pass and throw away what has
  // been entered.
  if (!item.empty() && (item != current_ || step_ != Step::Asking)) Show(item);
}

void QuizAttempt::Reveal() {
  // Only a question without an answer is closed by the clock. Whoever has answered and waits keeps
  // their record.
  if (step_ == Step::Asking) QuizClock::End(*this);
  step_ = Step::Revealed;
}

// A question is shown once, however often the room speaks of it: who has answered keeps their answer.
void QuizAttempt::Follow(const QuizRunState& now) {
  if (!run || Over()) return;
  const Own<QuizAttempt> keep(this);
  // Worked out before the run is replaced, as it compares the old state with the new one.
  const bool news = run->phase != now.phase || index_ != now.index || run->startedAt != now.startedAt;
  run = now;
  if (now.Over()) {
    // A live run that ends at its last question isn't stopped early: of 5 questions, index 4 gives
    // 5 < 5. At index 3 it is, and Reachable then counts only what was asked. The end of any other
    // run stops whoever is still at it.
    Stopped = Stopped || !now.live || now.index + 1 < now.Questions();
    return Finish();
  }
  if (!now.live) return;
  if (index_ != now.index) {
    index_ = now.index;
    Show(now.Item());
  }
  const bool open = now.phase == QuizRunState::Question;
  // Also meets those who come late: a question shown just above is revealed at once if the room is
  // past it.
  if (!open && step_ != Step::Revealed) Reveal();
  if (news) Changed();
}

void QuizAttempt::AskRedo(const std::string& item) {
  if (!def->Item(item) || Over()) return;
  // Goes in behind the first Number() places of the plan. total_ stays as it is, since the
  // question was counted when it was planned.
  plan.insert(plan.begin() + Number(), item);
  // Starts the count anew, so that the limit on passes can't keep the question from being asked
  // again.
  passes_[item] = 0;
  Changed();
}

// ---- the end

void QuizAttempt::Finish() {
  if (Over()) return;
  const Own<QuizAttempt> keep(this);
  // Set before listeners hear of it, so a call to Finish or Next from one of them does nothing.
  step_ = Step::Finished;
  Finished(Result());
  Changed();
}

void QuizAttempt::Leave() {
  if (Over()) return;
  // The step stays as it is: the attempt isn't over, and Keep saves the mark along with the place
  // to go on from.
  left_ = true;
  LeftEarly();
}

// Nothing needs to be worked out here, as Score and Result read the answers each time; listeners
// only have to look again.
void QuizAttempt::Rescore() { Changed(); }

}  // namespace Quelt::Creator
