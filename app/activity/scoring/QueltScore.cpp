/*
 * Reads and changes scores, skills and badges, which are kept as text in the network's player and
 * room info. Reading goes from that text through a cache of parsed values, and falls back to a
 * score's start value when nothing is stored. Changing never writes the values here: each change
 * becomes a wish that Send passes on as a request. News comes back through the network's events,
 * which announce new badges. Boot reads the setup and connects the listeners, so it has to run
 * before any of this news can arrive.
 */
#include "app/activity/scoring/QueltScore.h"

#include <unordered_map>

#include "app/activity/players/QueltPlayers.h"
#include "app/activity/scoring/QueltObjectivesClock.h"
#include "app/activity/scoring/QueltScoreEvents.h"
#include "app/activity/scoring/ScoreDesk.h"
#include "app/activity/scoring/ScoreValues.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/network/Multiplayer.h"
#include "app/network/hub/EndedSession.h"
#include "app/network/hub/QueltSessions.h"
#include "base/Log.h"
#include "base/Text.h"
#include "base/Waiting.h"
#include "engine/scene/Clock.h"

namespace Quelt::Creator {

using Net = QueltCreatorNet;
using UI::QueltLoc;

int64_t QueltObjectivesClock::Now() {
  // Fractions of a millisecond are cut off: 1.2345 seconds gives 1234.
  const double seconds = Net::Online() ? Multiplayer::Client().Seconds() : Clock::RealTime();
  return static_cast<int64_t>(seconds * 1000);
}

// A reason with a key is put into words only when it is read, so it follows the reader's language;
// without a key its text is used as it is.
std::string ScoreReason::Say() const {
  return key.empty() ? text : QueltLoc::Get(key, QueltLoc::Arguments(about.begin(), about.end()));
}

// ---- what there is

namespace {

// A value is read once and then remembered by its text: screens ask for the same ones many times a second.
template <class T>
class Known {
 public:
  // The reference lasts only until a later Read empties the cache, so use it at once and don't
  // keep it. Text that can't be read gives default values, and these are remembered too.
  const T& Read(std::string_view text) {
    static const T none;
    if (text.empty()) return none;
    if (auto found = known_.find(text); found != known_.end()) return found->second;
    constexpr size_t Most = 1024;
    // Each changed value is a new text, so old ones would pile up; at 1024 entries everything is
    // dropped and read afresh on demand.
    if (known_.size() >= Most) known_.clear();
    return known_.emplace(std::string(text), Record::Read<T>(text, Record::Blocks).OrDefault()).first->second;
  }

 private:
  // Lets find take a string_view directly, without building a string for each lookup.
  struct Hash : std::hash<std::string_view> {
    using is_transparent = void;
  };
  std::unordered_map<std::string, T, Hash, std::equal_to<>> known_;
};
PerRun<Known<ScoreValues>> scores;
PerRun<Known<SkillValues>> skills;

float ValueIn(std::string_view holder, const ScoreDef& score) {
  const auto& values = scores->Read(holder).v;
  const auto found = values.find(score.id);
  // A score that was never changed isn't stored: with a start of 10 it reads as 10, not 0.
  return found == values.end() ? score.start : found->second;
}

// Of a team or the room. Who was away when a session ended sees how it ended, until they begin anew.
std::string_view ValuesAsSeen(const std::string& key) {
  // A start mark that differs from the room's means this player hasn't joined the current session.
  // If no ended values were kept, the live ones are shown.
  if (Net::Online() && Net::Info(Net::Me(), ScoreDesk::StartKey) != Net::RoomInfo(ScoreDesk::StartKey)) {
    if (const std::string_view ended = Net::RoomInfo(EndedSession::Key(key)); !ended.empty()) return ended;
  }
  return Net::RoomInfo(key);
}

QueltScore::Player OrMe(QueltScore::Player player) { return player ? player : Net::Me(); }

}  // namespace

const ScoringSetup& QueltScore::Setup() { return setup_; }

void QueltScore::ReadSetup() {
  const Json& scoring = QueltPlayers::Setup().scoring;
  // A scene without scoring has to clear the setup, or that of the scene before would stay.
  if (scoring.is_null()) return void(*setup_ = {});
  Reading<ScoringSetup> setup = Record::Read<ScoringSetup>(scoring, Record::Blocks);
  if (!setup) Log::Warning("[QueltScore] Could not read how the scene is scored: " + setup.why);
  *setup_ = std::move(setup).OrDefault();
}

// An unknown score gives 0, a known one without a value its start. The scope decides whose value
// is read, so for a room score the player makes no difference.
float QueltScore::Get(std::string_view score, Player player) {
  const ScoreDef* def = Setup().Score(score);
  if (!def) return 0;
  if (def->scope == ScoreDef::Team) return GetTeam(score, QueltPlayers::TeamOf(player));
  if (def->scope == ScoreDef::Room) return GetRoom(score);
  return ValueIn(Net::Info(OrMe(player), ScoresKey), *def);
}

float QueltScore::GetTeam(std::string_view score, std::string_view team) {
  const ScoreDef* def = Setup().Score(score);
  if (!def) return 0;
  return team.empty() ? def->start : ValueIn(ValuesAsSeen(std::string(TeamPrefix).append(team)), *def);
}

float QueltScore::GetRoom(std::string_view score) {
  const ScoreDef* def = Setup().Score(score);
  return def ? ValueIn(ValuesAsSeen(RoomKey), *def) : 0;
}

int64_t QueltScore::When(std::string_view score, Player player) {
  const auto& times = scores->Read(Net::Info(OrMe(player), ScoresKey)).t;
  const auto found = times.find(std::string(score));
  // No time counts as the latest possible, so that whoever has one comes first when the earliest
  // is sought.
  return found == times.end() ? std::numeric_limits<int64_t>::max() : found->second;
}

QueltScore::Parts QueltScore::SkillParts(std::string_view skill, Player player) {
  const SkillValues& all = skills->Read(Net::Info(OrMe(player), SkillsKey));
  const auto found = all.find(std::string(skill));
  // A skill is stored as two numbers, earned and then possible; a shorter entry counts as not
  // measured.
  if (found == all.end() || found->second.size() < 2) return {};
  return {found->second[0], found->second[1]};
}

float QueltScore::Skill(std::string_view skill, Player player) {
  const Parts parts = SkillParts(skill, player);
  // NaN means not measured, which differs from 0 percent, and it also avoids dividing by zero.
  // Otherwise 3 earned of 4 possible gives 75.
  if (parts.possible <= 0) return std::numeric_limits<float>::quiet_NaN();
  return std::clamp(100 * parts.earned / parts.possible, 0.0f, 100.0f);
}

std::vector<std::string> QueltScore::Badges(Player player) {
  std::vector<std::string> badges = Text::Split(Net::Info(OrMe(player), BadgesKey), ",");
  std::erase(badges, "");
  return badges;
}

bool QueltScore::Has(std::string_view badge, Player player) { return std::ranges::count(Badges(player), badge) > 0; }

// ---- changes

QueltScore::People QueltScore::Mine() { return {Net::Me()}; }

void QueltScore::Send(ScoreWish wish, const People& people) {
  if (people.empty() || wish.id.empty()) return;
  // A null person is sent as 0 and not left out, so the actors keep the order and number of the
  // people.
  for (const RoomPlayer* player : people) wish.actors.push_back(player ? player->person : 0);
  wish.session = QueltSessions::Current();
  Net::Request(OpRequest, wish);
}

void QueltScore::Add(const std::string& score, float n, const People& people, const ScoreReason& why,
                     const std::string& forWho) {
  Send({.op = ScoreWish::AddOp, .id = score, .n = n, .why = why, .forWho = forWho}, people);
}

void QueltScore::Set(const std::string& score, float n, const People& people, const ScoreReason& why) {
  Send({.op = ScoreWish::SetOp, .id = score, .n = n, .why = why}, people);
}

void QueltScore::CountSkill(const People& people, const std::string& skill, float earned, float possible,
                            const ScoreReason& why) {
  // Nothing possible means nothing to measure, and clamp needs an upper bound that isn't below 0.
  // Earning 5 of 4 counts as 4, earning -1 as 0.
  if (possible <= 0) return;
  Send({.op = ScoreWish::SkillOp,
        .id = skill,
        .n = std::clamp(earned, 0.0f, possible),
        .possible = possible,
        .why = why},
       people);
}

void QueltScore::GiveBadge(const std::string& badge, const People& people) {
  Send({.op = ScoreWish::BadgeOp, .id = badge}, people);
}

// ---- results

void QueltScore::ShowResults(const People& people) {
  if (Net::Online())
    Net::Notice(ResultsNotice, "1", people);
  else
    (*ResultsAsked)("");
}

// Online the choice to show results travels with the request; offline there is nobody to ask, so
// only the results are opened.
void QueltScore::EndSession(bool showResults) {
  if (Net::Online())
    Net::Request(EndRequest, Json(showResults));
  else if (showResults)
    (*ResultsAsked)("");
}

// ---- news

void QueltScore::RaiseChanged(const std::string& score, const std::string& who, float change, const std::string& why) {
  (*Changed)(score, who, change, why);
  if (QueltScoreEvents* scene = QueltScoreEvents::Instance()) scene->OnChanged(score, who, change, why);
}

// Only one's own badges are announced, and a null player counts as oneself. If a and b were seen
// and the list is now a and c, b is forgotten and only c is announced.
void QueltScore::HearPlayer(RoomPlayer* player, const RoomTable& changes) {
  if (!changes.Find(BadgesKey) || (player && player != Net::Me())) return;
  const std::vector<std::string> now = Badges();
  // Forgetting lost badges lets one that is earned again be announced again.
  std::erase_if(*seenBadges_, [&](const std::string& badge) { return !std::ranges::count(now, badge); });
  for (const std::string& badge : now) {
    if (!seenBadges_->insert(badge).second) continue;
    (*BadgeEarned)(badge);
    if (QueltScoreEvents* scene = QueltScoreEvents::Instance()) scene->OnBadge(badge, Net::Me());
  }
}

// Badges and scores that somebody brings back aren't announced again.
void QueltScore::HearRoom(bool in) {
  if (in && *Net::Rejoined) return;
  // What is held at this moment counts as seen, so HearPlayer announces only what comes later.
  seenBadges_->clear();
  for (std::string& badge : Badges()) seenBadges_->insert(std::move(badge));
}

// Only personal scores are listed, as team and room scores don't belong to one player. Skills are
// left out if there are none, while the grade is then written as null.
void QueltScore::Describe(RoomPlayer* player, Json& state) {
  Json values = Json::object();
  for (const ScoreDef& score : Setup().scores) {
    if (score.IsPersonal()) values[score.id] = FromFloat(Get(score.id, player));
  }
  state["scores"] = std::move(values);
  Json measured = ReadJson(Net::Info(OrMe(player), SkillsKey)).OrDefault();
  if (measured.is_object() && !measured.empty()) state["skills"] = std::move(measured);
  state["badges"] = Badges(player);
  const std::optional<GradeResult> grade = Grade(player);
  state["grade"] = grade ? Json(grade->words) : Json();
}

void QueltScore::Boot() {
  // Has the values of teams and the room kept when a session ends; ValuesAsSeen looks for them
  // under EndedSession's keys.
  for (const char* key : {TeamPrefix, RoomKey}) EndedSession::Kept->emplace_back(key);
  // Read once right away, as the listener below hears only of later changes.
  ReadSetup();
  QueltPlayers::SetupChanged->Listen(Action<>(&ReadSetup));
  Net::PlayerChanged->Listen(Action<RoomPlayer*, const RoomTable&>(&HearPlayer));
  Net::InRoomChanged->Listen(Action<bool>(&HearRoom));
  QueltSessions::DescribePlayer->Listen(Action<RoomPlayer*, Json&>(&Describe));
  QueltSessions::DescribeSetup->Listen(
      Action<Json&>([](Json& setup) { setup["scoring"] = Record::ToTree(Setup(), Record::Blocks); }));
  ScoreDesk::Boot();
}

}  // namespace Quelt::Creator
