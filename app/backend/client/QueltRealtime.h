#pragma once
#include "base/Event.h"
#include "base/Only.h"
#include "base/PerRun.h"
#include "base/data/Record.h"
#include "engine/scene/Component.h"
#include "rooms/web/WebChannel.h"

namespace Quelt::Realtime {

enum class RealtimeState { Offline, Connecting, Online };

// The line on which the backend tells this device at once what concerns who is signed in. It comes back by itself:
//
//   QueltRealtime::On<PresenceEventData>("friend_online", this, &QueltPresence::CameOnline);
class QueltRealtime final : public Component {
 public:
  static constexpr double ReadyTimeout = 12, PingEvery = 25, SilenceLimit = 35, WakeAnswer = 10, SleepGap = 5,
                          MaxBackoff = 30, StableAfter = 60;  // seconds
  static constexpr int SignedOutCode = 4001, ReplacedCode = 4002;
  static inline Only<QueltRealtime> Instance;
  static inline PerRun<Event<RealtimeState>> StateChanged;
  static inline PerRun<Event<>> Connected;  // also each time it has come back
  static inline PerRun<Event<const std::string&, const Json&>> MessageReceived;

  static RealtimeState State() { return Instance ? Instance->state_ : RealtimeState::Offline; }
  static bool IsOnline() { return State() == RealtimeState::Online; }
  static int UserId() { return Instance ? Instance->userId_ : 0; }  // the account's; 0 while it isn't online
  static const std::string& SignedIn();                             // the key of who is signed in, or nothing

  template <class T, class Listener>
  static void On(std::string event, Listener* listener, void (Listener::*handler)(const T&)) {
    MessageReceived->Listen(Action<const std::string&, const Json&>(
        listener, [listener, handler, event = std::move(event)](const std::string& name, const Json& data) {
          if (name != event) return;
          Reading<T> read = Record::Read<T>(data, Record::Blocks);
          if (read) return (listener->*handler)(*read);
          Log::Warning("[Realtime] \"" + event + "\" did not read: " + read.why);
        }));
  }

  void OnCreate() override;
  void OnFrame() override;
  void OnDestroy() override { Drop(); }

 private:
  void Connect(double now);
  void Opened();
  void Heard(const std::string& text);
  void Closed(int code);
  void Wake(double now);
  void Ping(double now);
  void Fail(const std::string& why);
  void Drop();
  void SetState(RealtimeState state);
  void RetryLater();
  void OnFocus(bool focused);
  void OnPause(bool paused);

  RealtimeState state_ = RealtimeState::Offline;
  int userId_ = 0, attempt_ = 0;
  std::string key_;  // for which it is connected, or connecting
  Own<WebChannel> channel_;
  double nextAttempt_ = 0, deadline_ = 0, lastHeard_ = 0, lastPing_ = 0, onlineSince_ = 0, lastFrame_ = 0;
  bool held_ = false;       // until the user comes back to the program, or signs in again
  bool signedOut_ = false;  // as the service says
};

}  // namespace Quelt::Realtime
