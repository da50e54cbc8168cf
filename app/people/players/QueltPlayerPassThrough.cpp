/*
 * Keeps the solid colliders of the person who plays here from bumping into those of the others.
 * One component collects both sides at intervals and makes each own collider ignore each of
 * theirs.
 */
#include "app/people/players/QueltPlayerPassThrough.h"

#include "app/interface/kit/QueltParts.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"

void QueltPlayerPassThrough::Boot() { Scenes::Kept().Add("QueltPlayerPassThrough").Add<QueltPlayerPassThrough>(); }

void QueltPlayerPassThrough::AddSolid(const Node& from, std::vector<Collider*>& into) {
  for (Collider* collider : Quelt::UI::QueltParts::Colliders(&from)) {
    if (!collider->trigger() && collider->ActiveAndEnabled()) into.push_back(collider);
  }
}

void QueltPlayerPassThrough::OnLateFrame() {
  if (Clock::RealTime() < next_) return;
  next_ = Clock::RealTime() + Every;
  PlayerNetworkSetup* player = PlayerNetworkSetup::Instance.Get();
  if (!player) return;
  mine_->clear();
  theirs_->clear();
  AddSolid(player->node(), *mine_);
  for (const auto& other : PlayerNetworkSetup::Live.Get()) {
    if (other && !(other == player)) AddSolid(other->node(), *theirs_);
  }
  // Done anew each round, since people who join or change their avatar may bring colliders that no
  // pair covers yet.
  for (Collider* own : *mine_) {
    for (Collider* other : *theirs_) own->Ignore(*other);
  }
}
