/*
 * Hands out what a role begins with, on the device of the person who got it. Boot listens for new
 * roles; HandOut waits for the session, notes the role in the person's values and calls each giver
 * that was added.
 */
#include "app/activity/players/RoleGifts.h"

#include "app/activity/players/QueltPlayers.h"
#include "app/network/hub/QueltSessions.h"
#include "base/Text.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Waits.h"

namespace Quelt::Creator {

using Net = QueltCreatorNet;

namespace {

constexpr const char* GivenKey = "rg";  // of a person: the roles whose gifts they have got

}  // namespace

void RoleGifts::Boot() {
  QueltPlayers::RoleChanged->Listen(
      Action<RoomPlayer*, const std::string&>([](RoomPlayer* who, const std::string& role) {
        if ((!who || who == Net::Me()) && !role.empty()) HandOut(role).Forget();
      }));
}

Task<> RoleGifts::HandOut(std::string id) {
  // The session may just be opening.
  constexpr float Patience = 10;  // seconds
  for (const double until = Clock::RealTime() + Patience;
       Net::Online() && QueltSessions::Current().empty() && Clock::RealTime() < until;)
    co_await NextFrame();
  const RoleDef* role = QueltPlayers::Setup().Role(id);
  // The role may have changed during the wait, so it is checked again before anything is given.
  if (!role || QueltPlayers::RoleOf() != id) co_return;
  std::vector<std::string> given = Text::Split(Net::Info(Net::Me(), GivenKey), ",");
  if (std::ranges::count(given, id)) co_return;
  // Empty entries would otherwise be joined in as stray commas.
  std::erase(given, "");
  given.push_back(id);
  Net::SetInfo(Net::Me(), GivenKey, Text::Join(given, ","));
  for (const Give give : *givers_) give(*role);
}

}  // namespace Quelt::Creator
