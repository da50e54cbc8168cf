/*
 * Lets a walker through a collider marked with LetsPast after half a second of pushing without
 * getting on. OnBump measures that time, has the walker ignore the collider and wakes the
 * component; OnFrame ends this once the two are apart, and rests when none is left.
 */
#include "app/people/moving/SqueezePast.h"

#include "engine/scene/Clock.h"

void SqueezePast::OnStart() {
  walker_ = Ref<Mover>(node().Get<Mover>());
  if (walker_) walker_->bumped.Listen(this, &SqueezePast::OnBump);
}

void SqueezePast::OnBump(const Mover::Bump& bump) {
  constexpr float Stuck = 0.4f, Floor = 0.7f;    // metres per second; of a normal
  constexpr double Patience = 0.5, Pause = 0.1;  // seconds
  const Vector3 moves = walker_->velocity();
  if (std::abs(bump.normal.y) > Floor || std::hypot(moves.x, moves.z) > Stuck) return;
  const double now = Clock::Time();
  // A gap between bumps of more than 0.1 seconds plus one frame starts the wait anew.
  if (now - std::exchange(heldAt_, now) > Pause + Clock::Delta()) heldSince_ = now;  // a picture may take long
  if (now - heldSince_ < Patience || !bump.collider.node().Get<LetsPast>()) return;
  walker_->Ignore(bump.collider);
  past_.emplace_back(bump.collider);
  Wake();
}

void SqueezePast::OnFrame() {
  constexpr float Clear = 0.1f;  // metres
  std::erase_if(past_, [this](const Ref<Collider>& one) {
    const Bounds near = one ? one->bounds() : Bounds();
    if (one && walker_ && walker_->bounds().Meets({near.min - One * Clear, near.max + One * Clear})) return false;
    if (one && walker_) walker_->Ignore(*one, false);
    return true;
  });
  if (past_.empty()) Rest();
}
