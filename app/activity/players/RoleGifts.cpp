#include "app/activity/players/RoleGifts.h"

#include <set>

#include "app/activity/players/QueltPlayers.h"
#include "app/backend/session/PersonMemory.h"
#include "app/making/hub/QueltSessions.h"
#include "app/network/hub/PlayValues.h"
#include "base/PerRoom.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Waits.h"

namespace Quelt::Creator {

namespace {

PerRoom<std::set<std::string>> given;  // where there is no session

std::string KeyOf(const std::string& role) { return "quelt.roleGifts." + QueltSessions::Current() + "." + role; }

}  // namespace

void RoleGifts::Boot() {
  QueltPlayers::RoleChanged->Listen(
      Action<RoomPlayer*, const std::string&>([](RoomPlayer* who, const std::string& role) {
        if ((!who || who == QueltCreatorNet::Me()) && !role.empty()) HandOut(role).Forget();
      }));
  PlayValues::PersonForgets->Listen(Action<>([] {
    for (const RoleDef& role : QueltPlayers::Setup().roles) PersonMemory::SetInt(KeyOf(role.id), 0);
  }));
}

Task<> RoleGifts::HandOut(std::string id) {
  // The session may just be opening.
  constexpr float Patience = 10;
  for (const double until = Clock::RealTime() + Patience;
       QueltCreatorNet::Online() && QueltSessions::Current().empty() && Clock::RealTime() < until;)
    co_await NextFrame();
  const RoleDef* role = QueltPlayers::Setup().Role(id);
  if (!role || QueltPlayers::RoleOf() != id) co_return;
  const bool noSession = QueltSessions::Current().empty();
  if (noSession ? !given->insert(id).second : PersonMemory::Int(KeyOf(id)) != 0) co_return;
  if (!noSession) PersonMemory::SetInt(KeyOf(id), 1);
  for (const Give give : *givers_) give(*role);
}

}  // namespace Quelt::Creator
