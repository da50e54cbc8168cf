#pragma once
#include <chrono>

#include "base/AnyOf.h"
#include "base/PerRun.h"
#include "base/Task.h"
#include "engine/scene/Component.h"
#include "rooms/Cause.h"
#include "rooms/web/WebRequest.h"

// Connects to the rooms. Our backend gives a ticket to those who are signed in; the rooms ask the backend about it.
class QueltPhotonAuth final : public Component {
 public:
  static constexpr std::chrono::hours RenewBefore{1}, AssumedLifetime{11};
  static constexpr std::array<float, 3> FetchWaits{0, 2, 5};  // seconds before each try
  static void Bootstrap();
  static void Connect();
  static const std::string& Ticket();                       // empty while there is none
  static void Forget();                                     // the ticket: somebody signed out, or it was refused
  static void LoginExpired();                               // the backend says so
  static inline PerRun<Event<const std::string&>> Refused;  // with a text for people
  static inline PerRun<Event<>> signOut;                    // somebody must sign in again
  static std::string Platform();

  void OnEnable() override;
  void OnDisable() override;

 private:
  static QueltPhotonAuth& Host();
  void Begin();
  Routine FetchTicketThenConnect();
  void ConnectWithTicket();
  void SessionExpired();
  Routine AskToSignIn();
  void Say(const std::string& bodyKey, const std::string& detail);
  void OnConnected() { refusals_ = 0; }
  void OnRefused(const std::string& message);
  void OnDisconnected(Cause cause);
  void OnVoiceConnected() { voiceFailed_ = false; }
  void OnVoiceRefused(const std::string& message);
  void OnVoiceEnded(Cause cause);

  bool fetching_ = false, wanted_ = false, retry_ = false;
  bool expired_ = false;      // and nobody has read it yet
  bool voiceFailed_ = false;  // and that was said
  int refusals_ = 0;
};

// Turns what goes wrong with the rooms into one dialog.
class QueltConnectionTrouble {
 public:
  static bool Expected(Cause cause) {
    return cause == Cause::None || cause == Cause::ClientLogic || cause == Cause::ApplicationQuit;
  }
  static void BackToMenu(const std::string& titleKey, const std::string& bodyKey, std::string_view detail,
                         bool offerReconnect);
  static inline PerRun<AnyOf<>> entering;      // somebody is on the way into a room
  static inline PerRun<Event<>> leaveLoading;  // and must not go on
};
