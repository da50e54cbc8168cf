#include "app/network/hub/HubRights.h"

#include "app/interface/notices/QueltToasts.h"
#include "base/Log.h"

namespace Quelt::Creator {

using Net = QueltCreatorNet;

namespace {
constexpr const char* Refused = "hub.refused";
}

void HubRights::Refuse(RoomPlayer* by, std::string_view kind) {
  const bool here = by || !Net::Online();
  Log::Warning("[HubRights] " + (here ? Net::NameOf(by) : "Somebody who left") + " may not ask for '" +
               std::string(kind) + "'.");
  if (here) Net::Notice(Refused, std::string(kind), by);
}

// The program shouldn't have offered this to a person who may not do it, nor begun it by itself.
void HubRights::CheckOwn(std::string_view kind, Net::MaySend from) {
  if (from && !from(Net::Me())) Log::Error("[Rights] '" + std::string(kind) + "' is sent by somebody who may not.");
}

void HubRights::Boot() {
  Net::OnNotice(Refused, [](RoomPlayer*, const std::string&) {
    UI::QueltToasts::ShowKey("room.mayNot", UI::ToastKind::Warning);
  });
  Net::KeepUntilHeard(Refused);
}

}  // namespace Quelt::Creator
