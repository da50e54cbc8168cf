/*
 * Keeps one line open to the agent service while somebody is signed in, moved on once a frame by
 * OnFrame. Connect opens a channel, OnOpened sends the token, and the service's "connected" sets
 * online_; until then Send drops what it is given. After that, each frame pings when due, reports
 * presence and follows the room with "hello", "state" and "leave". What was last told is
 * remembered, so that only changes go out; Release forgets the room and the presence, and a new
 * line hears them again.
 */
#include "app/links/agents/QueltMcpLink.h"

#include <cmath>

#include "app/backend/client/Online.h"
#include "app/backend/session/SceneData.h"
#include "app/backend/session/TPSaver.h"
#include "app/backend/session/UserData.h"
#include "app/home/start/LoginManager.h"
#include "app/links/agents/AgentStatus.h"
#include "app/links/agents/QueltMcpApplier.h"
#include "app/network/Multiplayer.h"
#include "app/space/elements/scene/SceneMaker.h"
#include "base/Log.h"
#include "base/Text.h"
#include "base/data/Assets.h"
#include "base/data/Hash.h"
#include "engine/scene/Application.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"

namespace Quelt::Mcp {

void QueltMcpLink::Boot() {
  if (!instance) Scenes::Kept().Add("QueltMcpLink").Add<QueltMcpLink>();
}

void QueltMcpLink::OnCreate() {
  instance = this;
  applier_ = Make<QueltMcpApplier>();
}

std::string QueltMcpLink::BaseUrl() {
  const std::string& backend = Online::Backend().address;
  return backend.starts_with("http") ? backend + "/agents" : "";
}

bool QueltMcpLink::SignedIn() {
  const UserData* user = UserData::Instance.Get();
  return user && user->isLoggedIn && !user->token.empty() && !LogoutManager::SigningOut;
}

void QueltMcpLink::Send(const Json& message) {
  if (instance && instance->channel_ && instance->online_) instance->channel_->Send(WriteJson(message));
}

// ---- each frame

void QueltMcpLink::OnFrame() {
  const double now = Clock::RealTime();
  // The copy keeps the channel alive while its handlers run, as OnClosed sets channel_ to null.
  if (const Own<WebChannel> channel = channel_) channel->Pump();
  applier_->Tick();
  if (!SignedIn()) {
    // The refusal was for the user who left; the next one may ask for the same room.
    refusedRoom_.clear();
    if (channel_) Drop();
    return SetStopped(false);  // nobody who comes next has a room with stopped agents
  }
  if (!channel_) {
    if (now >= nextAttempt_) Connect(now);
    return;
  }
  if (!online_) return;
  // Any message renews lastHeard_. A ping leaves after 25 seconds, so about 15 remain for
  // something to come back before the limit of 40.
  if (now - lastHeard_ > SilenceLimit) {
    Log::Info("[Mcp] The line went quiet; reconnecting.");
    Drop();
    return RetryLater(0);
  }
  KeepAlive(now);
  TellPresence();
  FollowRoom();
}

void QueltMcpLink::KeepAlive(double now) {
  if (now - lastPing_ >= PingEvery) {
    lastPing_ = now;
    Send({{"type", "ping"}});
  }
  if (const std::string& token = UserData::Instance->token; token != sentToken_) {
    sentToken_ = token;
    Send({{"type", "auth"}, {"token", token}});
  }
}

void QueltMcpLink::TellPresence() {
  const int scene = CurrentRoom().scene;
  const SceneData* data = SceneData::instance.Get();
  const std::string_view title = scene > 0 && data ? std::string_view(data->sceneName) : std::string_view();
  const std::string device = AgentStatus::Device();
  if (sentPresence_ && sentPresence_->scene == scene && sentPresence_->title == title &&
      sentPresence_->device == device)
    return;
  sentPresence_ = Presence{device, std::string(title), scene};
  Send({{"type", "presence"},
        {"device", device},
        {"platform", AgentStatus::Platform},
        {"scene", std::to_string(scene)},
        {"title", title},
        {"build", Application::Now().version}});
}

QueltMcpLink::Room QueltMcpLink::CurrentRoom() {
  const JoinedRoom* room = Multiplayer::Client().room();
  const SceneMaker* maker = SceneMaker::Instance.Get();
  if (!SignedIn() || !room || !maker || !maker->IsSceneFullyLoaded || TPSaver::SceneId() <= 0) return {};
  return {room->name, TPSaver::SceneId()};
}

void QueltMcpLink::FollowRoom() {
  const Room room = CurrentRoom();
  if (room.name.empty()) {
    // While a hello is unanswered, leaving waits. OnHello doesn't check which room a reply is for,
    // so it must come in before the next hello or leave.
    if (!sentRoom_.empty() && !waitingForHello_) LeaveRoom();
    refusedRoom_.clear();
    return;
  }
  // A refused room isn't asked again while the user stays in it, even over a new connection.
  if (room.name == refusedRoom_) return;
  const bool master = Multiplayer::Client().IsMaster();
  // Someone who moves straight into another room while a hello is open also ends up here; the new
  // room gets its hello in a later frame, after the reply.
  if (room.name == sentRoom_ || waitingForHello_) {
    if (std::exchange(sentMaster_, master) != master) Send({{"type", "state"}, {"master", master}});
    return;
  }
  applier_->Reset();  // what still waits is meant for another room
  waitingForHello_ = true;
  sentRoom_ = room.name;
  sentMaster_ = master;
  Send({{"type", "hello"},
        {"scene", std::to_string(room.scene)},
        {"room", room.name},
        {"actor", Multiplayer::Client().me().actor},
        {"master", master},
        {"build", Application::Now().version},
        {"catalog", CatalogHash()}});
}

void QueltMcpLink::LeaveRoom() {
  Send({{"type", "leave"}});
  sentRoom_.clear();
  canStop_ = false;
  applier_->Reset();
  SetStopped(false);
  (*AgentActivity)(false, "");
}

// The service compares it with the blocks that it knows.
const std::string& QueltMcpLink::CatalogHash() {
  static PerRun<std::string> known;
  if (!known->empty()) return *known;
  std::string text = Assets::Read("CobbleCatalog/catalog.json").value_or("");
  // An empty result isn't kept, so the next hello tries to read the catalog again.
  if (text.empty()) return *known;
  while (text.starts_with("\xEF\xBB\xBF")) text.erase(0, 3);
  // With byte order marks and carriage returns gone, the hash doesn't depend on the line endings
  // with which the file was saved.
  std::erase(text, '\r');
  known = Text::Hex(Hash::Md5(text));
  return *known;
}

// ---- the line

void QueltMcpLink::Connect(double now) {
  const std::string base = BaseUrl();
  // Set before anything can fail: without a backend, or when Open fails at once, the next try
  // waits instead of coming in the next frame.
  nextAttempt_ = now + MaxBackoff;
  if (base.empty()) return;
  lastHeard_ = now;
  channel_ = Make<WebChannel>(Online::Way());
  channel_->Opened.Listen(this, &QueltMcpLink::OnOpened);
  channel_->Message.Listen(this, &QueltMcpLink::OnMessage);
  channel_->Closed.Listen(this, &QueltMcpLink::OnClosed);
  if (!channel_->Open("ws" + base.substr(4) + "/link")) Drop();
}

void QueltMcpLink::OnOpened() {
  sentToken_ = UserData::Instance ? UserData::Instance->token : "";
  // Goes straight to the channel, since online_ is still false and Send would drop it.
  channel_->Send(WriteJson({{"type", "auth"}, {"token", sentToken_}}));
}

void QueltMcpLink::OnMessage(const std::string& text) {
  const double now = lastHeard_ = Clock::RealTime();
  const Reading<Json> read = ReadJson(text);
  if (!read || !read->is_object()) return;
  const Json& message = *read;
  const std::string type = TextOf(message, "type");
  auto isTrue = [&](const char* member) { return PartOf(message, member) == Json(true); };
  if (type == "connected") {
    online_ = true;
    // The pauses start over here and not in OnOpened, so a line that opens but closes before
    // "connected" keeps waiting longer.
    attempt_ = 0;
    lastPing_ = now;
    sentPresence_.reset();
  } else if (type == "hello") {
    OnHello(message);
  } else if (type == "ops") {
    // Until the hello is answered, changes may still be meant for the room before, so they are
    // dropped.
    if (!waitingForHello_) applier_->Receive(message);
  } else if (type == "ask") {
    applier_->Answer(message);
  } else if (type == "agent") {
    (*AgentActivity)(isTrue("active"), TextOf(message, "name"));
  } else if (type == "stopped") {
    SetStopped(isTrue("ok"));
  }
}

void QueltMcpLink::OnHello(const Json& reply) {
  waitingForHello_ = false;
  if (PartOf(reply, "ok") != Json(true)) {
    // Moving the name keeps FollowRoom from asking again, and with sentRoom_ empty no "leave"
    // follows for a room that wasn't joined.
    refusedRoom_ = std::exchange(sentRoom_, "");
    return Log::Info("[Mcp] Not linked for this room (" + TextOf(reply, "reason") + ").");
  }
  canStop_ = PartOf(reply, "canEdit") == Json(true);
  SetStopped(PartOf(reply, "paused") == Json(true));
  Log::Info("[Mcp] Connected to the room's agent line.");
}

void QueltMcpLink::OnClosed(int code) {
  Release();
  RetryLater(code);
}

void QueltMcpLink::RetryLater(int code) {
  ++attempt_;
  // Failed attempts in a row wait 2, 4, 8, 16 and then 30 seconds, as 32 is cut to MaxBackoff.
  // SignedOutCode waits the full 30 at once.
  const double pause = code == SignedOutCode ? MaxBackoff : std::min(std::pow(2.0, attempt_), MaxBackoff);
  nextAttempt_ = Clock::RealTime() + pause;
}

void QueltMcpLink::SetStopped(bool stopped) {
  if (std::exchange(stopped_, stopped) != stopped) (*StoppedChanged)(stopped);
}

void QueltMcpLink::Drop() {
  // Release lets go of channel_, so this second reference is needed to close the channel
  // afterwards.
  const Own<WebChannel> channel = channel_;
  Release();
  if (channel) channel->Close();
}

void QueltMcpLink::Release() {
  if (!channel_) return;
  channel_ = nullptr;
  online_ = waitingForHello_ = canStop_ = false;
  sentRoom_.clear();
  sentPresence_.reset();
  applier_->Reset();
  (*AgentActivity)(false, "");
}

}  // namespace Quelt::Mcp
