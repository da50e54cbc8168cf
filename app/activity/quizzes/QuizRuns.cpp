/*
 * Keeps a list of the room's quiz runs in step with the room's entries, and reads the counts,
 * points and progress that belong to them. Write and Remove change only the room; the list follows
 * when Hear gets the changed entry. Boot has to come first, since it sets up that listening. The
 * quizzes that are played are kept apart from the runs, by id and version.
 */
#include "app/activity/quizzes/QuizRuns.h"

#include "app/activity/quizzes/LivePoints.h"
#include "app/activity/quizzes/QuizLibrary.h"
#include "app/network/hub/EndedSession.h"
#include "base/Log.h"
#include "base/Numbers.h"

namespace Quelt::Creator {

using Net = QueltCreatorNet;

void QuizRuns::Boot() {
  texts_ = Make<Texts>(RunKey);
  texts_.Get()->Changed.Listen(Action<const std::string&, const Texts::Entry&, const Texts::Entry&>(&Hear));
  texts_.Get()->Refilled.Listen(Action<>(&DropGone));
}

// ---- runs

const std::vector<QuizRunState>& QuizRuns::All() { return *all_; }

const QuizRunState* QuizRuns::Find(std::string_view run) {
  const auto found = std::ranges::find(*all_, run, &QuizRunState::run);
  return found == all_->end() ? nullptr : &*found;
}

std::vector<QuizRunState> QuizRuns::Ended() {
  std::vector<QuizRunState> ended;
  for (const auto& [key, text] : EndedSession::StartingWith(RunKey)) {
    const Reading<QuizRunState> read = Record::Read<QuizRunState>(text);
    // The counts, scores and decisions also begin with "qz.", so a record counts only if the id in
    // it leads back to its own key.
    if (read && key == EndedSession::Key(RunKey + read->run)) ended.push_back(*read);
  }
  return ended;
}

void QuizRuns::Write(const QuizRunState& run, RoomTable others) {
  // The run goes out in the same call as the other values, and replaces a value that they hold
  // under its key.
  others[RoomKey(RunKey + run.run)] = Record::Write(run);
  Net::SetRoomInfo(others);
}

void QuizRuns::Remove(const std::vector<std::string>& runs) {
  RoomTable gone;
  for (const std::string& run : runs) {
    // For the run "r_1" these are "qz.r_1", "qz.c.r_1", "qz.s.r_1" and "qz.d.r_1".
    for (const char* key : {RunKey, CountsKey, ScoresKey, DecisionsKey}) gone[RoomKey(key + run)] = RoomValue();
  }
  if (!gone.empty()) Net::SetRoomInfo(gone);
}

void QuizRuns::Hear(const std::string& id, const Texts::Entry&, const Texts::Entry& now) {
  const std::string key = RunKey + id;
  // The id is the key without "qz.", so the counts of "r_1" arrive as "c.r_1". They have to be
  // sorted out before the text is read as a run.
  if (key.starts_with(CountsKey) || key.starts_with(ScoresKey)) return (*CountsChanged)();
  if (key.starts_with(DecisionsKey)) return (*DecisionsChanged)(key.substr(std::string_view(DecisionsKey).size()));
  // A run that goes leaves the list without a call of Changed.
  if (!now) return void(std::erase_if(*all_, [&](const QuizRunState& run) { return run.run == id; }));
  const Reading<QuizRunState> read = Record::Read<QuizRunState>(*now);
  if (!read || read->run != id) return Log::Warning("[Quizzes] Unreadable run " + key + ": " + read.why);
  const auto known = std::ranges::find(*all_, id, &QuizRunState::run);
  if (known != all_->end()) {
    // The list already holds the new state when the listeners are called, and they get a copy of
    // the old one. The run keeps its place, even if its start has changed.
    const QuizRunState before = std::exchange(*known, *read);
    return (*Changed)(*read, &before);
  }
  // Latecomers hear of the runs in no order, so they are sorted here.
  all_->insert(std::ranges::find_if(*all_, [&](const auto& one) { return one.startedAt > read->startedAt; }), *read);
  (*Changed)(*read, nullptr);
}

// The room was left.
void QuizRuns::DropGone() {
  std::erase_if(*all_, [](const QuizRunState& run) { return !texts_.Get()->Find(run.run); });
}

// ---- what belongs to them

const Json& QuizRuns::Read(const std::string& key) {
  auto& [text, tree] = (*read_)[key];
  // The text is parsed again only when it differs from the one kept. The tree is then replaced in
  // place, so a reference from an earlier call shows the new content.
  if (const std::string_view now = Net::RoomInfo(key); now != text) {
    text = now;
    tree = ReadJson(text).OrDefault();
  }
  return tree;
}

const Json& QuizRuns::CountsOf(std::string_view run, std::string_view question) {
  static const Json none;
  const Json& counts = PartOf(Read(CountsKey + std::string(run)), question);
  return counts.is_object() ? counts : none;
}

std::vector<QuizRuns::Score> QuizRuns::ScoresOf(std::string_view run) {
  std::vector<Score> scores;
  for (const auto& [actor, points] : LivePoints::Of(std::string(run)).points) scores.push_back({actor, points});
  // Stable, so people with equal points stay in the order in which they came.
  std::ranges::stable_sort(scores, std::greater(), &Score::points);
  return scores;
}

std::optional<QuizRuns::Progress> QuizRuns::ProgressOf(const RoomPlayer* player, const std::string& run) {
  const std::string_view text = Net::Info(player ? player : Net::Me(), ProgressKey + run);
  if (text.empty()) return {};
  Reading<Progress> read = Record::Read<Progress>(text);
  return read ? std::optional(*read) : std::nullopt;
}

std::vector<RoomPlayer*> QuizRuns::PeopleOf(const QuizRunState& run) {
  std::vector<RoomPlayer*> people;
  std::ranges::copy_if(Net::EveryoneNow(), std::back_inserter(people), [&](const auto* one) { return run.IsFor(one); });
  return people;
}

bool QuizRuns::IsTrueOfAll(const QuizRunState& run, const std::function<bool(const RoomPlayer*)>& is) {
  if (!Net::Online()) return is(nullptr);
  const std::vector<RoomPlayer*> people = PeopleOf(run);
  // all_of is true of an empty list, hence the first test: a run that nobody here takes part in
  // must not count as finished.
  return !people.empty() && std::ranges::all_of(people, is);
}

const QuizRunState* QuizRuns::LatestOf(const RoomPlayer* player, std::string_view quiz) {
  const QuizRunState* latest = nullptr;
  for (const QuizRunState& run : *all_) {
    // The list is sorted by start, so the last match is the latest run.
    if (run.quiz == quiz && ProgressOf(player, run.run)) latest = &run;
  }
  return latest;
}

// ---- the quizzes that are played

QuizAttempt::Quiz QuizRuns::Here(const QuizRunState& run) {
  const auto found = quizzes_->find(run.Reference());
  return found == quizzes_->end() ? nullptr : found->second;
}

QuizAttempt::Quiz QuizRuns::ReadOnce(std::string_view quiz) {
  QuizAttempt::Quiz latest;
  for (const auto& [reference, read] : *quizzes_) {
    if (read->id == quiz && (!latest || read->version > latest->version)) latest = read;
  }
  return latest;
}

std::optional<QuizAttempt::Quiz> QuizRuns::Ready(const QuizRunState& run) {
  if (QuizAttempt::Quiz here = Here(run)) return here;
  return reading_->Get(run.Reference(), [&] { return Quiz(run); });
}

// The run is taken by value, because the list may change while this waits. A copy in the library
// will do only if its version is that of the run; then that exact version is asked for, and at
// last the quiz by its id alone. Whatever is found is kept under the run's reference, where Here
// looks. A failure isn't kept.
Task<QuizAttempt::Quiz> QuizRuns::Quiz(QuizRunState run) {
  if (QuizAttempt::Quiz here = Here(run)) co_return here;
  QuizAttempt::Quiz quiz = QuizLibrary::Library().Known(run.quiz);
  if (!quiz || quiz->version != run.version) quiz = co_await QuizLibrary::Library().Resolve(run.Reference());
  if (!quiz) quiz = co_await QuizLibrary::Library().Resolve(run.quiz);
  if (quiz) (*quizzes_)[run.Reference()] = quiz;
  co_return quiz;
}

}  // namespace Quelt::Creator
