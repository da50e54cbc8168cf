/*
 * Moves the bodies of other players onto the places they claim, after their usual movement in the
 * frame. For each loaded player it reads the claim and the animator's status, fades a weight in or
 * out, and places the body so that its hips meet the place. What it remembers of each player lives
 * in seen_ under the node's id.
 */
#include "app/activity/seats/SeatRemotePose.h"

#include "app/activity/seats/QueltSeat.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "content/motions/BodyPlans.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"

namespace Quelt::Creator {

namespace {
constexpr float Fade = 0.3f, Settles = 0.6f;  // seconds
const int32_t StatusId = ParameterId("Status");
}  // namespace

void SeatRemotePose::Boot() { Scenes::Kept().Add("QueltSeatRemotePose").Add<SeatRemotePose>(); }

void SeatRemotePose::OnLateFrame() {
  if (!SeatPlaces::Any() && seen_.empty()) return;
  const float time = Clock::Delta();
  for (const Ref<PlayerNetworkSetup>& player : *PlayerNetworkSetup::Live) {
    if (player && !player->mine && player->avatarLoaded && player->owner())
      Follow(*player, seen_[player->node().id()], time);
  }
  if (seen_.size() <= PlayerNetworkSetup::Live->size()) return;
  // Runs only when more are remembered than are live, and drops those whose animator is gone.
  std::erase_if(seen_, [](const auto& one) { return !one.second.animator; });
}

void SeatRemotePose::Follow(PlayerNetworkSetup& player, Seen& seen, float time) {
  Node& body = player.node();
  if (!seen.animator) seen.animator = body.Below<Animator>();
  if (!seen.animator || !seen.animator->IsHuman()) return;
  // Another body has other proportions, so the hips measured on the old one no longer count.
  if (std::exchange(seen.body, seen.animator->body().Get()) != seen.animator->body().Get()) seen.hips.reset();
  const Node* hips = seen.animator->Bone(HumanBone::Hips);
  if (!hips) return;
  const SeatPlaces::Place place = SeatPlaces::Parse(QueltCreatorNet::Info(player.owner(), SeatPlaces::InfoKey));
  const bool seated = place.seat && seen.animator->GetInt(StatusId) == BodyPlans::SeatHeld;
  seen.weight = std::clamp(seen.weight + (seated ? time : -time) / Fade, 0.0f, 1.0f);
  seen.seatedFor = seated ? seen.seatedFor + time : 0;
  if (seen.weight <= 0) return seen.hips.reset();
  // The claim is gone while the weight still fades: there is no place to hold the body to.
  if (!place.seat) return;
  // Measured afresh while the body is still sitting down, then kept, so that idle motion of the
  // hips doesn't shift the whole body.
  if (!seen.hips || seen.seatedFor < Settles)
    seen.hips = body.rotation().Inverse() * (hips->position() - body.position());
  const Quaternion turn = Slerp(body.rotation(), place.seat->PlaceTurn(place.place), seen.weight);
  const Vector3 feet = place.seat->PlacePoint(place.place) - turn * *seen.hips;
  body.SetRotation(turn);
  body.SetPosition(Lerp(body.position(), feet, SmoothStep(0, 1, seen.weight)));
}

}  // namespace Quelt::Creator
