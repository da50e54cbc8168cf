/*
 * Times what roles, teams and outfits cost in a room of 20: asking for them, handing them out,
 * dressing, taking a portrait and refreshing the host's board. Most measures begin with a class
 * that Mila sets up before the learners join; roles are handed out only when a measure starts the
 * session. Where the room fails to fill, or a check doesn't hold, the result is 1e9.
 */
#include <cstdio>

#include "app/activity/players/QueltPlayers.h"
#include "app/activity/players/RoleDesk.h"
#include "app/activity/roles/QueltHostView.h"
#include "app/activity/roles/QueltOutfit.h"
#include "app/network/Multiplayer.h"
#include "app/people/players/QueltAvatarPortrait.h"
#include "app/space/elements/scene/SceneMaker.h"
#include "engine/animation/Animator.h"
#include "tests/bench/Bench.h"
#include "tests/support/app/Learners.h"

using namespace Quelt::Creator;
using Net = QueltCreatorNet;

namespace {

// Mila decides, and a class of 19 comes.
struct LargeClass {
  // Must stand before learners, which is built from it and has to be destroyed first.
  Visitor mila;
  Learners learners{mila};
  bool Come() {
    if (!mila.EnterStudio() || !mila.Appear()) return false;
    // The draft is reset before roles are added, so the setup holds exactly these four roles and
    // two teams.
    Draft<PlayersSetup> draft = QueltPlayers::Edit();
    *draft = PlayersSetup();
    for (const char* id : {"captain", "cook", "pilot", "guide"}) {
      RoleDef role;
      role.id = id;
      role.outfit.accessories = {"hivis", "cap", "lanyard"};
      draft->roles.push_back(role);
    }
    for (const char* id : {"red", "blue"}) draft->teams.push_back({.id = id});
    draft->assign.roles = AssignRules::Auto;
    draft->assign.when = AssignRules::OnStart;
    QueltPlayers::SaveSetup(draft);
    // The learners come only once the saved setup has arrived with its four roles.
    if (!mila.Until([] { return QueltPlayers::Setup().roles.size() == 4; })) return false;
    return learners.Come(19);
  }
  bool Until(const std::function<bool()>& holds) { return learners.Until(holds); }
};

}  // namespace

// 2,500 rounds of four questions each, spread evenly over everyone in the room. The questions may
// not allocate memory: a single allocation in the timed runs spoils the result.
MEASURE("players.ask", "ms") {
  LargeClass here;
  if (!here.Come()) return 1e9;
  QueltPlayers::StartTheSession();
  here.Until([] {
    return std::ranges::none_of(Net::EveryoneNow(), [](auto* one) { return QueltPlayers::RoleOf(one).empty(); });
  });
  here.mila.Until([] { return false; }, 3.5);
  const auto& everyone = Net::EveryoneNow();
  const Audience red{Audience::Kinds::Team, "red"};
  size_t yes = 0;
  // The answers are summed so that the calls have a visible result; a sum of zero means that
  // nobody had a role, a team or the host's rights, and fails the measure.
  const auto ask = [&] {
    for (size_t i = 0; i < 2500; ++i) {
      const RoomPlayer* player = everyone[i % everyone.size()];
      yes += !QueltPlayers::RoleOf(player).empty();
      yes += QueltPlayers::TeamOf(player) == "red";
      yes += QueltPlayers::IsHost(player);
      yes += QueltPlayers::In(red, nullptr, player);
    }
  };
  // One round goes ahead of the count, so that what is allocated only the first time isn't held
  // against the questions.
  ask();
  const size_t allocations = Allocations();
  const double seconds = Quickest(50, ask);
  if (Allocations() != allocations || !yes) {
    std::fprintf(stderr, "%zu allocations\n", Allocations() - allocations);
    return 1e9;
  }
  return seconds * 1000;
}

// The session starts for 20 people: until all see the role and the team of each learner. Hosts are in no team.
MEASURE("players.start", "ms") {
  LargeClass here;
  if (!here.Come()) return 1e9;
  const double start = NetLoop::Now();
  QueltPlayers::StartTheSession();
  const int32_t host = Net::Me()->actor;
  // Looks into the guest's own copy of the room, not Mila's, so the time includes the way over the
  // network.
  const auto sees = [host](const Own<Guest>& guest) {
    return std::ranges::all_of(guest->client->room()->players, [host](const auto& one) {
      return one.first == host ||
             (one.second->properties.Find(RoleDesk::Role) && one.second->properties.Find(RoleDesk::Team));
    });
  };
  if (!here.Until([&] { return std::ranges::all_of(here.learners.guests, sees); })) return 1e9;
  return (NetLoop::Now() - start) * 1000;
}

// Of 20 people who get a role at once, two are dressed in a frame.
MEASURE("players.dress", "ms") {
  LargeClass here;
  if (!here.Come()) return 1e9;
  PlayerNetworkSetup* me = PlayerNetworkSetup::Instance.Get();
  auto worn = Make<WornOutfit>();
  const RoleDef role = QueltPlayers::Setup().roles[0];
  // Seconds to milliseconds is 1,000, and two people make it 2,000.
  return 2000 * Quickest(20, [&] { worn->Wear(role, nullptr, *me->model(), me->node().Below<Animator>()); });
}

// Somebody's face is first seen on the map, in a furnished room whose mirrors have looked at nothing yet.
MEASURE("players.face", "ms") {
  Visitor mila;
  if (!mila.EnterStudio() || !mila.Appear()) return 1e9;
  mila.Run(5);
  return 1000 *
         Quickest(1, [] { QueltAvatarPortrait::Take(PlayerNetworkSetup::Instance.Get(), Color{0, 0, 0, 1}, 96); });
}

// One of 20 people on the board has a new task.
MEASURE("players.board", "ms") {
  LargeClass here;
  if (!here.Come()) return 1e9;
  // Static, because the function added to Lines captures nothing and may still be there after this
  // measure returns.
  static int task = 0;
  QueltHostView::Lines->push_back([](const RoomPlayer& player) {
    return player.actor == 7 ? "Find planet " + std::to_string(task) : std::string("Find Mars");
  });
  QueltHostView::Open();
  here.mila.Run(1);
  return 1000 * Quickest(50, [] {
           // A new number gives player 7 a changed text in each run, while the other lines stay
           // the same.
           ++task;
           QueltHostView::SayWhatTheyDo();
         });
}
