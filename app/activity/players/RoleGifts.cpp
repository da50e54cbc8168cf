#include "app/activity/players/RoleGifts.h"

#include <set>

#include "app/activity/players/QueltPlayers.h"
#include "app/backend/session/PersonMemory.h"
#include "app/making/hub/QueltSessions.h"
#include "base/PerRoom.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Waits.h"

namespace Quelt::Creator {

namespace {

PerRoom<std::set<std::string>> given;  // where there is no session

}  // namespace

void RoleGifts::Boot() {
  QueltPlayers::RoleChanged->Listen(
      Action<RoomPlayer*, const std::string&>([](RoomPlayer* who, const std::string& role) {
        if ((!who || who == QueltCreatorNet::Me()) && !role.empty()) HandOut(role).Forget();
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
  const std::string session = QueltSessions::Current();
  if (session.empty() && !given->insert(id).second) co_return;
  const std::string key = "quelt.roleGifts." + session + "." + id;
  if (!session.empty() && PersonMemory::Int(key)) co_return;
  if (!session.empty()) PersonMemory::SetInt(key, 1);
  for (const Give give : *givers_) give(*role);
}

}  // namespace Quelt::Creator
