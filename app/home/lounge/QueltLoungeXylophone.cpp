/*
 * Turns the movement of a mallet into sound, sparks and a shaking bar: OnStep keeps a smoothed
 * speed, Touches makes it the strength for Ring when a bar is met fast enough, and OnFrame plays
 * out the shake that Ring begins.
 */
#include "app/home/lounge/QueltLoungeXylophone.h"

#include "app/home/lounge/QueltLoungeSounds.h"
#include "engine/physics/Collider.h"
#include "engine/scene/Clock.h"

void QueltLoungeXyloBar::Ring(float strength) {
  // Contacts within 0.06 seconds count as one strike.
  if (Clock::RealTime() - lastRung_ < 0.06) return;
  lastRung_ = Clock::RealTime();
  if (voice) {
    voice->pitch = 1;
    voice->PlayOnce(*QueltLoungeSounds::Note(note), std::clamp(strength + 0.25f, 0.25f, 1.0f));
  }
  if (spark) {
    spark->node().SetPosition(node().position() + Up * 0.03f);
    spark->Emit(6);
  }
  bounce_ = 1;
}

void QueltLoungeXyloBar::OnFrame() {
  if (bounce_ <= 0) return;
  bounce_ = std::max(0.0f, bounce_ - 6 * Clock::Delta());
  node().SetLocalPosition(rest_ - Up * (bounce_ * std::sin(3 * Pi * bounce_) * 0.004f));
}

void QueltLoungeMallet::OnCreate() { node().Need<Contacts>().began.Listen(this, &QueltLoungeMallet::Touches); }

void QueltLoungeMallet::OnStep() {
  const float way = Distance(std::exchange(before_, node().position()), node().position());
  speed_ += (way / Clock::Step() - speed_) * 0.6f;
}

void QueltLoungeMallet::Touches(const Contact& contact) {
  constexpr float Least = 0.2f;
  auto* bar = contact.trigger && !contact.other.Ended() ? contact.other.node().Get<QueltLoungeXyloBar>() : nullptr;
  // At 1.35 metres a second the strength is 1.15 / 2.3 = 0.5; from 2.5 on it is 1.
  if (bar && speed_ > Least) bar->Ring(std::clamp((speed_ - Least) / 2.3f, 0.0f, 1.0f));
}
