/*
 * Rebuilds attempts from a flat list of logged events and answers questions about them. Attempts
 * picks the answers and finishes that pass the filter, groups them by person and attempt, and lets
 * Count work out points and result, for which it looks up the hosts' decisions through Decision.
 * Those decisions are events of their own, so they are searched in the whole list, past the
 * filter. Attempts and decisions point into events, so they hold only until that list changes. The
 * code relies on events having the newest first.
 */
#include "app/activity/quizzes/results/QuizHistory.h"

#include <ranges>
#include <set>

#include "app/interface/kit/ClockText.h"
#include "base/Numbers.h"

namespace Quelt::Creator {

namespace {

// Falls back to the given number if the key is missing or its value doesn't read as a whole
// number.
int64_t WholeIn(const Json& tree, std::string_view key, int64_t otherwise = 0) {
  return AsWhole(PartOf(tree, key)).value_or(otherwise);
}

}  // namespace

// The result counts once there is one; until then it is the sum of the answers so far.
float QuizHistory::Attempt::Score() const { return result ? static_cast<float>(result->score) : points; }

// QuizLog writes this value only for an attempt that was stopped, so its absence means that the
// attempt ran to its end.
std::optional<float> QuizHistory::Attempt::Reachable() const {
  if (!finish) return std::nullopt;
  const Json& points = PartOf(finish->data(), "reachable");
  return points.is_number() ? std::optional(points.get<float>()) : std::nullopt;
}

// The finish carries the time of the whole attempt. Without one, the times of the single answers
// are added up.
int64_t QuizHistory::Attempt::Ms() const {
  if (finish) return WholeIn(finish->data(), "ms");
  int64_t sum = 0;
  for (const Event* answer : answers) sum += WholeIn(answer->data(), "ms");
  return sum;
}

// Only the presence of the flag counts here, not its value: an ungraded quiz logs null and gets no
// mark. The verdict itself comes from the result, which a host's decision may have changed since.
// A result exists only together with a finish, so reading the finish after that check is sound.
QuizResult::Mark QuizHistory::Attempt::Mark() const {
  return result && AsFlag(PartOf(finish->data(), "passed")) ? result->Verdict() : QuizResult::Mark::None;
}

// Entries that aren't objects are dropped. One with an unreadable time is kept, with a default
// Moment.
std::vector<QuizHistory::Event> QuizHistory::Read(const Json& page) {
  std::vector<Event> events;
  if (!page.is_array()) return events;
  for (const Json& one : page) {
    if (!one.is_object()) continue;
    events.push_back({one, Dates::Parse(TextOf(one, "at")).value_or(Moment()), TextOf(one, "type")});
  }
  return events;
}

bool QuizHistory::Keeps(const Event& event) const {
  if (filter.scene && WholeIn(event.all, "sceneId") != filter.scene) return false;
  if (!filter.session.empty() && TextOf(event.all, "sessionId") != filter.session) return false;
  if (filter.days < 1) return true;
  const auto today = std::chrono::floor<std::chrono::days>(Dates::Now());
  // Today counts as one of the days: with 7, the range starts 6 days before today, at the
  // beginning of that day.
  return event.at >= Moment(today - std::chrono::days(filter.days - 1));
}

std::vector<QuizHistory::Attempt> QuizHistory::Attempts() const {
  std::vector<const Event*> kept;
  // Walks backwards to get the oldest first. The stable sort by time then leaves events of the
  // same moment in that order.
  for (size_t i = events.size(); i-- > 0;) {
    if ((events[i].type == "answer" || events[i].type == "finish") && Keeps(events[i])) kept.push_back(&events[i]);
  }
  std::ranges::stable_sort(kept, {}, &Event::at);
  std::vector<Attempt> attempts;
  // Holds indexes, not pointers, because the vector may move its attempts as it grows.
  std::map<std::string, size_t> places;
  for (const Event* event : kept) {
    const auto user = AsWhole(PartOf(event->all, "user"));
    const std::string run = TextOf(event->all, "run", "-"), session = TextOf(event->all, "sessionId");
    const std::string who = TextOf(event->data(), "who");
    const int number = IntOf(event->data(), "attempt", 1);
    // One person's answers belong together: by what their program calls the attempt, else by who they are.
    const std::string key =
        !who.empty() ? who
                     : run + "|" + (user ? std::to_string(*user) : "anon:" + session) + "|" + std::to_string(number);
    const auto [place, isNew] = places.try_emplace(key, attempts.size());
    if (isNew) {
      attempts.push_back({.run = run,
                          .session = session,
                          .name = TextOf(event->all, "name"),
                          .who = who,
                          .user = user,
                          .scene = WholeIn(event->all, "sceneId"),
                          .number = number,
                          .first = event->at});
    }
    Attempt& attempt = attempts[place->second];
    // Since the events come oldest first, a later finish of the same attempt replaces the earlier
    // one.
    if (event->type == "finish")
      attempt.finish = event;
    else
      attempt.answers.push_back(event);
  }
  // Counting waits until each attempt has all its answers, because Decision goes by their order.
  std::ranges::for_each(attempts, [this](Attempt& attempt) { Count(attempt); });
  std::ranges::stable_sort(attempts, std::greater(), &Attempt::first);
  return attempts;
}

void QuizHistory::Count(Attempt& attempt) const {
  for (const Event* answer : attempt.answers) attempt.points += Points(attempt, *answer);
  if (!attempt.finish) return;
  attempt.result = Record::Read<QuizResult>(attempt.finish->data(), Record::Blocks).OrDefault();
  if (!attempt.finish->data().contains("needed")) attempt.result->needed = 1;  // from before it was kept
  std::map<std::string, const Event*> latest;  // of a question that was asked again, the last answer counts
  // Later answers overwrite earlier ones. One without a decision stores null, which also clears a
  // decision on an earlier answer to that question.
  for (const Event* answer : attempt.answers) latest[answer->q()] = Decision(attempt, *answer);
  for (const auto& [question, decision] : latest) {
    if (decision) attempt.result->Decide(question, FlagOf(decision->data(), "accepted"));
  }
}

// A question that is asked again has several answers, with a decision on each.
const QuizHistory::Event* QuizHistory::Decision(const Attempt& attempt, const Event& answer) const {
  const auto isRead = [&](const Event& one) {
    return one.q() == answer.q() && TextOf(one.data(), "review") == QuizAnswer::Pending;
  };
  if (attempt.who.empty() || !isRead(answer)) return nullptr;
  size_t before = 0;
  for (const Event* one : attempt.answers) {
    if (one == &answer) break;
    before += isRead(*one);
  }
  // Reversed to get the oldest first, the same direction in which the answers were counted.
  for (const Event& event : std::views::reverse(events)) {
    const bool isOne = event.type == "review" && event.q() == answer.q() && TextOf(event.data(), "who") == attempt.who;
    if (isOne && before-- == 0) return &event;
  }
  return nullptr;
}

// None means either that the question isn't graded or that a host still has to decide.
std::optional<bool> QuizHistory::Right(const Attempt& attempt, const Event& answer) const {
  const std::optional<bool> right = AsFlag(PartOf(answer.data(), "right"));
  if (!right || TextOf(answer.data(), "review") != QuizAnswer::Pending) return right;
  const Event* decision = Decision(attempt, answer);
  return decision ? AsFlag(PartOf(decision->data(), "accepted")) : std::nullopt;
}

float QuizHistory::Points(const Attempt& attempt, const Event& answer) const {
  const Event* decision = Decision(attempt, answer);
  if (!decision) return NumberOf(answer.data(), "points");
  // Accepting adds what was held: 1 point earned and 2 held make 3. A refusal takes the earned
  // ones too.
  return FlagOf(decision->data(), "accepted") ? NumberOf(answer.data(), "points") + NumberOf(answer.data(), "held") : 0;
}

const QuizItem* QuizHistory::Asked(const Event& event) const {
  const auto version = versions.find(IntOf(event.all, "ver"));
  return version == versions.end() || !version->second ? nullptr : version->second->Item(event.q());
}

// The id and type must fit. If the version that was asked is known, the same text or the same data
// is enough, so a question that was only reworded keeps its answers. If it isn't known, id and
// type decide alone.
bool QuizHistory::IsOf(const Event& event, const QuizItem& question) const {
  if (event.q() != question.id || TextOf(event.data(), "qtype", question.type) != question.type) return false;
  const QuizItem* asked = Asked(event);
  return !asked || asked == &question || asked->text == question.text || asked->data == question.data;
}

// The set removes duplicates and returns the ids in ascending order.
std::vector<int64_t> QuizHistory::Scenes() const {
  std::set<int64_t> scenes;
  for (const Event& event : events) {
    if (const int64_t scene = WholeIn(event.all, "sceneId"); scene > 0) scenes.insert(scene);
  }
  return {scenes.begin(), scenes.end()};
}

std::string QuizHistory::SceneName(int64_t scene) const {
  for (const Event& event : events) {
    // The first match is the newest event, so a renamed scene appears under its latest name.
    if (WholeIn(event.all, "sceneId") == scene) return TextOf(event.all, "sceneName");
  }
  return {};
}

// Dates each session by its earliest event. Only the scene of the filter applies, so sessions
// outside the chosen days are listed too.
std::vector<std::pair<std::string, Moment>> QuizHistory::Sessions() const {
  std::map<std::string, Moment> first;
  for (const Event& event : events) {
    if (filter.scene && WholeIn(event.all, "sceneId") != filter.scene) continue;
    const std::string session = TextOf(event.all, "sessionId");
    if (session.empty()) continue;
    const auto [found, isNew] = first.try_emplace(session, event.at);
    if (!isNew) found->second = std::min(found->second, event.at);
  }
  std::vector<std::pair<std::string, Moment>> sessions(first.begin(), first.end());
  std::ranges::stable_sort(sessions, std::greater(), &std::pair<std::string, Moment>::second);
  return sessions;
}

std::string QuizHistory::Duration(int64_t ms) { return ClockText::Hours(static_cast<double>(ms) / 1000); }

}  // namespace Quelt::Creator
