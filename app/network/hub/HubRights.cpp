/*
 * Answers refused requests and logs messages that this device shouldn't send. Refuse sends a
 * notice back to the asker, where the handler that Boot registers shows it as a warning. CheckOwn
 * writes to the log and stops nothing.
 */
#include "app/network/hub/HubRights.h"

#include "app/interface/notices/QueltToasts.h"
#include "app/network/Multiplayer.h"
#include "base/Log.h"

namespace Quelt::Creator {

using Net = QueltCreatorNet;

namespace {
constexpr const char* Refused = "hub.refused";
}

void HubRights::Refuse(RoomPlayer* by, std::string_view kind) {
  // No sender means the player here when outside a room, but in a room somebody who has left, whom
  // no answer reaches.
  const bool here = by || !Net::Online();
  Log::Warning("[HubRights] " + (here ? Net::NameOf(by) : "Somebody who left") + " may not ask for '" +
               std::string(kind) + "'.");
  if (here) Net::Notice(Refused, std::string(kind), by);
}

// The program shouldn't have offered this to a person who may not do it, nor begun it by itself.
void HubRights::CheckOwn(uint8_t code, std::string_view kind, Net::MaySend from) {
  if (!from(Net::Me()))
    Log::Error("[Rights] '" + std::string(kind) + "' is sent by somebody who may not.");
  else if (OnlyDecidersMay && Multiplayer::InRoom() && !Multiplayer::Client().IsMaster() && OnlyDecidersMay(code, kind))
    Log::Error("[Rights] '" + std::string(kind) + "' has no row in service/rooms/Rights.cpp that lets others send it.");
}

void HubRights::Boot() {
  Net::OnNotice(
      Refused, [](RoomPlayer*, const std::string&) { UI::QueltToasts::ShowKey("room.mayNot", UI::ToastKind::Warning); },
      &Net::Anybody);
  // The answer waits for an asker whose line is down.
  Net::KeepUntilHeard(Refused);
}

}  // namespace Quelt::Creator
