/*
 * Brings people to an area that is called by name. The call is kept by the room and reaches each
 * device, where Go waits until there is a body to move and BringMe sets it down. Nobody hands out
 * the places: each device computes the same list and takes the entry at its own person's position
 * among everyone.
 */
#include "app/room/places/PlayersPositionChanger.h"

#include "app/network/FixedViews.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "app/people/headset/QueltXRRig.h"
#include "app/people/moving/FreeFloor.h"
#include "app/people/moving/PlayerMovement.h"
#include "engine/scene/Waits.h"

using Quelt::Creator::QueltCreatorNet;

void PlayersPositionChanger::OnCreate() {
  RoomView& view = node().Need<NetView>().view();
  view.TakeFixed(FixedViews::Gathering);
  view.calls.Add("RPC_ChangeSpawnPosition", this, &PlayersPositionChanger::RPC_ChangeSpawnPosition);
}

void PlayersPositionChanger::ChangePlayerPosition(const std::string& sceneName) {
  node().Get<NetView>()->Keep("RPC_ChangeSpawnPosition", sceneName);
}

void PlayersPositionChanger::RPC_ChangeSpawnPosition(const std::string& sceneName) {
  wanted_ = sceneName;
  // One waiting Go is enough, as it reads wanted_ at its end: "inside" followed by "outside"
  // during the wait leads outside.
  if (!std::exchange(going_, true)) Go().Forget();
}

Task<> PlayersPositionChanger::Go() {
  constexpr float AskAgain = 0.5f;
  // Newcomers have no body yet.
  while (!Ended() && !PlayerMovement::Instance()) co_await RealSeconds(AskAgain);
  if (Ended()) co_return;
  // Cleared before the move, so that a call that comes during BringMe starts a Go of its own.
  going_ = false;
  const auto area = std::ranges::find(scenesSpawnPoints, wanted_, &PositionChanger::sceneName);
  if (area != scenesSpawnPoints.end()) co_await BringMe(area->spawnPositionsParent);
}

Task<> PlayersPositionChanger::BringMe(Ref<Node> area) {
  constexpr float Settled = 0.6f;
  if (!area || area->children().empty()) co_return;
  const Vector3 feet = MyPlace(*area);
  PlayerMovement::Stand(feet, area->children().front()->rotation().ToEuler().y);
  // Somebody may have stayed there, or come at the same time. By now one sees them.
  co_await RealSeconds(Settled);
  PlayerNetworkSetup* me = PlayerNetworkSetup::Instance.Get();
  // Whoever has walked on in the meantime, by 0.1 metres or more, is left where they are.
  if (area && me && !QueltXRRig::Current.Get() && Distance(me->node().position(), feet) < 0.1f) me->StepAside();
}

Vector3 PlayersPositionChanger::MyPlace(const Node& area) {
  const std::vector<RoomPlayer*> everyone = QueltCreatorNet::Everyone();
  const auto me = std::ranges::find(everyone, QueltCreatorNet::Me());
  const auto mine = static_cast<size_t>(me == everyone.end() ? 0 : me - everyone.begin());
  const std::vector<Vector3> places = Places(area, mine + 1);
  // With more people than places it starts over: of 10 places, the person at index 12 gets number
  // 2. BringMe has made sure that there is at least one.
  return places[mine % places.size()];
}

// The count just ends the search and never changes the order, so place 3 is the same whether 4 or
// 20 are asked for. The devices depend on this, as each asks for its own index plus one.
std::vector<Vector3> PlayersPositionChanger::Places(const Node& area, size_t count) {
  constexpr float Apart = 1.1f;  // metres
  constexpr int Ways = 8, Rings = 4;
  std::vector<Vector3> places;
  const auto taken = [&](Vector3 place) {
    // Nearer than 0.88 metres counts as taken. Neighbours on the first ring are 45 degrees and so
    // 0.84 metres apart: around a single spot on open, level floor, 0, 90, 180 and 270 degrees are
    // used.
    return std::ranges::any_of(places, [&](Vector3 one) { return Distance(one, place) < Apart * 0.8f; });
  };
  for (const Node* spot : area.children()) places.push_back(spot->position());
  // Rings are drawn around the area's own spots, not around places that were added since.
  const size_t own = places.size();
  for (int ring = 1; ring <= Rings; ++ring) {
    for (size_t spot = 0; spot < own; ++spot) {
      for (int way = 0; way < Ways * ring && places.size() < count; ++way) {
        const Vector3 out =
            Quaternion::Around(Up, 360.0f / static_cast<float>(Ways * ring) * static_cast<float>(way)) * Forward;
        const float far = Apart * static_cast<float>(ring);
        if (taken(places[spot] + out * far)) continue;
        const auto floor = FreeFloor::At(places[spot] + out * far);
        // People called onto the terrace must not end up in the room behind it, nor behind its open door.
        if (floor && FreeFloor::OpenBetween(places[spot], *floor) &&
            FreeFloor::UnderRoof(places[spot]) == FreeFloor::UnderRoof(*floor))
          places.push_back(*floor);
      }
    }
  }
  return places;
}
