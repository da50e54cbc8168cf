#pragma once
#include <map>

#include "app/activity/gates/QueltGate.h"
#include "app/activity/gates/TurnstileState.h"
#include "app/network/hub/RoomEntries.h"

namespace Quelt::Creator {

// What the device that decides does for doors and turnstiles: lets people into a turnstile one by one, counts them,
// and closes again what was opened for a while, and keeps doors open for who used up their key.
class GateDesk final : public Component {
 public:
  static constexpr const char *AskPass = "gate.ts.ask", *DonePass = "gate.ts.done", *WithKey = "gate.key";
  static constexpr double LongestPass = 8;  // seconds: then somebody else may go in
  static void Boot();
  void OnCreate() override;
  void OnFrame() override;

 private:
  struct Ask {
    std::string id;
    bool passed = false;
    FIELDS(id, passed)
  };
  void Admit(RoomPlayer* by, const Ask& ask);
  void Done(RoomPlayer* by, const Ask& ask);
  void Unlock(RoomPlayer* by, const Ask& ask);
  static Task<> UnlockOnceKnown(Ref<RoomPlayer> by, std::string id);
  void Left(RoomPlayer& player);
  void BeginCount(const std::string& id);
  void Close(const QueltGate& gate, double now);

  std::map<std::pair<std::string, int>, double> since_;             // turnstile and who is in it
  std::map<std::pair<std::string, std::string>, double> closesAt_;  // gate and account; no account: for everybody
  const Own<RoomEntries<std::string>> turnstiles_ = Make<RoomEntries<std::string>>(std::string(TurnstileState::Key));
  bool changed_ = true;
  double nextLook_ = 0;
};

}  // namespace Quelt::Creator
