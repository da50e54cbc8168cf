/*
 * Tells whom a run is for and which device leads it, from the fields of the run and the people in
 * the room now. Nothing is remembered here, so the answers change as people come and go.
 */
#include "app/activity/quizzes/QuizRunState.h"

#include "app/activity/players/QueltPlayers.h"
#include "app/network/Multiplayer.h"
#include "base/data/Hash.h"

namespace Quelt::Creator {

using Net = QueltCreatorNet;

std::string QuizRunState::Item() const {
  return index >= 0 && index < Questions() ? (*order)[static_cast<size_t>(index)] : std::string();
}

uint32_t QuizRunState::SeedOf(const std::string& question) const { return Hash::OfText(run + "/" + question); }

static bool Started(const QuizRunState& run, const RoomPlayer* player) {
  // Without the check for an empty account, everyone without one would match a run that has none.
  return player->actor == run.runner || (!run.by.empty() && player->userId == run.by);
}

bool QuizRunState::IsFor(const RoomPlayer* player) const {
  if (!player) return !Net::Online();
  // The role that people have now decides until latecomers are shut out and `to` is filled; from
  // then on that list does.
  if (!role.value_or("").empty() && (lateJoin || !to)) return QueltPlayers::RoleOf(player) == *role;
  if (!to) return !(led && Started(*this, player)) && !(learnersOnly && QueltPlayers::IsHost(player));
  if (std::ranges::count(*to, player->actor)) return true;
  return !player->userId.empty() && std::ranges::count(people, player->userId);  // back, under another number
}

static bool LeadsHere(const RoomPlayer* player) { return QueltPlayers::HostsHere(player); }

const RoomPlayer* QuizRunState::Runner() const {
  const RoomPlayer* host = nullptr;
  for (const RoomPlayer* player : Net::EveryoneNow()) {
    if (Net::IsAway(player) || !LeadsHere(player)) continue;
    // Whoever started it wins at once, wherever they stand in the list; else the first host who
    // isn't away.
    if (Started(*this, player)) return player;
    if (!host) host = player;
  }
  return host;
}

bool QuizRunState::IsLed() const { return !Net::Online() || std::ranges::any_of(Net::EveryoneNow(), &LeadsHere); }

bool QuizRunState::IsMine() const { return !Net::Online() || Runner() == Net::Me(); }

int64_t QuizRunState::ServerMs() { return static_cast<int64_t>(Multiplayer::Client().Seconds() * 1000); }

}  // namespace Quelt::Creator
