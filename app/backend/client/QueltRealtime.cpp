/*
 * Keeps one socket to the backend open while somebody is signed in, and passes its messages on as
 * events. OnFrame drives it: it pumps the channel, starts afresh when the key has changed, then
 * checks the limits of the current state. Connect opens the channel, Opened sends the key, and the
 * "connected" message read by Heard makes the state Online. Each loss passes through Drop, after
 * which RetryLater sets the next attempt, unless held_ forbids one.
 */
#include "app/backend/client/QueltRealtime.h"

#include "app/backend/client/Online.h"
#include "app/backend/session/UserData.h"
#include "base/Log.h"
#include "base/Random.h"
#include "engine/scene/Application.h"
#include "engine/scene/Clock.h"

namespace Quelt::Realtime {

const std::string& QueltRealtime::SignedIn() {
  // Lets a reference be returned when there is no user. The other reference points into the user's
  // own token, so OnFrame keeps a copy in key_.
  static const std::string nobody;
  const UserData* user = UserData::Instance.Get();
  return user && user->isLoggedIn ? user->token : nobody;
}

void QueltRealtime::OnCreate() {
  Instance = this;
  Application::Now().focusChanged.Listen(this, &QueltRealtime::OnFocus);
  Application::Now().pauseChanged.Listen(this, &QueltRealtime::OnPause);
}

void QueltRealtime::OnFrame() {
  const double now = Clock::RealTime(), before = std::exchange(lastFrame_, now);
  // The local owner keeps the channel alive during Pump, even if a handler calls Drop and empties
  // channel_.
  if (const Own<WebChannel> channel = channel_) channel->Pump();
  // Signing in, signing out and a new token all end here. With a key, the state is now Offline and
  // the attempt due, so the switch below connects in this same frame.
  if (const std::string& key = SignedIn(); key != key_) {
    key_ = key;
    Drop();
    attempt_ = 0;
    held_ = false;
    nextAttempt_ = now;
  }
  if (key_.empty()) return;
  // Must come before the silence check, which would otherwise end the connection right after a
  // sleep of over 35 seconds, before a ping could be answered.
  if (before > 0 && now - before > SleepGap) Wake(now);
  switch (state_) {
    case RealtimeState::Online:
      if (now - lastHeard_ > SilenceLimit) return Fail("silent for too long");
      if (now - lastPing_ >= PingEvery) Ping(now);
      // A connection that breaks within a minute doesn't reset the count, so waits keep growing
      // when the line comes and goes.
      if (now - onlineSince_ > StableAfter) attempt_ = 0;
      return;
    case RealtimeState::Connecting:
      // The deadline runs until the "connected" message, so it covers the sign-in as well as the
      // opening of the socket.
      if (now >= deadline_) Fail("no answer");
      return;
    case RealtimeState::Offline:
      if (!held_ && now >= nextAttempt_) Connect(now);
      return;
  }
}

void QueltRealtime::Connect(double now) {
  const std::string& address = Online::Backend().address;  // "https://127.0.0.1:44343"
  if (!address.starts_with("http")) {
    nextAttempt_ = now + SleepGap;
    return;
  }
  signedOut_ = false;
  deadline_ = now + ReadyTimeout;
  channel_ = Make<WebChannel>(Online::Way());
  channel_->Opened.Listen(this, &QueltRealtime::Opened);
  channel_->Message.Listen(this, &QueltRealtime::Heard);
  channel_->Closed.Listen(this, &QueltRealtime::Closed);
  SetState(RealtimeState::Connecting);
  if (!channel_->Open("ws" + address.substr(4) + "/ws", {{"Authorization", "Bearer " + key_}})) {
    held_ = true;
    Drop();
    Log::Warning("[Realtime] Not connecting: " + address + " is no address.");
  }
}

void QueltRealtime::Opened() {
  lastHeard_ = Clock::RealTime();
  channel_->Send(WriteJson({{"type", "auth"}, {"token", key_}}));
}

void QueltRealtime::Heard(const std::string& text) {
  // Any text proves that the line is alive, so the time is taken before parsing, even for a
  // message that can't be read.
  const double now = lastHeard_ = Clock::RealTime();
  const Reading<Json> message = ReadJson(text);
  if (!message || !message->is_object()) return;
  const std::string event = TextOf(*message, "event");
  const Json& data = PartOf(*message, "data");
  if (event == "connected") {
    if (IsOnline()) return;
    lastPing_ = onlineSince_ = now;
    // Set before the state changes, so that listeners to StateChanged and Connected already find
    // the account's id.
    userId_ = Record::Read<int>(PartOf(data, "userId")).OrDefault();
    return SetState(RealtimeState::Online);
  }
  if (event == "error") {
    // Only noted here; Closed reads it and then holds back instead of trying again.
    signedOut_ = TextOf(data, "reason") == "signed_out";
    return Log::Warning("[Realtime] The server refused the connection (" + TextOf(data, "reason") + ").");
  }
  if (!event.empty() && event != "pong" && IsOnline()) (*MessageReceived)(event, data);
}

void QueltRealtime::Closed(int code) {
  // Has to be read before Drop, which sets the state to Offline.
  const bool wasOnline = IsOnline();
  Drop();
  held_ = code == SignedOutCode || code == ReplacedCode || signedOut_;
  if (held_)
    return Log::Warning(code == ReplacedCode ? "[Realtime] Too many connections for this account; this one waits."
                                             : "[Realtime] Signed out by the server; waiting for a new sign-in.");
  if (wasOnline) Log::Info("[Realtime] Connection lost (" + std::to_string(code) + ").");
  RetryLater();
}

void QueltRealtime::Ping(double now) {
  lastPing_ = now;
  channel_->Send(R"({"type":"ping"})");
}

// The device slept: the line may be dead without a word.
void QueltRealtime::Wake(double now) {
  if (state_ == RealtimeState::Connecting) deadline_ = now + ReadyTimeout;
  if (state_ == RealtimeState::Offline) nextAttempt_ = std::min(nextAttempt_, now);
  if (state_ != RealtimeState::Online) return;
  // Pretends that the last sign of life was 25 seconds ago: of the 35 allowed, 10 remain for an
  // answer to the ping.
  lastHeard_ = now - (SilenceLimit - WakeAnswer);
  Ping(now);
}

void QueltRealtime::Fail(const std::string& why) {
  Log::Info("[Realtime] Reconnecting: " + why + ".");
  Drop();
  RetryLater();
}

void QueltRealtime::RetryLater() {
  // Waits of 1, 2, 4, 8, 16 and then 30 seconds, each times 0.7 to 1.3, so that many devices don't
  // return at the same moment. The longest is thus about 39 seconds.
  const double wait = std::min(std::pow(2.0, attempt_), MaxBackoff);
  nextAttempt_ = Clock::RealTime() + wait * Random::Shared().Between(0.7f, 1.3f);
  attempt_ = std::min(attempt_ + 1, 8);
}

void QueltRealtime::Drop() {
  // channel_ is emptied before Close, so a Drop called again from within finds nothing left to
  // close.
  if (const Own<WebChannel> last = std::exchange(channel_, nullptr)) last->Close();
  SetState(RealtimeState::Offline);
}

void QueltRealtime::SetState(RealtimeState state) {
  if (std::exchange(state_, state) == state) return;
  if (state == RealtimeState::Offline) userId_ = 0;
  (*StateChanged)(state);
  if (state == RealtimeState::Online) (*Connected)();
}

void QueltRealtime::OnFocus(bool focused) {
  // Coming back to the program also lifts a hold set by the server's sign-out or by too many
  // connections. The next frame then tries at once.
  if (!focused || state_ != RealtimeState::Offline) return;
  held_ = false;
  nextAttempt_ = 0;
}

void QueltRealtime::OnPause(bool paused) {
  if (paused) Drop();
  // The hold lasts as long as the pause; on return it is lifted and the next frame may connect.
  held_ = paused;
  attempt_ = 0;
  nextAttempt_ = 0;
}

}  // namespace Quelt::Realtime
