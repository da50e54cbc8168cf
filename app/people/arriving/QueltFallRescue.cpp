/*
 * Watches how fast the local player's height drops and brings them back to their spawn position
 * after five seconds of falling without a break. Copies of other people remove this component at
 * the start.
 */
#include "app/people/arriving/QueltFallRescue.h"

#include "app/interface/notices/PlayNotice.h"
#include "app/people/arriving/SpawnManager.h"
#include "app/people/headset/QueltXRRig.h"
#include "app/people/moving/PlayerMovement.h"
#include "engine/scene/Clock.h"

void QueltFallRescue::OnStart() {
  auto* player = node().Get<PlayerNetworkSetup>();
  if (!player || !player->mine) return Destroy(*this);
  walker_ = Ref<PlayerMovement>(node().Get<PlayerMovement>());
}

void QueltFallRescue::OnLateFrame() {
  float time = Clock::Delta(), now = node().position().y;
  // A frame without time would divide by zero below.
  if (time <= 0) return;
  std::optional<float> before = std::exchange(height_, now);
  // A drop of 0.03 metres in 0.02 seconds is -1.5 metres a second and counts; a slower frame, or
  // one on the ground, sets the sum back to 0.
  bool falls = before && (now - *before) / time <= -FallingSpeed && InTheAir();
  falling_ = falls ? falling_ + time : 0;
  if (falling_ < FallSeconds) return;
  falling_ = 0;
  BackToStart();
}

bool QueltFallRescue::InTheAir() const {
  if (const QueltXRRig* rig = QueltXRRig::Current.Get(); rig && rig->InRoom()) return !rig->Grounded();
  Mover* mover = node().Get<Mover>();
  return walker_ && walker_->enabled() && mover && mover->enabled() && !mover->onGround();
}

void QueltFallRescue::BackToStart() {
  SpawnManager* spawner = SpawnManager::Instance.Get();
  if (!walker_ || !spawner) return;
  walker_->changeMyPosition(spawner->spawnPosition.position);
  // Forgets the old height, so that the jump back isn't measured as movement.
  height_.reset();
  Quelt::UI::PlayNotice::ShowKey("world.fellBack");
}
