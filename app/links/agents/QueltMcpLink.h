#pragma once
#include "base/Event.h"
#include "base/Only.h"
#include "base/PerRun.h"
#include "base/data/Json.h"
#include "engine/scene/Component.h"
#include "rooms/web/WebChannel.h"

namespace Quelt::Mcp {

class QueltMcpApplier;

// The line to the service for agents. As long as somebody is signed in, it tells the service in which room they are,
// and brings what agents change and ask there to the applier.
class QueltMcpLink final : public Component {
 public:
  static constexpr double PingEvery = 25, SilenceLimit = 40, MaxBackoff = 30;  // seconds
  static constexpr int SignedOutCode = 4001, StopMinutes = 15;
  static inline Only<QueltMcpLink> instance;
  static inline PerRun<Event<bool, const std::string&>> AgentActivity;  // it works, or no longer; and its name
  static inline PerRun<Event<bool>> StoppedChanged;

  static bool CanStop() { return instance && instance->canStop_; }  // this user may stop agents in this room
  static bool Stopped() { return instance && instance->stopped_; }
  static std::string BaseUrl();  // "https://127.0.0.1:44343/agents"; empty without a backend
  static bool SignedIn();

  static void Boot();
  static void Send(const Json& message);  // dropped while the line is down
  static void PressStop() { Send({{"type", "stop"}, {"minutes", StopMinutes}}); }
  static void PressResume() { Send({{"type", "resume"}}); }
  QueltMcpApplier& applier() const { return *applier_; }

  void OnCreate() override;
  void OnFrame() override;
  void OnDestroy() override { Drop(); }

 private:
  struct Room {
    std::string name;  // empty: no room of a saved scene, or it isn't built yet
    int scene = 0;
  };
  static Room CurrentRoom();
  static const std::string& CatalogHash();
  void Connect(double now);
  void KeepAlive(double now);
  void TellPresence();
  void FollowRoom();
  void LeaveRoom();

  void OnOpened();
  void OnMessage(const std::string& text);
  void OnHello(const Json& reply);
  void OnClosed(int code);
  void SetStopped(bool stopped);
  void RetryLater(int code);
  void Release();
  void Drop();

  Own<WebChannel> channel_;
  Own<QueltMcpApplier> applier_;
  bool online_ = false, waitingForHello_ = false, canStop_ = false, stopped_ = false, sentMaster_ = false;
  std::string sentRoom_, refusedRoom_, sentToken_;
  struct Presence {
    std::string device, title;
    int scene;
  };
  std::optional<Presence> sentPresence_;
  int attempt_ = 0;
  double nextAttempt_ = 0, lastHeard_ = 0, lastPing_ = 0;
};

}  // namespace Quelt::Mcp
