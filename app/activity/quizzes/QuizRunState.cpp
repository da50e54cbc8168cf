#include "app/activity/quizzes/QuizRunState.h"

#include "app/activity/players/QueltPlayers.h"
#include "app/network/Multiplayer.h"

namespace Quelt::Creator {

using Net = QueltCreatorNet;

std::string QuizRunState::Item() const {
  return index >= 0 && index < Questions() ? (*order)[static_cast<size_t>(index)] : std::string();
}

bool QuizRunState::IsFor(const RoomPlayer* player) const {
  if (!player) return !Net::Online();
  if (!role.value_or("").empty()) return QueltPlayers::RoleOf(player) == *role;
  if (!to) return true;
  if (std::ranges::count(*to, player->actor)) return true;
  return !player->userId.empty() && std::ranges::count(people, player->userId);  // back, under another number
}

static bool Hosts(const RoomPlayer* player) { return QueltPlayers::HostsHere(player); }

const RoomPlayer* QuizRunState::Runner() const {
  const RoomPlayer *starter = nullptr, *host = nullptr, *decider = nullptr;
  for (const RoomPlayer* player : Net::EveryoneNow()) {
    if (Net::IsAway(player)) continue;
    if (!starter && (player->actor == runner || (!by.empty() && player->userId == by))) starter = player;
    if (!host && Hosts(player)) host = player;
    if (Net::IsDecider(player)) decider = player;
  }
  if (starter && (!host || Hosts(starter))) return starter;
  return host ? host : decider;
}

bool QuizRunState::IsLed() const {
  const RoomPlayer* runner = Runner();
  return !Net::Online() || (runner && Hosts(runner));
}

bool QuizRunState::IsMine() const { return !Net::Online() || Runner() == Net::Me(); }

int64_t QuizRunState::ServerMs() { return static_cast<int64_t>(Multiplayer::Client().Seconds() * 1000); }

}  // namespace Quelt::Creator
