/*
 * Logs what happens in a scene's room and brings it to the backend by session. Record builds an
 * event and gives it to the leading device or to Keep, which puts it into the Outbox under the
 * session's route. OnFrame starts Work, which opens a session without an id and then reports the
 * players from the device for which Reports holds. End sends the last state and events, closes the
 * session and tells the others, and here_ becomes a fresh one. Work, Open and Finish hold their
 * session by shared pointer and compare it with here_ after waiting, as the room may have changed.
 */
#include "app/network/hub/QueltSessions.h"

#include "app/backend/client/Outbox.h"
#include "app/backend/client/QueltCreatorApi.h"
#include "app/network/hub/HubRoom.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "base/Log.h"
#include "base/Numbers.h"
#include "base/Random.h"
#include "base/Text.h"
#include "base/words/Dates.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"
#include "engine/scene/Waits.h"
#include "rooms/web/UrlPart.h"

namespace Quelt::Creator {

using Net = QueltCreatorNet;

namespace {

constexpr const char *EndedNotice = "session.ended", *ToldNotice = "session.told";

// Of an event. A class can make hundreds in a moment, so only the beginning is random, and the end counts.
std::string NextId() {
  constexpr size_t Counts = 12;  // of its digits
  static PerRun<std::string> first;
  static PerRun<uint64_t> count;
  if (first->empty()) *first = Secure::Id();
  std::string end(Counts, '0');
  uint64_t left = ++count.Get();
  // Fills in hexadecimal from the right: a count of 26 ends in "00000000001a".
  for (size_t place = Counts; place-- > 0; left /= 16) end[place] = "0123456789abcdef"[left % 16];
  // The count replaces the last 12 characters, so ids of one run differ only there and sort in the
  // order they were made.
  return first->substr(0, first->size() - Counts) + end;
}

// Clears the flag on each way out of a coroutine, an early co_return included. It holds a
// reference, so the flag must outlive it.
struct Flag {
  bool& on;
  explicit Flag(bool& flag) : on(flag) { on = true; }
  ~Flag() { on = false; }
};

Json OrNull(std::string_view text) { return text.empty() ? Json() : Json(text); }

// PlayersOf compares the written text of this, so a detail that a listener adds and that changes
// all the time gets the player sent again with each report.
Json StateOf(RoomPlayer* player, int64_t user) {
  Json state{{"user", user},
             {"name", Net::NameOf(player)},
             {"role", OrNull(Net::Info(player, "rl"))},
             {"team", OrNull(Net::Info(player, "tm"))},
             {"host", Net::Info(player, "hs") == "True"}};
  QueltSessions::DescribePlayer.Get()(player, state);
  return state;
}

void Complain(const char* what, const QueltCreatorApi::Reply& reply) {
  Log::Warning(std::string("[Sessions] ") + what + ": " + std::to_string(reply.status) + " " + reply.reason);
}

// The sessions that ended while somebody's line was bad, by account: what they did before has changed how it ended for
// them, and their record doesn't say so yet.
PerRun<std::map<std::string, std::string>> late;

// Takes both by value, because it runs on after the caller has returned. It posts directly,
// without the Outbox.
Task<> PostLate(std::string session, Json state) {
  const Json message{{"players", Json::array({std::move(state)})}};
  const QueltCreatorApi::Reply reply = co_await QueltCreatorApi::Post("Sessions/players/" + session, message);
  if (!reply.ok) Complain("a late result was not stored", reply);
}

}  // namespace

// "scene-12-abc" gives 12, and a name with no number in that place gives 0, which HearRoom takes
// as no scene.
int QueltSessions::SceneOf(std::string_view room) {
  if (!room.starts_with("scene-")) return 0;
  return static_cast<int>(Numbers::ParseLong(Text::Split(room, "-")[1]).value_or(0));
}

void QueltSessions::Boot() { Scenes::Kept().Add("QueltSessions").Add<QueltSessions>(); }

void QueltSessions::OnCreate() {
  Instance = this;
  Net::InRoomChanged->Listen(this, &QueltSessions::HearRoom);
  Net::PlayerChanged->Listen(this, &QueltSessions::HearPlayer);
  Net::OnNotice(EndedNotice, this, &QueltSessions::HearEnded, &Net::Anybody);
  Net::OnNotice(ToldNotice, this, &QueltSessions::HearTold, &Net::Anybody);
  Net::KeepUntilHeard(ToldNotice);
  Outbox::Find("session", &QueltSessions::FindId);
  // The room may have been joined before this listened; without the call, here_ would stay null
  // until the next change.
  if (Net::Online()) HearRoom(true);
}

// ---- which session it is

std::string QueltSessions::Current() { return Instance && Instance->here_ ? Instance->here_->id : ""; }

// Counts as something happening: a session that was waiting for its first event becomes due for
// opening, so that the placeholder in the route can get its id.
std::string QueltSessions::InRoute() {
  if (!Instance || !Instance->here_) return {};
  Instance->here_->Begin();
  Instance->Wake();
  return Instance->here_->InRoute();
}

void QueltSessions::Session::Begin() {
  if (!id.empty()) return;
  // Rounded up: the session before may have ended within the same second.
  if (begin.empty()) begin = std::to_string(Dates::WholeSeconds(Dates::Now()) + 1);
  // Turns -1 into 0, which is due at once, but leaves a later time alone, so that events don't cut
  // the wait after a failed opening short.
  openAt = std::max(openAt, 0.0);
}

void QueltSessions::HearRoom(bool in) {
  if (in && *Net::Rejoined && here_) return;  // it goes on
  // SendEvents gets a copy of the session, so here_ can be replaced while it is still sending.
  if (here_) SendEvents(*here_).Forget();
  const JoinedRoom* room = in ? HubRoom::Now().Here() : nullptr;
  // openAt stays 0 here, so the first session in a room is opened without waiting for an event,
  // unlike those from BeginNext.
  here_ = room && SceneOf(room->name) > 0 ? std::make_shared<Session>(Session{.room = room->name}) : nullptr;
  nextStates_ = 0;
  Wake();
  Changed.Get()();
}

// Needs here_, whose room it takes over. With openAt at -1 nothing is opened until Begin is
// called, so a room where nothing more happens makes no empty session. What was known of players
// and setup starts empty, so they are sent anew.
void QueltSessions::BeginNext() {
  here_ = std::make_shared<Session>(Session{.room = here_->room, .openAt = -1});
  Changed.Get()();
}

void QueltSessions::HearEnded(RoomPlayer*, const std::string& id) {
  // Current() is also empty while a session is opening, so an empty id must not count as a match.
  // A device that has already gone on ignores the notice.
  if (id.empty() || id != Current()) return;
  SendEvents(*here_).Forget();
  BeginNext();
}

// Brings the next report forward instead of leaving it to the ten seconds. "hs" and "ed" also
// decide who leads, and with that which device reports.
void QueltSessions::HearPlayer(RoomPlayer*, const RoomTable& changes) {
  for (const char* key : {"rl", "tm", "hs", "ed"}) {
    if (changes.Find(std::string_view(key))) nextStates_ = 0;
  }
}

// ---- what happens

void QueltSessions::Record(const Happening& happening) {
  if (!Instance || !Instance->here_) return;
  Json event{{"eid", NextId()},      {"at", Dates::Utc(Dates::Now(), 3)},
             {"sys", happening.sys}, {"type", happening.type},
             {"ref", happening.ref}, {"ver", happening.ver},
             {"run", happening.run}, {"data", happening.data.value_or(Json())}};
  if (happening.anonymous) {
    event["anon"] = true;
  } else {
    // The account goes in only if it is a number, and the team only if that person is in the room
    // and has one.
    const std::string whom = happening.user.empty() ? Net::AccountOf(nullptr) : happening.user;
    if (auto user = Numbers::ParseLong(whom)) event["user"] = *user;
    const auto& everyone = Net::EveryoneNow();
    const auto player = std::ranges::find(everyone, whom, &RoomPlayer::userId);
    const std::string_view team = player == everyone.end() ? std::string_view() : Net::Info(*player, "tm");
    if (!team.empty()) event["team"] = team;
  }
  DescribeEvent.Get()(event);
  // emplace succeeds only for the first deed of an account, so several within the two seconds
  // start a single TellLateSoon.
  if (happening.points && !happening.session.empty() && late->emplace(happening.user, happening.session).second)
    TellLateSoon(happening.user).Forget();
  if (RoomPlayer* leader = happening.points ? Leader() : nullptr; leader && leader != Net::Me()) {
    // Empty while the session has no id yet; HearTold takes that as the session it is in itself.
    const std::string session = happening.session.empty() ? Current() : happening.session;
    return Net::Notice(ToldNotice, Json{{"session", session}, {"event", std::move(event)}}, leader);
  }
  Instance->Keep(happening.session, std::move(event));
}

// One deed may change several things. Of somebody's devices, it is about the one that is still in that session.
Task<> QueltSessions::TellLateSoon(std::string account) {
  constexpr float Settles = 2;  // seconds
  co_await RealSeconds(Settles);
  for (RoomPlayer* player : Net::Everyone()) {
    if (player->userId == account && Net::Info(player, "scn") != Net::RoomInfo("anew")) TellLate(*player);
  }
  late->erase(account);  // they have left
}

void QueltSessions::TellLate(RoomPlayer& player) {
  // Taking the entry out makes a second call for the same account do nothing, whether it comes
  // from another device of theirs or from the timer.
  const auto ended = late->extract(player.userId);
  const auto user = Numbers::ParseLong(player.userId);
  if (!ended || !user) return;
  RoomPlayer* leader = Leader();
  if (leader && leader != Net::Me())
    Net::Notice(ToldNotice, Json{{"session", ended.mapped()}, {"state", StateOf(&player, *user)}}, leader);
  else
    PostLate(ended.mapped(), StateOf(&player, *user)).Forget();
}

// Two kinds of message come here: one with a state, for the record of a session that is over, and
// one with an event.
void QueltSessions::HearTold(RoomPlayer*, const Json& told) {
  const std::string session = TextOf(told, "session");
  if (const Json& state = PartOf(told, "state"); state.is_object()) return PostLate(session, state).Forget();
  // An event for "a1" goes to the current session if that is "a1" or has no id yet, otherwise to
  // "a1" as an earlier one.
  const bool isNow = session.empty() || !here_ || here_->id.empty() || session == here_->id;
  if (here_) Keep(isNow ? "" : session, PartOf(told, "event"));
}

// With `earlier` empty, here_ must be set. A Session with nothing but an id serves to build the
// route of an earlier one.
void QueltSessions::Keep(const std::string& earlier, Json event) {
  if (!earlier.empty()) return Outbox::Add(Session{.id = earlier}.Route(), "events", std::move(event));
  // Must come before Route(): without an id the route holds the begin time, as in
  // "{session:scene-5@1700000001}", and FindId needs that time.
  here_->Begin();
  Outbox::Add(here_->Route(), "events", std::move(event));
  Wake();
}

void QueltSessions::OnFrame() {
  if (!here_) return Rest();
  if (working_ || ending_) return;
  const double now = Clock::RealTime();
  // Without an id, only the opening can be due, and a negative openAt holds it back. With one, the
  // next report is, on the reporting device alone.
  const bool isDue = here_->id.empty() ? here_->openAt >= 0 && now >= here_->openAt : now >= nextStates_ && Reports();
  if (isDue) Work(here_).Forget();
}

// The first one here who may host the scene, or makes it.
RoomPlayer* QueltSessions::Leader() {
  for (RoomPlayer* player : Net::EveryoneNow()) {
    const bool leads = Net::Info(player, "hs") == "True" || Net::Info(player, "ed") == "True";
    if (leads && !Net::IsAway(player)) return player;
  }
  return nullptr;
}

// They say how everybody stands. Where nobody leads, the device that decides does.
bool QueltSessions::Reports() {
  const RoomPlayer* leader = Leader();
  return leader ? leader == Net::Me() : Net::Decides();
}

Task<> QueltSessions::Work(Shared session) {
  const Flag working(working_);
  if (session->id.empty()) co_await Open(session);
  // Opening takes time and may fail, so everything is checked again. After a success nextStates_
  // is 0, and the first report follows right away.
  if (session->id.empty() || session != here_ || Clock::RealTime() < nextStates_ || !Reports()) co_return;
  // Set before the sending: a failed report then waits ten seconds, and a change that HearPlayer
  // hears meanwhile can still set it back to 0.
  nextStates_ = Clock::RealTime() + StatesEvery;
  co_await SendPlayers(session, false);
}

// ---- the backend

Task<> QueltSessions::Open(Shared session) {
  const QueltCreatorApi::Reply reply =
      co_await QueltCreatorApi::Post("Sessions/open", {{"room", session->room}, {"sceneId", SceneOf(session->room)}});
  session->id = TextOf(reply.data, "id");
  if (session->id.empty()) {
    Complain("could not open the session", reply);
    // After a refusal the next event tries it again.
    session->openAt = reply.status == 403 || reply.status == 404 ? -1 : Clock::RealTime() + RetryAfter;
    co_return;
  }
  // The id is stored even if the room was left, since FindId may be waiting for it; only the
  // signals are for the current session.
  if (session != here_) co_return;
  nextStates_ = 0;
  Changed.Get()();
}

// For events that were recorded before their session had an id. When people have left the room meanwhile, or the
// program was ended, the backend knows which session ran there at that time.
Task<std::optional<std::string>> QueltSessions::FindId(std::string place) {
  // The session is still here, so this waits for its opening instead of asking the backend a
  // second time.
  if (Instance && Instance->here_ && Instance->here_->Place() == place) {
    const Shared session = Instance->here_;
    while (session->id.empty() && session->openAt >= 0 && session == Instance->here_) co_await NextFrame();
    if (!session->id.empty()) co_return session->id;
    // Still here but not opening, as after a refusal. If the room was left meanwhile, the backend
    // is asked below.
    if (session == Instance->here_) co_return std::nullopt;
  }
  const size_t at = place.rfind('@');
  const std::string room = place.substr(0, at);
  // Sent as an age, so a clock that is wrong by a constant amount does no harm: 1700000001 looked
  // up at 1700000061 gives 60.
  const int64_t ago = Dates::WholeSeconds(Dates::Now()) - Numbers::ParseLong(place.substr(at + 1)).value_or(0);
  const QueltCreatorApi::Reply reply =
      co_await QueltCreatorApi::Post("Sessions/open", {{"room", room}, {"sceneId", SceneOf(room)}, {"ago", ago}});
  if (reply.ok) co_return TextOf(reply.data, "id");
  if (reply.Lost()) co_return std::nullopt;
  co_return "";
}

Task<> QueltSessions::SendEvents(Session session) {
  // Events from before the id wait under the placeholder route, later ones under the id. Both are
  // sent, the older first.
  if (!session.begin.empty()) co_await Outbox::Flush(Session{.room = session.room, .begin = session.begin}.Route());
  if (!session.id.empty()) co_await Outbox::Flush(session.Route());
}

// Fetches page after page until a reply names no "after". One failed page gives up the whole, so
// the caller gets no partial list.
Task<std::optional<Json>> QueltSessions::Events(std::string session, std::string filter) {
  Json all = Json::array();
  for (std::string after;;) {
    QueltCreatorApi::Reply reply = co_await QueltCreatorApi::Insist("Sessions/events/" + session + "?" + filter +
                                                                    (after.empty() ? "" : "&after=" + UrlPart(after)));
    if (!reply.ok || !reply.data.is_array()) co_return std::nullopt;
    for (Json& event : reply.data) all.push_back(std::move(event));
    after = TextOf(reply.body, "after");
    if (after.empty()) co_return all;
  }
}

// Leaves out those without a numeric account and, unless `all`, those whose state reads as it was
// last stored. `said` receives the texts that SendPlayers remembers after a success.
Json QueltSessions::PlayersOf(const Session& session, bool all, std::map<std::string, std::string>& said) const {
  Json players = Json::array();
  for (RoomPlayer* player : Net::Everyone()) {
    const std::string account = Net::AccountOf(player == Net::Me() ? nullptr : player);
    const auto user = Numbers::ParseLong(account);
    if (!user) continue;
    Json state = StateOf(player, *user);
    std::string text = WriteJson(state);
    const auto known = session.known.find(account);
    if (!all && known != session.known.end() && known->second == text) continue;
    said[account] = std::move(text);
    players.push_back(std::move(state));
  }
  return players;
}

Task<> QueltSessions::SendPlayers(Shared session, bool all) {
  std::map<std::string, std::string> said;
  Json players = PlayersOf(*session, all, said);
  Json setup = Json::object();
  DescribeSetup.Get()(setup);
  std::string setupNow = WriteJson(setup);
  const bool isNew = !setup.empty() && setupNow != session->setup;
  if (players.empty() && !isNew) co_return;
  Json message{{"players", std::move(players)}};
  if (isNew) message["setup"] = std::move(setup);
  const QueltCreatorApi::Reply reply = co_await QueltCreatorApi::Post("Sessions/players/" + session->id, message);
  // Nothing is remembered on failure, so the next report contains the same changes again.
  if (!reply.ok) co_return Complain("players not stored", reply);
  if (isNew) session->setup = std::move(setupNow);
  for (auto& [account, text] : said) session->known[account] = std::move(text);
}

// ---- the end

void QueltSessions::End(Action<bool> done) {
  if (Current().empty() || Ending()) return done(false);
  // Set before Finish begins, so that OnFrame starts no further Work and a second End is turned
  // down.
  Instance->ending_ = true;
  Instance->Finish(std::move(done)).Forget();
}

Task<> QueltSessions::Finish(Action<bool> done) {
  const Shared session = here_;
  Changed.Get()();
  while (working_) co_await NextFrame();
  // Players and events are awaited before the end is posted, so they go out while the session is
  // still open.
  co_await SendPlayers(session, true);
  co_await SendEvents(*session);
  const QueltCreatorApi::Reply reply = co_await QueltCreatorApi::Post("Sessions/end/" + session->id, Json::object());
  if (!reply.ok) Complain("the session could not be ended", reply);
  // Cleared before Changed is raised below, since listeners may ask Ending(). After a failure the
  // session stays, and End can be called again.
  ending_ = false;
  if (reply.ok && session == here_) {
    for (RoomPlayer* player : Net::Everyone()) {
      // The others go on through HearEnded; this device does it itself with BeginNext.
      if (player != Net::Me()) Net::Notice(EndedNotice, session->id, player);
    }
    BeginNext();
  } else {
    Changed.Get()();
  }
  done(reply.ok);
}

}  // namespace Quelt::Creator
