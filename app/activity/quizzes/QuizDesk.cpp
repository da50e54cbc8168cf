#include "app/activity/quizzes/QuizDesk.h"

#include "app/activity/players/QueltPlayers.h"
#include "app/activity/questions/QuestionTypes.h"
#include "app/activity/questions/text/FreeText.h"
#include "app/activity/quizzes/LivePoints.h"
#include "app/activity/quizzes/QueltQuizzes.h"
#include "app/activity/quizzes/results/QuizLog.h"
#include "app/making/documents/LibrarySort.h"
#include "app/network/hub/HubRights.h"
#include "app/network/hub/PlayValues.h"
#include "base/Log.h"
#include "base/Text.h"
#include "engine/scene/Scene.h"
#include "rooms/AskAgain.h"

namespace Quelt::Creator {

using Net = QueltCreatorNet;

namespace {

constexpr const char* Got = "_got";                 // of counts: who has answered which questions
constexpr int64_t ShownMs = 12000, BoardMs = 8000;  // an answer and a ranking that nobody leads away from
constexpr int64_t TalkMs = 60000;                   // an answer of which a host who doesn't play may want to speak
constexpr const char* PartKey = "_p";               // of an answer with parts, with the place of one that is right
constexpr size_t LongestKey = 80;                   // what people write can be long, and all of them hear of it

Json ObjectOf(const std::string& key) {
  Json tree = QuizRuns::Read(key);
  return tree.is_object() ? tree : Json::object();
}
Json& PartIn(Json& tree, const std::string& name) {
  Json& part = tree[name];
  if (!part.is_object()) part = Json::object();
  return part;
}

void Count(Json& counts, const std::string& question, const std::vector<std::string>& keys) {
  Json& counted = PartIn(counts, question);
  const auto add = [&](const std::string& key) { counted[key] = IntOf(counted, key) + 1; };
  add(QuizDesk::Number);
  for (const std::string& key : keys) add(key);
}

// People who come back after a crash have another number, and go on with the points of the old one. Their old place may
// still be kept for them.
bool MoveToNewNumber(LivePoints& scores, const RoomPlayer& player) {
  if (player.userId.empty()) return false;
  std::vector<int32_t> before;
  for (const auto& [number, account] : scores.accounts) {
    const RoomPlayer* old = Net::Find(number);
    if (number != player.actor && account == player.userId && (!old || Net::IsAway(old))) before.push_back(number);
  }
  for (int32_t number : before) scores.Move(number, player.actor);
  return !before.empty();
}

// A person's vote counts once, whatever their program says: as many different answers as the question offers.
std::vector<std::string> VotesIn(const QuizItem& item, std::vector<std::string> keys) {
  std::vector<std::string> votes;
  const size_t most = std::max<size_t>(QuestionTypes::Words(item.data, "choices").size(), 1);
  for (std::string& key : keys) {
    key = Text::Cut(key, LongestKey);
    if (votes.size() < most && !std::ranges::count(votes, key)) votes.push_back(std::move(key));
  }
  return votes;
}

bool SamePeople(const QuizRunState& one, const QuizRunState& other) {
  if (one.role.value_or("") != other.role.value_or("") || one.to.has_value() != other.to.has_value()) return false;
  return one.to == other.to || (!one.people.empty() && one.people == other.people);  // they have other numbers now
}

// Nobody of those whom it is for may take it again.
bool IsUsedUp(const QuizRunState& run) {
  return QuizRuns::IsTrueOfAll(run, [&](const RoomPlayer* player) { return QueltQuizzes::HasHadEnough(player, run); });
}

// A teacher began it alone, and now has a class.
bool HasClassNow(const QuizRunState& run) {
  if (run.Over() || run.learnersOnly || run.to || !run.role.value_or("").empty()) return false;
  const std::vector<RoomPlayer*> people = QuizRuns::PeopleOf(run);
  return std::ranges::any_of(people, &QueltPlayers::IsHost) &&
         std::ranges::any_of(people, [&](const RoomPlayer* player) {
           return !QueltPlayers::IsHost(player) && QuizRuns::ProgressOf(player, run.run);
         });
}

bool HasOtherHost(const RoomPlayer* player) {
  return std::ranges::any_of(
      Net::EveryoneNow(), [&](const RoomPlayer* other) { return other != player && QueltPlayers::HostsHere(other); });
}

}  // namespace

void QuizDesk::Boot() {
  Net::OnRequest(AskLaunch, &HearLaunch,
                 [](const RoomPlayer* by) { return QueltPlayers::ByScript(by, {"quiz_start"}); });
  Net::OnRequest(AskForTask, &HearForTask, &Net::Anybody);
  Net::OnRequest(AskStep, &HearStep, &Net::Anybody);
  Net::OnRequest(AskEnd, &HearEnd, &Net::Anybody);
  Net::OnRequest(AskEndFor, &HearEndFor, &Net::Anybody);
  Net::OnRequest(SayAnswer, &HearAnswer, &Net::Anybody);
  Net::OnRequest(SayCount, &HearCount, &Net::Anybody);
  Net::KeepUntilHeard(StopNotice);
  Scenes::Kept().Add("QueltQuizDesk").Add<QuizDesk>();
}

void QuizDesk::OnCreate() {
  QuizRuns::Changed->Listen(this, &QuizDesk::HearRun);
  Net::PlayerChanged->Listen(this, &QuizDesk::HearPlayer);
  Net::PlayerArrived->Listen(this, &QuizDesk::HearArrived);
  Net::PlayerLeft->Listen(this, &QuizDesk::HearSomebody);
  Net::AwayChanged->Listen(this, &QuizDesk::HearSomebody);
  Net::MasterChanged->Listen(this, &QuizDesk::Look);
  Net::InRoomChanged->Listen(this, &QuizDesk::HearInRoom);
  PlayValues::RoomForgets->Listen(Action<const RoomPlayer&>(&HearForget));
}

// Ends quizzes that were started for this person alone, as by a task.
void QuizDesk::HearForget(const RoomPlayer& player) {
  std::vector<std::string> theirs;
  for (const QuizRunState& run : QuizRuns::All()) {
    if (run.to && run.to->size() == 1 && run.IsFor(&player)) theirs.push_back(run.run);
  }
  QuizRuns::Remove(theirs);
}

// ---- what people ask

// Hosts, who has the buttons, and what a script of the scene does.
bool QuizDesk::MayMove(RoomPlayer* by, const QuizRunState& run) {
  if (!by && !Net::Online()) return true;
  if (by && (run.Runner() == by || QueltPlayers::ByScript(by, {"quiz_next", "quiz_stop"}))) return true;
  HubRights::Refuse(by, AskStep);
  return false;
}

void QuizDesk::HearLaunch(RoomPlayer* by, const QuizRunState& wish) {
  if (QuizRuns::Find(wish.run)) return;
  Begin(by, wish);
  if (const QuizRunState* run = QuizRuns::Find(wish.run)) LogLaunch(*run).Forget();
}

// Here, since the service takes a learner's word for it only from the device that decides: scripts start quizzes on
// any.
Task<> QuizDesk::LogLaunch(QuizRunState run) {
  if (const QuizAttempt::Quiz quiz = co_await QuizRuns::Quiz(run)) QuizLog::Launched(run, *quiz);
}

void QuizDesk::Begin(RoomPlayer* by, const QuizRunState& wish) {
  if (!LibrarySort::IsPlain(wish.run) || QuizRuns::Find(wish.run)) return;
  QuizRunState run = wish;
  run.runner = by ? by->actor : 0;
  run.by = Net::AccountOf(by);
  run.people.clear();
  if (const QuizAttempt::Quiz quiz = QuizRuns::Here(run); quiz && by && !QueltPlayers::HostsHere(by))
    run.most = quiz->settings.attempts;
  // A teacher isn't one of the pupils.
  const auto learns = [&](const RoomPlayer* player) { return player != by && !QueltPlayers::IsHost(player); };
  run.learnersOnly = !run.to && run.role.value_or("").empty() &&
                     (std::ranges::any_of(Net::EveryoneNow(), learns) || (by && !QueltPlayers::IsHost(by)));
  // Nobody waits for people who come later and don't get it.
  if (!run.lateJoin && (!run.to || !run.role.value_or("").empty()) && Net::Online()) {
    run.to.reset();
    std::vector<int32_t> now;
    for (const RoomPlayer* player : QuizRuns::PeopleOf(run)) {
      if (!run.led || player != by) now.push_back(player->actor);
    }
    run.to = std::move(now);
  }
  for (int32_t actor : run.to.value_or(std::vector<int32_t>())) {
    if (const RoomPlayer* player = Net::WhoIs(actor); player && !player->userId.empty())
      run.people.push_back(player->userId);
  }
  run.allDone = false;
  run.index = 0;
  run.phase = run.live ? QuizRunState::Question : QuizRunState::SelfPaced;
  run.startedAt = QuizRunState::ServerMs();
  run.durationMs = run.live ? run.times.empty() ? QuizRunState::UsualMs : run.times[0] : 0;
  Put(std::move(run));
}

// People have one run of a quiz at their own pace. If they get it again, whoever is at it goes on, and whoever has
// finished may take it once more. Once all have finished, a new run takes its place.
void QuizDesk::Put(QuizRunState run) {
  if (run.live) return QuizRuns::Write(run);
  RoomTable over;
  for (const QuizRunState& one : QuizRuns::All()) {
    if (one.quiz != run.quiz || one.live || one.Over() || !SamePeople(one, run)) continue;
    const auto finished = [&](const RoomPlayer* player) { return QueltQuizzes::HasFinished(player, one.run); };
    QuizRunState now = one;
    // With a newer version all begin anew, unless that would cost them one of their few attempts.
    if (!QuizRuns::IsTrueOfAll(one, finished) && (one.version == run.version || run.most > 0)) {
      now.again = run.run;
      now.most = run.most;
      return QuizRuns::Write(now);
    }
    now.phase = QuizRunState::Ended;
    now.startedAt = QuizRunState::ServerMs();
    over[RoomKey(QuizRuns::RunKey + now.run)] = Record::Write(now);
  }
  if (!IsUsedUp(run)) return QuizRuns::Write(run, std::move(over));
  run.phase = QuizRunState::Ended;  // the one before stays for those who come later
  run.allDone = true;
  QuizRuns::Write(run);
}

void QuizDesk::HearForTask(RoomPlayer* by, const QuizRunState& wish) {
  if (by && !(*TaskAsks)(by, wish.quiz)) return HubRights::Refuse(by, AskForTask);
  QuizRunState own{.run = wish.run, .quiz = wish.quiz, .version = wish.version, .most = wish.most};
  if (by) own.to = {by->actor};
  Begin(by, own);
}

void QuizDesk::HearStep(RoomPlayer* by, const Step& step) {
  const QuizRunState* run = QuizRuns::Find(step.run);
  if (!run || !run->live || run->Over() || !MayMove(by, *run)) return;
  // Two people pressed the same button: it was meant once.
  if (run->phase != step.phase || run->index != step.index) return;
  QuizRunState led = *run;
  led.goesOn = false;
  Go(std::move(led), step.to);
}

void QuizDesk::Go(QuizRunState run, const std::string& to) {
  const int next = run.index + 1;
  if (to == QuizRunState::Reveal || to == QuizRunState::Board || to == QuizRunState::Ended) {
    run.phase = to;
  } else if (to != Next) {
    return;
  } else if (next < run.Questions()) {
    run.phase = QuizRunState::Question;
    run.index = next;
    run.durationMs = next < std::ssize(run.times) ? run.times[static_cast<size_t>(next)] : QuizRunState::UsualMs;
  } else {
    run.phase = QuizRunState::Ended;
  }
  // The moment at which a question began stays while it is shown: late answers are measured by it.
  if (run.phase == QuizRunState::Question || run.Over()) run.startedAt = QuizRunState::ServerMs();
  QuizRuns::Write(run);
}

void QuizDesk::HearEnd(RoomPlayer* by, const std::string& id) {
  const QuizRunState* run = QuizRuns::Find(id);
  if (run && !run->Over() && MayMove(by, *run)) Go(*run, QuizRunState::Ended);
}

void QuizDesk::HearEndFor(RoomPlayer* by, const EndFor& wish) {
  const QuizRunState* run = QuizRuns::Find(wish.run);
  if (!run || !MayMove(by, *run)) return;
  for (int32_t actor : wish.people) {
    if (RoomPlayer* player = Net::WhoIs(actor)) Net::Notice(StopNotice, wish.run, player);
  }
  if (!Net::Online()) Net::Notice(StopNotice, wish.run);
}

// ---- answers

std::vector<std::string> QuizDesk::KeysOf(const QuizItem& item, const Json& answer) {
  const IQuestionType* type = QuestionTypes::Get(item.type);
  if (type && answer.is_object()) {
    std::vector<std::string> right;
    const std::vector<QuizBar> parts = type->Summary(item, {answer}, "en");
    for (size_t i = 0; i < parts.size(); ++i) {
      if (parts[i].value > 0) right.push_back(PartKey + std::to_string(i));
    }
    return right;
  }
  if (type && type->CountsWhole() && answer.is_array()) return {WriteJson(answer)};
  const auto say = [](const Json& part) {
    return std::string(Text::Cut(AsText(part).value_or(part.is_null() ? Nobody : WriteJson(part)), LongestKey));
  };
  std::vector<std::string> keys;
  if (!answer.is_array()) return {say(answer)};
  for (const Json& part : answer) keys.push_back(say(part));
  return keys;
}

std::vector<QuizBar> QuizDesk::Bars(const QuizItem& item, const Json& counts, const std::string& language) {
  const IQuestionType* type = QuestionTypes::Get(item.type);
  if (!type || !counts.is_object()) return {};
  std::vector<Json> answers;
  for (const auto& [key, count] : counts.items()) {
    if (key.starts_with("_")) continue;
    const Json answer = type->CountsWhole() ? ReadJson(key).OrDefault() : Json(key);
    answers.insert(answers.end(), static_cast<size_t>(AsWhole(count).value_or(0)), answer);
  }
  std::vector<QuizBar> bars = type->Summary(item, answers, language);
  if (answers.empty()) {
    for (size_t i = 0; i < bars.size(); ++i)
      bars[i].value += static_cast<float>(IntOf(counts, PartKey + std::to_string(i)));
  }
  return bars;
}

// The run as it was when it asked a question that may be over.
QuizRunState QuizDesk::AsAsked(const QuizRunState& run, size_t question) {
  QuizRunState then = run;
  if (!run.Over() && std::cmp_equal(question, run.index)) return then;
  then.index = static_cast<int>(question);
  then.durationMs = question < run.times.size() ? run.times[question] : QuizRunState::UsualMs;
  then.startedAt = 0;
  return then;
}

// How long somebody took, as their device says: as far as that fits the time at which the answer came. Once the
// question is over, nobody knows: as long as one could.
double QuizDesk::SecondsOf(const QuizRunState& asked, const Given& given) {
  int64_t ms = asked.durationMs;
  if (asked.startedAt) {
    const int64_t most = std::max<int64_t>(QuizRunState::ServerMs() - asked.startedAt, 0);
    ms = std::clamp<int64_t>(given.ms, std::max<int64_t>(most - QuizRunState::LastAnswersMs, 0), most);
  }
  return static_cast<double>(ms) / 1000;
}

// Graded here once more: what a learner's program says of itself is not to be trusted. Each question counts once, also
// when the answer comes late because a line was down.
void QuizDesk::HearAnswer(RoomPlayer* by, const Given& given) {
  const QuizRunState* run = QuizRuns::Find(given.run);
  if (!run || !run->live || !run->order || (by ? !run->IsFor(by) : Net::Online())) return;
  const auto found = std::ranges::find(*run->order, given.q);
  const auto place = static_cast<size_t>(found - run->order->begin());
  if (found == run->order->end() || std::cmp_greater(place, run->index)) return;
  const auto read = QuizRuns::Ready(*run);
  if (!read && by != Net::Me()) return AskAgain();
  const QuizAttempt::Quiz quiz = read.value_or(nullptr);

  LivePoints scores = LivePoints::Of(run->run);
  if (by) MoveToNewNumber(scores, *by);
  const int32_t actor = by ? by->actor : 0;
  if (!LivePoints::Note(scores.answered[actor], place)) return;
  scores.accounts[actor] = Net::AccountOf(by);

  const QuizItem* item = quiz ? quiz->Item(given.q) : nullptr;
  float points = by == Net::Me() ? given.points : 0;
  if (item) {
    const QuizRunState asked = AsAsked(*run, place);
    points = QuizAttempt::PointsOf(*quiz, *item, given.answer, 1, &asked, SecondsOf(asked, given));
    if (item->type == "text" && FreeText::Check(*item) == FreeText::Host && HasOtherHost(by)) {
      const bool waits = FreeText::PointsOnceAccepted(*item);
      // Nobody gets the points of another's answer by using its name.
      scores.held.emplace(given.review, LivePoints::Held{std::to_string(actor), waits ? points : -points});
      if (waits) points = 0;
    }
  }
  scores.points[actor] += points;
  const std::string countsKey = QuizRuns::CountsKey + run->run;
  Json counts = ObjectOf(countsKey);
  Count(counts, given.q, item ? KeysOf(*item, given.answer) : std::vector<std::string>());
  Net::SetRoomInfo({{QuizRuns::ScoresKey + run->run, Record::Write(scores)}, {countsKey, WriteJson(counts)}});
  if (run->phase == QuizRunState::Question && (run->goesOn || !run->IsLed()) && AllAnswered(*run))
    Go(*run, QuizRunState::Reveal);
}

void QuizDesk::CountDecision(RoomTable& changes, const std::string& run, const std::string& review, bool accepted) {
  LivePoints scores = LivePoints::Of(run);
  const auto held = scores.held.find(review);
  if (held == scores.held.end()) return;
  const auto [who, points] = held->second;
  if (accepted == (points > 0)) scores.points[Numbers::ParseInt(who).value_or(0)] += points;
  scores.held.erase(held);
  changes[RoomKey(QuizRuns::ScoresKey + run)] = Record::Write(scores);
}

void QuizDesk::HearCount(RoomPlayer* by, const Counted& counted) {
  const QuizRunState* run = QuizRuns::Find(counted.run);
  if (!run || !by || !run->IsFor(by)) return;
  const auto quiz = QuizRuns::Ready(*run);
  if (!quiz) return AskAgain();
  const QuizItem* item = *quiz ? (*quiz)->Item(counted.q) : nullptr;
  if (!item) return;
  const std::string key = QuizRuns::CountsKey + run->run;
  Json counts = ObjectOf(key);
  const std::string who = by->userId.empty() ? std::to_string(by->actor) : by->userId;
  std::string answered = TextOf(PartIn(counts, Got), who);
  if (!LivePoints::Note(answered, static_cast<size_t>(item - (*quiz)->items.data()))) return;
  counts[Got][who] = std::move(answered);
  Count(counts, counted.q, VotesIn(*item, counted.keys));
  Net::SetRoomInfo(key, WriteJson(counts));
}

// ---- time

void QuizDesk::HearPlayer(RoomPlayer*, const RoomTable& changes) {
  for (const auto& [key, value] : changes) {
    if (key.text() && key.text()->starts_with(QuizRuns::ProgressKey)) return Look();
  }
}

void QuizDesk::HearArrived(RoomPlayer& player) {
  if (!Net::Decides()) return;
  for (const QuizRunState& run : QuizRuns::All()) {
    if (!run.live || run.Over()) continue;
    LivePoints scores = LivePoints::Of(run.run);
    if (MoveToNewNumber(scores, player)) Net::SetRoomInfo(QuizRuns::ScoresKey + run.run, Record::Write(scores));
  }
}

// Whoever's line is down may come back and go on, unless the run is over.
bool QuizDesk::AllDone(const QuizRunState& run) {
  bool anybody = false;
  const auto done = [&](const RoomPlayer* player) {
    const auto progress = QuizRuns::ProgressOf(player, run.run);
    return progress ? progress->HasFinished() || (run.Over() && progress->left)
                    : QueltQuizzes::HasHadEnough(player, run);
  };
  if (!Net::Online()) return done(nullptr);
  for (const RoomPlayer* player : QuizRuns::PeopleOf(run)) {
    if (run.Over() && Net::IsAway(player)) continue;
    if (!done(player)) return false;
    anybody = true;
  }
  return anybody;
}

bool QuizDesk::HasAnswered(const QuizRunState& run, int32_t actor) {
  return run.index >= 0 && LivePoints::Of(run.run).HasAnswered(actor, static_cast<size_t>(run.index));
}

// Nobody has to wait for the clock then.
bool QuizDesk::AllAnswered(const QuizRunState& run) {
  if (!Net::Online()) return HasAnswered(run, 0);
  return std::ranges::all_of(QuizRuns::PeopleOf(run), [&](const RoomPlayer* player) {
    return Net::IsAway(player) || HasAnswered(run, player->actor);
  });
}

// Learners whom a script gave the quiz needn't know that somebody has to press a button.
bool QuizDesk::GoOn(const QuizRunState& run) {
  if (!run.live || run.Over() || run.phase == QuizRunState::Question || (!run.goesOn && run.IsLed())) {
    waits_.erase(run.run);
    return false;
  }
  const int64_t now = QuizRunState::ServerMs();
  const std::string step = run.phase + std::to_string(run.index);
  Wait& wait = waits_[run.run];
  if (wait.step != step) wait = {step, now};
  const RoomPlayer* host = run.Runner();
  const bool mayTalk = host && !run.IsFor(host);
  const int64_t stays = run.phase == QuizRunState::Board ? BoardMs : mayTalk ? TalkMs : ShownMs;
  if (now - wait.since > stays) Go(run, QueltQuizzes::NextStep(run));
  return true;
}

void QuizDesk::OnFrame() {
  if (Net::Reconnecting || (Net::Online() && (*Net::NotReady)())) return;
  if (!Net::Decides()) return Rest();  // until it does
  const bool look = std::exchange(look_, false);
  bool waits = false;
  const std::vector<QuizRunState>& runs = QuizRuns::All();
  for (size_t i = 0; i < runs.size(); ++i) {  // what is written changes them in place
    const QuizRunState& run = runs[i];
    if (run.Over() && run.allDone) continue;
    const int64_t since = QuizRunState::ServerMs() - run.startedAt;
    const bool open = run.live && run.phase == QuizRunState::Question && run.durationMs > 0;
    const bool goesOn = GoOn(run);
    waits = waits || open || goesOn || run.Over();
    if (look && HasClassNow(run)) {
      QuizRunState now = run;
      now.learnersOnly = true;
      QuizRuns::Write(now);
    }
    if (open && since > run.durationMs + QuizRunState::LastAnswersMs) {
      Go(run, QuizRunState::Reveal);
    } else if (!run.allDone && ((look && AllDone(run)) || (run.Over() && since > LongestEnd * 1000))) {
      QuizRunState now = run;
      now.allDone = true;
      QuizRuns::Write(now);
    }
  }
  if (!waits && !look_) Rest();
}

}  // namespace Quelt::Creator
