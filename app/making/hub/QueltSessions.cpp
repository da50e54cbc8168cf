/*
 * Keeps a session with the backend for the scene room one is in, and sends it events and the state
 * of players. Record queues events in the current session; OnFrame asks Due what is ripe and
 * starts one Work at a time, which opens the session if needed and then sends. A session that was
 * left stays in sessions_ until its events are gone. Finish waits for running work before it sends
 * the rest and ends the session, so two tasks never send from the same queue.
 */
#include "app/making/hub/QueltSessions.h"

#include "app/backend/client/ApiConnection.h"
#include "app/backend/session/UserData.h"
#include "app/network/hub/HubRoom.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "base/Dates.h"
#include "base/Log.h"
#include "base/Numbers.h"
#include "base/Random.h"
#include "base/Text.h"
#include "engine/scene/Application.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"
#include "engine/scene/Waits.h"

namespace Quelt::Creator {

using Net = QueltCreatorNet;

namespace {

constexpr const char* EndedNotice = "session.ended";

// "0123…" with its hyphens.
std::string NewId() {
  std::string id = Secure::HexId();
  // The places count the hyphens already put in, so they must go in ascending order; this gives
  // groups of 8, 4, 4, 4 and the rest.
  for (size_t at : {8, 13, 18, 23}) id.insert(at, "-");
  return id;
}

// Keeps a flag set for the length of a scope. In a coroutine that covers the waits and each early
// co_return, so working_ can't stay set by mistake.
struct Flag {
  bool& on;
  explicit Flag(bool& flag) : on(flag) { on = true; }
  ~Flag() { on = false; }
};

Json OrNull(std::string_view text) { return text.empty() ? Json() : Json(text); }

// What can't be read today can't be read tomorrow.
bool Unreadable(int status) { return status == 400 || status == 413; }

}  // namespace

// "scene-12-abc" gives 12. Other names, and a part that is no number, give 0, which HearRoom takes
// as a room without sessions.
int QueltSessions::SceneOf(std::string_view room) {
  if (!room.starts_with("scene-")) return 0;
  return static_cast<int>(Numbers::ParseLong(Text::Split(room, "-")[1]).value_or(0));
}

void QueltSessions::Boot() { Scenes::Kept().Add("QueltSessions").Add<QueltSessions>(); }

void QueltSessions::OnCreate() {
  Instance = this;
  Net::InRoomChanged->Listen(this, &QueltSessions::HearRoom);
  Net::PlayerChanged->Listen(this, &QueltSessions::HearPlayer);
  Net::OnNotice(EndedNotice, this, &QueltSessions::HearEnded);
  Application::Now().mayClose.push_back(&QueltSessions::MayClose);
  // If the room was joined before this component existed, InRoomChanged has already passed, so the
  // state is taken up here.
  if (Net::Online()) HearRoom(true);
}

// ---- which session it is

std::string QueltSessions::Current() { return Instance && Instance->here_ ? Instance->here_->id : ""; }

void QueltSessions::HearRoom(bool in) {
  // After a reconnect the same session continues, with its id and its queued events.
  if (in && *Net::Rejoined && here_) return;  // it goes on
  const JoinedRoom* room = in ? HubRoom::Now().Here() : nullptr;
  if (here_) here_->openAt = std::max(here_->openAt, 0.0);  // its last chance
  here_ = nullptr;
  if (room && SceneOf(room->name) > 0) {
    here_ = std::make_shared<Session>(Session{.room = room->name});
    sessions_.push_back(here_);
  }
  nextEvents_ = nextStates_ = 0;
  Wake();
  Changed.Get()();
}

// Prepares a session that is not opened yet: Due passes over a negative openAt until Record sets
// it to 0. The former session remains in the list if it has events to send.
void QueltSessions::BeginNext() {
  here_ = std::make_shared<Session>(Session{.room = here_->room, .openAt = -1});  // once something happens in it
  sessions_.push_back(here_);
  Changed.Get()();
}

void QueltSessions::HearEnded(RoomPlayer*, const std::string& id) {
  // A notice about another session, such as one that comes late, must not end the current one.
  if (id.empty() || id != Current()) return;
  nextEvents_ = 0;
  BeginNext();
}

void QueltSessions::HearPlayer(RoomPlayer*, const RoomTable& changes) {
  for (const char* key : {"rl", "tm", "hs"}) {
    // A change of one of these keys makes the player states due at once instead of after the usual
    // pause.
    if (changes.Find(std::string_view(key))) nextStates_ = 0;
  }
}

// ---- what happens

void QueltSessions::Record(const Happening& happening) {
  if (!Instance || !Instance->here_) return;
  Json event{{"eid", NewId()},       {"at", Dates::Utc(Dates::Now(), 3)},
             {"sys", happening.sys}, {"type", happening.type},
             {"ref", happening.ref}, {"ver", happening.ver},
             {"run", happening.run}, {"data", happening.data.value_or(Json())}};
  if (happening.anonymous) {
    event["anon"] = true;
  } else {
    // Without a named user the event counts for the local account. An account that is no number is
    // left out, and the event is sent without a user.
    const std::string whom = happening.user.empty() ? Net::AccountOf(nullptr) : happening.user;
    if (auto user = Numbers::ParseLong(whom)) event["user"] = *user;
    if (std::string_view team = Net::Info(Net::Me(), "tm"); !team.empty()) event["team"] = team;
  }
  Session& session = *Instance->here_;
  session.events.push_back(std::move(event));
  if (session.id.empty() && session.openAt < 0) session.openAt = 0;
  Instance->Wake();
}

void QueltSessions::OnFrame() {
  // A session that was left and has no events is dropped. A task that still works on it holds its
  // own shared pointer, so it stays valid there.
  std::erase_if(sessions_, [this](const Shared& session) { return session != here_ && session->events.empty(); });
  if (sessions_.empty()) return Rest();
  if (working_ || ending_) return;
  if (const Shared session = Due()) Work(session).Forget();
}

// Unopened sessions are due when openAt is reached, opened ones when they have events and the
// pause is over. Only when neither is found does the current session get its player states sent,
// and only by the device that decides.
QueltSessions::Shared QueltSessions::Due() const {
  const double now = Clock::RealTime();
  for (const Shared& session : sessions_) {
    if (session->id.empty() ? session->openAt >= 0 && now >= session->openAt
                            : !session->events.empty() && now >= nextEvents_)
      return session;
  }
  return here_ && !here_->id.empty() && now >= nextStates_ && Net::Decides() ? here_ : nullptr;
}

Task<> QueltSessions::Work(Shared session) {
  const Flag working(working_);
  if (session->id.empty() && !co_await Open(session)) co_return;
  const double now = Clock::RealTime();
  if (!session->events.empty() && now >= nextEvents_) {
    // Set before sending, so a failed attempt also waits for the pause and does not repeat on each
    // frame.
    nextEvents_ = now + Every;
    // While the program closes, a batch that went out makes the next one due at once; after a
    // failure the pause stays.
    if (co_await SendEvents(session) && closing_) nextEvents_ = 0;  // there is no later
  }
  // The room may have changed during the waits above, so the session and the right to decide are
  // tested again.
  if (session != here_ || Clock::RealTime() < nextStates_ || !Net::Decides()) co_return;
  nextStates_ = Clock::RealTime() + StatesEvery;
  co_await SendPlayers(session, false);
}

// ---- the backend

Task<QueltSessions::Reply> QueltSessions::Post(std::string route, Json body) {
  ApiConnection* api = ApiConnection::Instance.Get();
  if (!api) co_return Reply{};
  const std::string token = UserData::Instance ? UserData::Instance->token : "";
  const ApiConnection::RawAnswer answer = co_await api->ApiPostFormDataRaw(route, body, token);
  if (!answer.error.empty())
    Log::Warning("[Sessions] " + route + ": " + std::to_string(answer.status) + " " + answer.error);
  const Json whole = ReadJson(answer.body).OrDefault();
  co_return Reply{answer.status, PartOf(whole, "data")};
}

Task<bool> QueltSessions::Open(Shared session) {
  const Reply reply = co_await Post("/Sessions/open", {{"room", session->room}, {"sceneId", SceneOf(session->room)}});
  // An answer without an id counts as a failure, whatever its status.
  session->id = TextOf(reply.data, "id");
  if (session->id.empty()) {
    const bool refused = reply.status == 403 || reply.status == 404;
    // A refusal sets openAt to -1, which stops the attempts until Record sets it to 0; other
    // failures are tried again after RetryAfter.
    session->openAt = refused ? -1 : Clock::RealTime() + RetryAfter;  // then the next event tries it again
    // Nothing more is recorded in a session that was left, so after a refusal its events could
    // never go out. Without them OnFrame can drop it.
    if (refused && session != here_) session->events.clear();
    co_return false;
  }
  // The id is still of use to a session left meanwhile, since its events can now be sent; the rest
  // concerns the current one.
  if (session != here_) co_return true;
  nextStates_ = 0;
  Changed.Get()();
  co_return true;
}

Task<bool> QueltSessions::SendEvents(Shared session) {
  // The count is fixed before the wait, because Record may add events during it. With five taken
  // and two added meanwhile, the first five are erased and the two remain.
  const size_t count = std::min(session->events.size(), MostAtOnce);
  Json events = Json::array();
  for (size_t i = 0; i < count; ++i) events.push_back(session->events[i]);
  const int status = (co_await Post("/Sessions/events/" + session->id, {{"events", std::move(events)}})).status;
  // For a session that was left, 403 or 404 is final and the batch is given up. The current
  // session keeps its events and tries again.
  const bool gone = session != here_ && (status == 403 || status == 404);
  if (status != 200 && !Unreadable(status) && !gone) co_return false;
  session->events.erase(session->events.begin(), session->events.begin() + static_cast<ptrdiff_t>(count));
  // True means that the batch has left the queue, be it accepted or given up as unreadable or
  // gone.
  co_return true;
}

// Describes players as JSON, leaving out those without a numeric account. Unless `all` is set, a
// player whose text equals the one last accepted is left out too. The new texts go into `said`,
// not into the session, since sending may fail.
Json QueltSessions::PlayersOf(const Session& session, bool all, std::map<std::string, std::string>& said) const {
  Json players = Json::array();
  for (RoomPlayer* player : Net::Everyone()) {
    const std::string account = Net::AccountOf(player == Net::Me() ? nullptr : player);
    const auto user = Numbers::ParseLong(account);
    if (!user) continue;
    Json state{{"user", *user},
               {"name", Net::NameOf(player)},
               {"role", OrNull(Net::Info(player, "rl"))},
               {"team", OrNull(Net::Info(player, "tm"))},
               {"host", !Net::Info(player, "hs").empty()}};
    DescribePlayer.Get()(player, state);
    std::string text = WriteJson(state);
    const auto known = session.known.find(account);
    if (!all && known != session.known.end() && known->second == text) continue;
    said[account] = std::move(text);
    players.push_back(std::move(state));
  }
  return players;
}

Task<bool> QueltSessions::SendPlayers(Shared session, bool all) {
  std::map<std::string, std::string> said;
  Json players = PlayersOf(*session, all, said);
  if (players.empty()) co_return true;
  const Reply reply = co_await Post("/Sessions/players/" + session->id, {{"players", std::move(players)}});
  if (reply.status != 200) co_return false;
  // Remembered only after a 200, so states from a failed call count as changed and go out again
  // next time.
  for (auto& [account, text] : said) session->known[account] = std::move(text);
  co_return true;
}

// ---- the end

void QueltSessions::End(Action<bool> done) {
  // Without an opened session, or while another end is under way, the caller is told false at
  // once.
  if (Current().empty() || Ending()) return done(false);
  Instance->ending_ = true;
  Instance->Finish(std::move(done)).Forget();
}

Task<> QueltSessions::Finish(Action<bool> done) {
  // Held through the waits, as here_ may point to another session or to none by the time they are
  // over.
  const Shared session = here_;
  Changed.Get()();
  while (working_) co_await NextFrame();
  co_await SendPlayers(session, true);
  // Sends batch after batch and stops at the first failure, so a dead connection can't hold it
  // here. What remains stays queued.
  while (!session->events.empty() && co_await SendEvents(session)) {}
  const bool ended = (co_await Post("/Sessions/end/" + session->id, Json::object())).status == 200;
  ending_ = false;
  // If the room was left meanwhile, there is nobody to tell and no next session to begin; `done`
  // still hears whether the backend ended it.
  if (ended && session == here_) {
    for (RoomPlayer* player : Net::Everyone()) {
      if (player != Net::Me()) Net::Notice(EndedNotice, session->id, player);
    }
    BeginNext();
  } else {
    Changed.Get()();
  }
  done(ended);
}

bool QueltSessions::Waits() const {
  return std::ranges::any_of(sessions_, [](const Shared& session) { return !session->events.empty(); });
}

// What has just happened goes out before the program closes, if that takes no longer than a moment.
bool QueltSessions::MayClose() {
  QueltSessions* sessions = Instance.Get();
  // Closing is allowed when nothing is queued, or when CloseSoon itself asks with mayClose_ set.
  // Otherwise the first request starts CloseSoon, and further ones are turned down while it runs.
  if (!sessions || sessions->mayClose_ || !sessions->Waits()) return true;
  if (!std::exchange(sessions->closing_, true)) sessions->CloseSoon().Forget();
  return false;
}

// Only waits, while OnFrame and Work do the sending. After LastWord seconds it asks to close even
// with events left, and mayClose_ lets that one request through.
Task<> QueltSessions::CloseSoon() {
  const double until = Clock::RealTime() + LastWord;
  nextEvents_ = 0;
  while (Waits() && Clock::RealTime() < until) co_await NextFrame();
  mayClose_ = true;
  Application::Now().AskToClose();
  mayClose_ = closing_ = false;  // others may keep it open
}

}  // namespace Quelt::Creator
