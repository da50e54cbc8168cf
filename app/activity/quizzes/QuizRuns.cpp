#include "app/activity/quizzes/QuizRuns.h"

#include "app/activity/quizzes/QuizLibrary.h"
#include "base/Log.h"
#include "base/Numbers.h"
#include "engine/scene/Scene.h"

namespace Quelt::Creator {

using Net = QueltCreatorNet;

namespace {

bool IsRun(std::string_view key) {
  return key.starts_with(QuizRuns::RunKey) && !key.starts_with(QuizRuns::CountsKey) &&
         !key.starts_with(QuizRuns::ScoresKey);
}

}  // namespace

void QuizRuns::Boot() { Scenes::Kept().Add("QueltQuizRuns").Add<QuizRuns>(); }

void QuizRuns::OnCreate() {
  Net::RoomChanged->Listen(this, &QuizRuns::HearRoom);
  Net::InRoomChanged->Listen(this, &QuizRuns::HearInRoom);
}

// ---- runs

const std::vector<QuizRunState>& QuizRuns::All() { return *all_; }

const QuizRunState* QuizRuns::Find(std::string_view run) {
  const auto found = std::ranges::find(*all_, run, &QuizRunState::run);
  return found == all_->end() ? nullptr : &*found;
}

void QuizRuns::Write(const QuizRunState& run, RoomTable others) {
  others[RoomKey(RunKey + run.run)] = Record::Write(run);
  Net::SetRoomInfo(others);
  ReadAll(false);
}

void QuizRuns::Remove(const std::vector<std::string>& runs) {
  RoomTable gone;
  for (const std::string& run : runs) {
    for (const char* key : {RunKey, CountsKey, ScoresKey}) gone[RoomKey(key + run)] = RoomValue();
    Drop(RunKey + run);
  }
  if (!gone.empty()) Net::SetRoomInfo(gone);
}

void QuizRuns::Drop(const std::string& key) {
  std::erase_if(*all_, [&](const QuizRunState& run) { return RunKey + run.run == key; });
  texts_->erase(key);
}

void QuizRuns::HearRoom(const RoomTable& changes) {
  bool runs = false, counts = false;
  for (const auto& [key, value] : changes) {
    if (!key.text() || !key.text()->starts_with(RunKey)) continue;
    if (value.IsNull() && IsRun(*key.text())) Drop(*key.text());
    (IsRun(*key.text()) ? runs : counts) = true;
  }
  if (runs) ReadAll(false);
  if (counts) (*CountsChanged)();
}

void QuizRuns::HearInRoom(bool in) {
  if (Net::Rejoined) return ReadAll(false);
  all_->clear();
  texts_->clear();
  read_->clear();
  if (in) ReadAll(true);
}

void QuizRuns::ReadAll(bool arriving) {
  std::vector<std::pair<QuizRunState, std::optional<QuizRunState>>> news;
  for (auto& [key, text] : Net::RoomInfoStartingWith(RunKey)) {
    if (!IsRun(key)) continue;
    std::string& known = (*texts_)[key];
    if (known == text) continue;
    known = text;
    Reading<QuizRunState> read = Record::Read<QuizRunState>(text);
    if (!read || RunKey + read->run != key) {
      Log::Warning("[Quizzes] Unreadable run " + key + ": " + read.why);
      continue;
    }
    const auto before = std::ranges::find(*all_, read->run, &QuizRunState::run);
    news.emplace_back(*read, before == all_->end() ? std::nullopt : std::optional(*before));
    if (before == all_->end())
      all_->push_back(std::move(*read));
    else
      *before = std::move(*read);
  }
  if (arriving) std::ranges::stable_sort(*all_, {}, &QuizRunState::startedAt);
  for (const auto& [run, before] : news) (*Changed)(run, before ? &*before : nullptr);
}

// ---- what belongs to them

const Json& QuizRuns::Read(const std::string& key) {
  auto& [text, tree] = (*read_)[key];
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
  const Json& read = Read(ScoresKey + std::string(run));
  if (!read.is_object()) return scores;
  for (const auto& [name, points] : read.items()) {
    const auto actor = Numbers::ParseInt(name);
    if (actor && points.is_number()) scores.push_back({*actor, points.get<float>()});
  }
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

Task<QuizAttempt::Quiz> QuizRuns::Quiz(QuizRunState run) {
  if (QuizAttempt::Quiz here = Here(run)) co_return here;
  QuizAttempt::Quiz quiz = QuizLibrary::Library().Known(run.quiz);
  if (!quiz || quiz->version != run.version) quiz = co_await QuizLibrary::Library().Resolve(run.Reference());
  if (!quiz) quiz = co_await QuizLibrary::Library().Resolve(run.quiz);
  if (quiz) (*quizzes_)[run.Reference()] = quiz;
  co_return quiz;
}

}  // namespace Quelt::Creator
