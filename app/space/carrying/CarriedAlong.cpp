/*
 * Moves riders with a thing by keeping each one's pose in that thing's space. Take records them
 * and asks for ownership, Follow places those we have authority over, and LetGo releases what
 * Follow had held.
 */
#include "app/space/carrying/CarriedAlong.h"

#include "app/network/poses/QueltNetworkTransform.h"
#include "app/space/carrying/CarryRules.h"
#include "app/space/elements/NetworkGrabbing.h"

void CarriedAlong::Take(const Node& thing) {
  LetGo();
  std::vector<Node*> found;
  (*CarryRules::Riders)(thing, found);
  // Undoing the thing's turn makes the offset local: unturned at x = 1, with a rider at x = 3, it
  // keeps 2.
  const Quaternion back = thing.rotation().Inverse();
  for (Node* node : found) {
    const auto* pose = node->Get<QueltNetworkTransform>();
    // Skips what somebody else is holding.
    if (!pose || (pose->IsHeld() && !pose->HasAuthority())) continue;
    riders_.push_back({Ref<Node>(*node), back * (node->position() - thing.position()), back * node->rotation()});
    if (auto* hands = node->Get<NetworkGrabbing>()) hands->TransferOwnership();
  }
}

// The room may give them to us a moment later than the thing.
void CarriedAlong::Follow(const Node& thing) {
  for (Rider& rider : riders_) {
    auto* pose = rider.node ? rider.node->Get<QueltNetworkTransform>() : nullptr;
    if (!pose || !pose->HasAuthority()) continue;
    // Only the first time with authority; afterwards just the pose is set.
    if (!std::exchange(rider.held, true)) {
      pose->MarkDisplaced();
      pose->SetHeld(true);
    }
    rider.node->SetPosition(thing.position() + thing.rotation() * rider.place);
    rider.node->SetRotation(thing.rotation() * rider.turn);
  }
}

void CarriedAlong::LetGo() {
  // The list is emptied first, so no rider is released twice.
  for (const Rider& rider : std::exchange(riders_, {})) {
    auto* pose = rider.node && rider.held ? rider.node->Get<QueltNetworkTransform>() : nullptr;
    if (pose && pose->HasAuthority()) pose->SetHeld(false);
  }
}

bool CarriedAlong::Has(const Node& part) const {
  return std::ranges::any_of(riders_, [&](const Rider& rider) { return rider.node && part.IsBelow(*rider.node); });
}
