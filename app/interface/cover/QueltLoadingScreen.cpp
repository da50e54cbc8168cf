#include "app/interface/cover/QueltLoadingScreen.h"

#include <cmath>

#include "app/interface/kit/LocalizedText.h"
#include "app/interface/kit/QueltMotion.h"
#include "engine/scene/Clock.h"

namespace Quelt::UI {

namespace {
constexpr float Patience = 0.3f, SweepsAfter = 0.8f;  // seconds: most steps without a number are over by then
constexpr float TrailStrength = 0.35f, FarthestBehind = 0.04f;
}  // namespace

// The caller adds more words, if there is more to say.
void QueltLoadingScreen::Restart() {
  if (!fill) return;
  reached_ = 0;
  counting_.reset();
  SetIndeterminate(true);
  LocalizedText::Say(status.Get(), "loading.finishing");
}

void QueltLoadingScreen::SetIndeterminate(bool indeterminate) {
  if (counting_ == !indeterminate) return;
  counting_ = !indeterminate;
  if (progress) progress->SetEnabled(!indeterminate);
  if (sweep) sweep->SetEnabled(indeterminate);
  sweeping_ = 0;
  Sweep(indeterminate && reached_ > 0 ? 0 : 1);
  Fill(indeterminate ? 0.34f : std::min(reached_, Amount()));  // the bar may still hold the amount of a wait before
}

void QueltLoadingScreen::Fill(float share) {
  filled_ = share;
  if (fill) fill->SetAnchors({0, 0}, {share, 1}).SetOffsetMin({}).SetOffsetMax({});
}

// From what was reached to the sweep over it.
void QueltLoadingScreen::Sweep(float strength) {
  if (!fill || !trail) return;
  fill->node().Need<Group>().SetAlpha(strength);
  trail->SetAnchors({0, 0}, {reached_, 1}).SetOffsetMin({}).SetOffsetMax({});
  trail->node().Need<Group>().SetAlpha(counting_ == true || reached_ == 0 ? 0 : Lerp(1, TrailStrength, strength));
}

void QueltLoadingScreen::OnLateFrame() {
  if (counting_ == true) {
    float amount = Amount(), far = amount - filled_;
    bool there = QueltMotion::Reduced() || far < 0.001f;
    // It glides, but never far behind the number beside it.
    if (far != 0)
      Fill(there ? amount : std::max(filled_ + far * (1 - std::exp(-9 * Clock::RealDelta())), amount - FarthestBehind));
    reached_ = filled_;
  } else if (reached_ > 0 && sweeping_ < SweepsAfter) {
    sweeping_ += std::min(Clock::RealDelta(), 0.05f);
    Sweep(SmoothStep(0, 1, Clamp01((sweeping_ - Patience) / (SweepsAfter - Patience))));
  }
}

}  // namespace Quelt::UI
