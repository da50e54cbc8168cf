#include "app/people/players/OwnBodyHide.h"

#include "app/people/avatars/QueltBlobShadow.h"
#include "app/people/players/PlayerNetworkSetup.h"

// Their own name may be hidden anyway: then that isn't ours to end.
OwnBodyHide::OwnBodyHide() {
  const PlayerNetworkSetup* me = PlayerNetworkSetup::Instance.Get();
  if (!me) return;
  auto* name = me->avatarUI ? me->avatarUI->Get<QueltTagFacing>() : nullptr;
  if (name && !name->HiddenForMe()) {
    name_ = name;
    name->SetHiddenForMe(true);
  }
  if (const auto* shade = me->node().Below<QueltBlobShadow>()) {  // of nobody, it would be a stain
    for (Renderer* part : shade->node().AllBelow<Renderer>()) parts_.emplace_back(*part);
  }
  if (!me->model()) return;
  for (Renderer* part : me->model()->AllBelow<Renderer>()) parts_.emplace_back(*part);
}
