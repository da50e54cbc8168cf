/*
 * Carries out changes to scores, skills and badges, keeps them in the values of people and room,
 * and brings a session to its end. Boot ties the handlers to their requests: OnWish takes a direct
 * wish, OnHappened an event that passes through rules and badge conditions. Both judge the sender,
 * find the people and fix the session with SessionOf before they reach ChangeScore, CountSkill and
 * GiveBadge. The handlers share earlier, which turns team and room scores towards an ended
 * session. For the end, OnEndAsked names one closing device, ReplaceCloser another if that one
 * drops out, and HearEnd acts on the news.
 */
#include "app/activity/scoring/ScoreDesk.h"

#include "app/activity/players/QueltPlayers.h"
#include "app/activity/scoring/QueltObjectivesClock.h"
#include "app/activity/scoring/QueltScore.h"
#include "app/activity/scoring/QueltScoreEvents.h"
#include "app/activity/scoring/ScoreEvents.h"
#include "app/activity/scoring/ScoreValues.h"
#include "app/blocks/world/PutBack.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/network/hub/EndedSession.h"
#include "app/network/hub/QueltSessions.h"
#include "app/network/hub/RoomEntries.h"
#include "base/Log.h"
#include "base/Text.h"
#include "rooms/AskAgain.h"

namespace Quelt::Creator {

using Net = QueltCreatorNet;
using Score = QueltScore;

namespace {

using Learners = std::vector<RoomPlayer*>;

// Equal but for the last digits.
bool Same(float one, float other) {
  // The tolerance grows with the numbers: near 1000 it is about 0.001. The tiny second bound keeps
  // the strict comparison true for two zeros, where the first would be 0.
  const float size = std::max(std::abs(one), std::abs(other));
  return std::abs(one - other) < std::max(size * 1e-6f, 8 * std::numeric_limits<float>::denorm_min());
}

// The people of these numbers who are still in the room. Outside of one, the person here.
Learners Find(const std::vector<int>& actors) {
  // The one null entry stands for the person here; the functions below put Net::Me() in its place
  // when they read.
  if (!Net::Online()) return {nullptr};
  Learners people;
  for (const int actor : actors) {
    RoomPlayer* player = Net::WhoIs(actor);
    // Numbers of people who have left are dropped, and a number named twice counts once, so nobody
    // gets the same points twice from one request.
    if (player && !std::ranges::count(people, player)) people.push_back(player);
  }
  return people;
}

// False for a sender who has gone, and for a list that names others beside the sender.
bool IsAboutSender(const RoomPlayer* by, const std::vector<int>& actors) {
  return by && actors.size() == 1 && by->Is(actors[0]);
}

// The session to which belongs what is being decided; empty: the one of now.
PerRun<std::string> earlier;
// Sets earlier for as long as one handler runs. It has to be a named local: a temporary would
// clear the session again before anything was written.
struct SessionOf {
  explicit SessionOf(const std::string& session) {
    // Only hex digits and hyphens pass as an id. Anything else, like the id of the running
    // session, leaves earlier empty, and the deed counts for now.
    const bool isId = std::ranges::all_of(session, [](unsigned char one) { return std::isxdigit(one) || one == '-'; });
    *earlier = isId && session != QueltSessions::Current() ? session : std::string();
  }
  // Without this the next request would write its team and room scores into the ended session.
  ~SessionOf() { earlier->clear(); }
};

// The empty session of an ordinary change stands for the one of now, as with earlier itself.
void Log(const char* type, const std::string& ref, Json data, RoomPlayer* about) {
  QueltSessions::Record({.sys = "score",
                         .type = type,
                         .ref = ref,
                         .data = std::move(data),
                         .user = Net::AccountOf(about),
                         .session = *earlier,
                         .points = true});
}

// ---- scores

// Where a score stands: with a player, a team or the room.
struct Holder {
  // Null means the person here. It has a meaning only while shared is false.
  RoomPlayer* player = nullptr;
  // With shared set, an empty team means the room.
  std::string team;
  bool shared = false;
  // HoldersOf finds duplicates with this, so a field that tells two holders apart has to be part
  // of the comparison.
  bool operator==(const Holder&) const = default;

  // Team red has the key "sct.red". During a SessionOf for an ended session, shared scores go to a
  // key of their own and leave the running ones alone. A person's key stays the same, which is why
  // the handlers first drop whoever has begun anew.
  std::string Key() const {
    if (!shared) return Score::ScoresKey;
    const std::string key = team.empty() ? Score::RoomKey : Score::TeamPrefix + team;
    return earlier->empty() ? key : EndedSession::Key(key);
  }
  std::string Label() const { return !shared ? "player" : team.empty() ? "room" : "team:" + team; }
  std::string_view Read() const {
    return shared ? Net::RoomInfo(Key()) : Net::Info(player ? player : Net::Me(), Key());
  }
  void Write(const ScoreValues& values) const {
    std::string text = Record::Write(values);
    shared ? Net::SetRoomInfo(Key(), std::move(text)) : Net::SetInfo(player, Key(), std::move(text));
  }
};

// Everybody's once: what a team shares doesn't count again for each of its people.
std::vector<Holder> HoldersOf(const ScoreDef& score, const Learners& people, const std::string& forWho) {
  // Of two people in team red and one in blue, a team score yields two holders, and a room score
  // one.
  std::vector<Holder> holders;
  const auto add = [&](Holder holder) {
    if (!std::ranges::count(holders, holder)) holders.push_back(std::move(holder));
  };
  const bool toAll = forWho == ScoreRule::ForRoom;
  for (RoomPlayer* player : people) {
    const std::string team(QueltPlayers::TeamOf(player));
    if (score.scope == ScoreDef::Room) {
      add({.shared = true});
    } else if (score.scope == ScoreDef::Team) {
      // Goes through the teams of the setup, so somebody whose team isn't among them adds no
      // holder, and a change for the room reaches teams without people too.
      for (const TeamDef& one : QueltPlayers::Setup().teams) {
        if (toAll || one.id == team) add({.team = one.id, .shared = true});
      }
    } else if (Net::Online() && (toAll || (forWho == ScoreRule::ForTeam && !team.empty()))) {
      // A person's score may still be given to the whole team or room: then each of them is a
      // holder. Somebody without a team falls through to the last branch and gets the points
      // alone.
      for (RoomPlayer* one : toAll ? Net::Everyone() : QueltPlayers::InTeam(team)) add({.player = one});
    } else {
      add({.player = player});
    }
  }
  return holders;
}

// Declared ahead because Write gives badges for scores reached.
void GiveBadge(const BadgeDef& badge, const Learners& people);

// The reason is held by reference, so a change mustn't outlive the ScoreReason that it was made
// with.
struct ScoreChange {
  float n = 0;
  bool sets = false;
  const ScoreReason& why;
};

// Reads the holder's whole record, changes one score in it and writes all of it back, then logs
// the change and looks for badges. If the score may go to 100, 95 and 10 more make raw 105 and now
// 100: delta is 5, asked 10, and clipped is true.
void Write(const Holder& holder, const ScoreDef& score, const ScoreChange& change, RoomPlayer* about) {
  ScoreValues values = Record::Read<ScoreValues>(holder.Read(), Record::Blocks).OrDefault();
  const auto known = values.v.find(score.id);
  // A score never written counts from its start value, not from zero.
  const float before = known == values.v.end() ? score.start : known->second;
  const float raw = change.sets ? change.n : before + change.n;
  if (!std::isfinite(raw)) return;  // nothing could be added to it ever after
  const float now = score.Clamp(raw);
  const bool clipped = !Same(raw, now);
  // A change without effect ends here. One cut off by the limits goes on, so that the log shows
  // it, and so does the first value of a score, even if it equals the start.
  if (!clipped && Same(before, now) && known != values.v.end()) return;
  values.v[score.id] = now;
  values.t[score.id] = QueltObjectivesClock::Now();
  // Notes what the score really gained, 5 in the example and not the 10 asked for, so that
  // TakeBack removes no more than the page gave.
  if (!change.why.page.empty()) values.by[change.why.page][score.id] += now - before;
  holder.Write(values);

  // Either asked or set holds a number; the other is null and tells a reader which kind of change
  // it was.
  Json data{{"delta", FromFloat(now - before)},
            {"asked", change.sets ? Json() : FromFloat(change.n)},
            {"set", change.sets ? FromFloat(change.n) : Json()},
            {"clipped", clipped},
            {"value", FromFloat(now)},
            {"why", change.why.Say()},
            {"holder", holder.Label()}};
  if (!change.why.key.empty()) data["reason"] = {{"key", change.why.key}, {"about", change.why.about}};
  // A shared score has no person of its own, so the log names the first of the people concerned.
  Log("change", score.id, std::move(data), holder.shared ? about : holder.player);

  // A team's score earns badges for everybody in the team, the room's score for nobody.
  const Learners earners = !holder.shared        ? Learners{holder.player}
                           : holder.team.empty() ? Learners()
                                                 : QueltPlayers::InTeam(holder.team);
  for (const BadgeDef& badge : Score::Setup().badges) {
    // This holds at every change above the mark, not just at the crossing; Note inside GiveBadge
    // keeps the badge from being given again. A score that falls later takes no badge back.
    if (badge.when == BadgeDef::ScoreReaches && badge.target == score.id && badge.n <= now) GiveBadge(badge, earners);
  }
}

void ChangeScore(const std::string& id, const ScoreChange& change, const Learners& people, const std::string& forWho) {
  const ScoreDef* score = Score::Setup().Score(id);
  // Past this check people[0] exists, which the log of a shared score needs.
  if (!score || people.empty()) return;
  for (const Holder& holder : HoldersOf(*score, people, forWho)) Write(holder, *score, change, people[0]);
}

// A maker has stopped this page, and goes on with the space as it was: without the points that its scripts gave.
void TakeBack(RoomPlayer*, const std::string& page) {
  // Any holder may have points from the page, so all are searched: the room, each team, and
  // everyone here, or the one person outside a room.
  std::vector<Holder> holders{{.shared = true}};
  for (const TeamDef& team : QueltPlayers::Setup().teams) holders.push_back({.team = team.id, .shared = true});
  if (!Net::Online()) holders.push_back({});
  for (RoomPlayer* player : Net::Online() ? Net::Everyone() : Learners()) holders.push_back({.player = player});
  for (const Holder& holder : holders) {
    ScoreValues values = Record::Read<ScoreValues>(holder.Read(), Record::Blocks).OrDefault();
    const auto known = values.by.find(page);
    if (known == values.by.end()) continue;
    // A copy, because erasing the entry on the next line destroys what known refers to.
    const ByName<float> given = known->second;
    values.by.erase(known);
    // Has to be stored before the loop below: Write reads the record afresh, and would otherwise
    // find the page's entry still in it.
    holder.Write(values);
    const ScoreReason why("score.why.stopped", {});
    for (const auto& [id, points] : given) {
      // The points go back through Write, so limits, log and time apply as for any change. A score
      // that the setup no longer has is passed over.
      if (const ScoreDef* score = Score::Setup().Score(id)) Write(holder, *score, {-points, false, why}, nullptr);
    }
  }
}

// ---- skills and badges

struct SkillChange {
  float earned = 0, possible = 0;
  // Takes the two numbers away again instead of adding them.
  bool undone = false;
};

void CountSkill(const std::string& skill, const SkillChange& change, const Learners& people) {
  const auto [earned, possible, undone] = change;
  // A result out of nothing says nothing about a skill, so possible must be above zero unless
  // something is undone. Numbers that aren't finite would spoil the sums for good.
  if (!(possible > 0 || undone) || !std::isfinite(possible) || !std::isfinite(earned) || !Score::Setup().Skill(skill))
    return;
  for (RoomPlayer* player : people) {
    auto values = Record::Read<SkillValues>(Net::Info(player ? player : Net::Me(), Score::SkillsKey)).OrDefault();
    std::vector<float>& parts = values[skill];
    // A skill counted for the first time starts at 0 of 0, and a stored list of another length
    // can't lead to access past its end.
    parts.resize(2);
    if (undone) {
      // Neither sum goes below zero: taking 4 of 5 from 3 of 5 leaves 0 of 0.
      parts[0] = std::max(parts[0] - earned, 0.0f);
      parts[1] = std::max(parts[1] - possible, 0.0f);
    } else {
      // Nobody earns more than was possible or less than nothing: 7 of 5 counts as 5 of 5, and -1
      // of 5 as 0 of 5.
      parts[0] += std::clamp(earned, 0.0f, possible);
      parts[1] += possible;
    }
    Net::SetInfo(player, Score::SkillsKey, Record::Write(values));
  }
}

// Adds an entry to a list of a player's; false if it is there.
bool Note(RoomPlayer* player, const char* list, const std::string& entry) {
  const std::string entries(Net::Info(player ? player : Net::Me(), list));
  // The commas around both make whole entries match: "quiz1" isn't found in "quiz10,quiz2".
  if (("," + entries + ",").find("," + entry + ",") != std::string::npos) return false;
  Net::SetInfo(player, list, entries.empty() ? entry : entries + "," + entry);
  return true;
}

// A team badge goes to everybody in the player's team, and to the player alone without a team or
// outside a room. Note lets a badge through once for each person, so two people of one team cause
// no second entry in list or log.
void GiveBadge(const BadgeDef& badge, const Learners& people) {
  for (RoomPlayer* player : people) {
    const std::string_view team = badge.team ? QueltPlayers::TeamOf(player) : std::string_view();
    for (RoomPlayer* one : team.empty() || !Net::Online() ? Learners{player} : QueltPlayers::InTeam(team)) {
      if (Note(one, Score::BadgesKey, badge.id)) Log("badge", badge.id, {{"name", badge.Name()}}, one);
    }
  }
}

constexpr const char* AskBack = "score.back";

// ---- what is asked

// None: that has to be read first.
std::optional<bool> MayWish(const RoomPlayer* by, const ScoreWish& wish) {
  // The block that a script needs for this wish. An unknown op falls to score_add, but OnWish then
  // finds no branch for it and changes nothing.
  const std::string_view block = wish.op == ScoreWish::SetOp     ? "score_set"
                                 : wish.op == ScoreWish::SkillOp ? "score_skill"
                                 : wish.op == ScoreWish::BadgeOp ? "score_badge"
                                                                 : "score_add";
  if (QueltPlayers::ByScript(by, {block})) return true;
  // What no script vouches for may concern the sender alone.
  if (!IsAboutSender(by, wish.actors)) return false;
  // One yes settles it. Otherwise a giver that can't say yet outweighs those that say no: no and
  // none give none, no and no give no, and without givers the answer is no.
  std::optional<bool> may = false;
  for (const Score::Giver& giver : *Score::Gives) {
    const std::optional<bool> gives = giver(by, wish);
    if (gives.value_or(false)) return true;
    if (!gives) may.reset();
  }
  return may;
}

void Refuse(const RoomPlayer* by, const std::string& what) {
  Log::Warning("[QueltScore] " + (by ? Net::NameOf(by) : "Somebody who left") + " asks for " + what +
               ", which nothing here gives.");
}

// Deeds of a session that is over count there, as long as the person still has their points of it.
bool HasBegunAnew(const RoomPlayer* player) {
  const std::string_view start = Net::RoomInfo(ScoreDesk::StartKey);
  // Equal numbers mean that the person's values already belong to the new start, where points from
  // before have no place. Without a start number nothing has begun anew.
  return !start.empty() && Net::Info(player, ScoreDesk::ScoresStartKey) == start;
}

void OnWish(RoomPlayer* by, const ScoreWish& wish) {
  const std::optional<bool> may = MayWish(by, wish);
  // Nothing has been changed up to here, so the wish can be handled from its beginning another
  // time.
  if (!may) return AskAgain();
  if (!*may) return Refuse(by, wish.op + " " + wish.id);
  Learners people = Find(wish.actors);
  const SessionOf session(wish.session);
  // Has to come after SessionOf, which decides whether the wish belongs to an earlier session at
  // all.
  if (!earlier->empty()) std::erase_if(people, &HasBegunAnew);
  if (wish.op == ScoreWish::AddOp || wish.op == ScoreWish::SetOp) {
    ChangeScore(wish.id, {wish.n, wish.op == ScoreWish::SetOp, wish.why}, people, wish.forWho);
  } else if (wish.op == ScoreWish::SkillOp) {
    CountSkill(wish.id, {wish.n, wish.possible}, people);
  } else if (const BadgeDef* badge = Score::Setup().Badge(wish.id); badge && wish.op == ScoreWish::BadgeOp) {
    GiveBadge(*badge, people);
  }
}

// ---- what happened

std::string SlipFor(const std::string& when, const std::string& target) { return when + ":" + target; }

// Notes mistakes for badges "without a mistake". The player keeps them as long as the session lasts.
void NoteSlips(const ScoreHappened& happened, const Learners& people) {
  for (const BadgeCondition& condition : *ScoreEvents::Conditions) {
    // One event can be the slip of several conditions, and each gets an entry under its own name,
    // as Earns looks for it.
    if (condition.slip != happened.id) continue;
    for (RoomPlayer* player : people) Note(player, Score::SlipsKey, SlipFor(condition.when, happened.target));
  }
}

bool Earns(const BadgeDef& badge, const ScoreHappened& happened, RoomPlayer* player) {
  const BadgeCondition* condition = ScoreEvents::Condition(badge.when);
  if (!condition || condition->event != happened.id) return false;
  // A condition with a test of its own decides alone; the targets are then not compared here.
  if (condition->holds ? !condition->holds(badge, happened, player) : badge.target != happened.target) return false;
  // A single noted slip for the badge's target rules it out, however often the right thing happens
  // afterwards.
  return condition->slip.empty() ||
         !std::ranges::count(Text::Split(Net::Info(player, Score::SlipsKey), ","), SlipFor(badge.when, badge.target));
}

// Those for whom it hasn't counted yet. Points without a rule count once for each person: the same talk or task earns
// nothing a second time.
Learners Newcomers(const ScoreHappened& happened, Learners people) {
  // Without a name of its own the detail serves, up to its first slash. "task.done" with target
  // "list1" and detail "t3/x" gives "task:list1/t3". As only the part of the id before the dot
  // goes in, events of one family share the mark.
  const std::string& name =
      happened.once.empty() ? happened.detail.substr(0, happened.detail.find('/')) : happened.once;
  const std::string what = happened.id.substr(0, happened.id.find('.')) + ":" + happened.target + "/" + name;
  // The test is also the deed: Note writes the mark for whoever stays in the list, so a second
  // call with the same event returns nobody.
  std::erase_if(people, [&](RoomPlayer* player) { return !Note(player, Score::SlipsKey, what); });
  return people;
}

// Applies each rule that matches, first to its score and then to its skill. Several rules may
// answer one event.
void RunRules(const ScoreHappened& happened, const Learners& all) {
  const bool byItself = Score::Setup().rules.empty();
  for (const ScoreRule& rule : ScoreEvents::Rules(Score::Setup())) {
    if (!ScoreEvents::Matches(rule, happened)) continue;
    // An addition to a value already counted mustn't bring a fixed amount a second time.
    if (happened.more && !rule.useValue) continue;
    // A rule worth 5 gives 5, and -5 when the event is undone.
    const float given = rule.useValue ? happened.value : rule.amount, amount = happened.undone ? -given : given;
    // Default rules count once for each person, unless the event's own name has already seen to
    // that in OnHappened. An amount of zero sets no mark, so a later event that does bring points
    // still counts.
    const Learners people = byItself && happened.once.empty() && !Same(amount, 0) ? Newcomers(happened, all) : all;
    if (people.empty()) continue;
    if (!Same(amount, 0)) ChangeScore(rule.score, {amount, false, happened.why}, people, rule.forWho);
    // Without a number of its own the rule takes the size of what it gave: 5 counts as 5 of 5, and
    // -5 as 0 of 5. The sign of an undone event stays out of it, since CountSkill subtracts by
    // itself.
    const float possible = rule.possible > 0 ? rule.possible : std::abs(given);
    CountSkill(rule.skill, {std::max(given, 0.0f), possible, happened.undone}, people);
    if (QueltScoreEvents* scene = QueltScoreEvents::Instance()) scene->OnRule(rule.id);
  }
}

// A learner's device may claim no more for itself than the scene gives.
std::optional<bool> Correct(const ScoreEventDef& event, const RoomPlayer* by, ScoreHappened& happened) {
  if (!IsAboutSender(by, happened.actors) && !(*ScoreEvents::Together)(by, happened)) return false;
  if (event.check) return event.check(*by, happened);
  // Rules that use the value then give no points, while those with a fixed amount still do.
  happened.value = 0;
  happened.skill.clear();
  return true;
}

void OnHappened(RoomPlayer* by, const ScoreHappened& told) {
  const ScoreEventDef* event = ScoreEvents::Get(told.id);
  // Unknown events, and undoing what can't be undone, are dropped without a word.
  if (!event || (told.undone && !event->canBeUndone)) return;
  // A copy, because Correct puts other values in the place of those that were told.
  ScoreHappened happened = told;
  // A host's or the deciding device's word is taken with its value as it stands; others go through
  // Correct.
  if (!QueltPlayers::IsHostOrMaster(by)) {
    const std::optional<bool> fits = Correct(*event, by, happened);
    if (!fits) return AskAgain();
    if (!*fits) return Refuse(by, told.id);
  }
  Learners people = Find(happened.actors);
  const SessionOf session(happened.session);
  if (!earlier->empty()) std::erase_if(people, &HasBegunAnew);
  // Sets the marks before any rule runs, so the name counts once across all rules, and a repeated
  // message ends at the next line.
  if (!happened.once.empty()) people = Newcomers(happened, std::move(people));
  if (people.empty()) return;
  if (!happened.forBadges) {
    RunRules(happened, people);
    CountSkill(happened.skill, {happened.earned, happened.possible, happened.undone}, people);
  }
  // Undoing takes back points and skill results, but neither notes slips nor touches badges.
  if (happened.undone) return;
  NoteSlips(happened, people);
  for (RoomPlayer* player : people) {
    for (const BadgeDef& badge : Score::Setup().badges) {
      // Has spares the conditions for badges that the person already owns.
      if (!Score::Has(badge.id, player) && Earns(badge, happened, player)) GiveBadge(badge, {player});
    }
    (*ScoreEvents::Happened)(happened, player);
  }
}

// ---- the end

struct EndNews {
  // Empty is taken for the running session by HearEnd.
  std::string session;
  int closer = 0;  // whose device tells the service
  bool show = false;
  bool again = false;  // the first who should have done so has gone
  FIELDS(session, closer, show, again)
};

// The session that is about to end, until the next one begins: a value of the room.
constexpr const char *EndsKey = "ends", *AskForgetEnd = "score.notEnded";
PerRun<Own<RoomRecord<EndNews>>> ends;

// A host who is here, and without one this device.
const RoomPlayer* ChooseCloser() {
  const auto& all = Net::EveryoneNow();
  const auto host = std::ranges::find_if(
      all, [](const RoomPlayer* player) { return QueltPlayers::MayHost(player) && !Net::IsAway(player); });
  return host == all.end() ? Net::Me() : *host;
}

// The news goes out behind all points that were on their way. Whoever asks for it closes the session at the service,
// unless a script asks that a learner's device runs.
void OnEndAsked(RoomPlayer* by, const Json& show) {
  const RoomPlayer* closer = by && QueltPlayers::MayHost(by) ? by : ChooseCloser();
  // A closer of 0 means that there is none. Anything but a true boolean in the request means that
  // no results are shown.
  const EndNews news{QueltSessions::Current(), closer ? closer->actor : 0, show.is_boolean() && show.get<bool>()};
  // Kept in the room too, so that a device that becomes the deciding one later can still replace
  // the closer.
  if (Net::Online()) (*ends)->Put(news);
  Net::Notice(Score::EndNotice, news);
}

void ReplaceCloser() {
  // Only the deciding device acts, and only while an end is under way; otherwise several devices
  // would each name a closer.
  if (!Net::Online() || !Net::Decides() || !(**ends)->closer) return;
  const RoomPlayer* closer = Net::Find((**ends)->closer);
  if (closer && !Net::IsAway(closer)) return;
  // show stays false, so the results aren't asked for a second time.
  const EndNews news{.session = (**ends)->session, .closer = ChooseCloser()->actor, .again = true};
  (*ends)->Put(news);
  Net::Notice(Score::EndNotice, news);
}

void ForgetEnd(RoomPlayer* by, const std::string&) {
  // Only the present closer can call the end off; word from one who has been replaced changes
  // nothing. With the value gone, ReplaceCloser has nothing left to do.
  if (by && by->actor == (**ends)->closer) Net::SetRoomInfo(EndsKey, RoomValue());
}

// Learners who were away hear of the end late: the next session may have begun.
void HearEnd(RoomPlayer*, const EndNews& news) {
  const RoomPlayer* me = Net::Me();
  const bool runs = news.session.empty() || news.session == QueltSessions::Current();
  // A device that is already ending the session doesn't start again when the news reaches it
  // twice.
  const bool closes = me && me->actor == news.closer && !QueltSessions::Ending();
  if (closes && runs) {
    // Recorded before End is called, while the session is still open to records.
    QueltSessions::Record({.sys = "score", .type = "end"});
    // SessionEnded follows only when the end has succeeded. After a failure the room forgets the
    // end, so that it can be asked for anew.
    QueltSessions::End(Action<bool>([](bool ended) {
      if (ended) return (*ScoreDesk::SessionEnded)();
      Net::Request(AskForgetEnd);
      UI::QueltToasts::ShowKey("score.endFailed", UI::ToastKind::Error);
    }));
  } else if (closes && news.again) {
    (*ScoreDesk::SessionEnded)();  // the service knows it already
  }
  // Everybody who hears the news gets here, closer or not, and with the session named in it, which
  // may no longer be the running one.
  if (news.show) (*Score::ResultsAsked)(news.session);
}

void HearResults(RoomPlayer*, const std::string&) { (*Score::ResultsAsked)(QueltSessions::Current()); }

}  // namespace

bool ScoreDesk::HasBegun(const RoomPlayer* player) {
  const std::string_view start = Net::RoomInfo(StartKey);
  // Either mark will do. Unlike HasBegunAnew this asks for no start number, so two empty values
  // match as well.
  return Net::Info(player, StartKey) == start || Net::Info(player, ScoresStartKey) == start;
}

void ScoreDesk::Boot() {
  // Open to anybody, because OnWish and OnHappened judge the sender themselves; the requests
  // further down that change more are limited here.
  Net::OnRequest(Score::OpRequest, &OnWish, &Net::Anybody);
  Net::OnRequest(Score::EventRequest, &OnHappened, &Net::Anybody);
  Net::OnRequest(Score::EndRequest, &OnEndAsked,
                 [](const RoomPlayer* by) { return QueltPlayers::ByScript(by, {"score_end"}); });
  Net::OnRequest(AskForgetEnd, &ForgetEnd, &Net::Anybody);
  Net::OnRequest(AskBack, &TakeBack, [](const RoomPlayer* by) { return QueltPlayers::HostsHere(by); });
  PutBack::Stopped->Listen(Action<const std::string&>([](const std::string& page) { Net::Request(AskBack, page); }));
  // Has to exist before the listeners below, since ReplaceCloser reads it without a check.
  ends = Make<RoomRecord<EndNews>>(EndsKey);
  for (auto* event : {&Net::AwayChanged, &Net::PlayerLeft})
    (*event)->Listen(Action<RoomPlayer&>([](RoomPlayer&) { ReplaceCloser(); }));
  // A new deciding device looks again, in case the closer left together with the old one.
  Net::MasterChanged->Listen(Action<>(&ReplaceCloser));
  Net::OnNotice(Score::EndNotice, &HearEnd, &Net::Anybody);
  Net::OnNotice(Score::ResultsNotice, &HearResults,
                [](const RoomPlayer* by) { return QueltPlayers::ByScript(by, {"score_results", "score_end"}); });
  Net::KeepUntilHeard(Score::EndNotice);
  Net::KeepUntilHeard(Score::ResultsNotice);
}

}  // namespace Quelt::Creator
