#include "engine/interface/canvas/PointerRest.h"

#include "engine/scene/Clock.h"

void PointerRest::Watch(bool atOnce) {
  constexpr double Pause = 0.1;  // seconds between two looks
  const double now = Clock::RealTime();
  if (lookedAt_ >= 0 && now < lookedAt_ + Pause && !atOnce) return;
  const double before = std::exchange(lookedAt_, now);
  Node* there = Events::Find<ClickHandler>(Hits::First(at).node.Get());
  constexpr int Rebuilt = 3;  // looks; what stays away longer comes anew
  if (!there) return void(++awayFor_);
  if (std::exchange(awayFor_, 0) > Rebuilt) thing_.reset();
  if (thing_ && !thing_->IsAnother(*there)) return;
  thing_ = PressedThing::Of(*there);
  if (before >= 0 && now > since) cameAt_ = std::max(before, now - Pause);  // nobody saw it during a slow frame
}
