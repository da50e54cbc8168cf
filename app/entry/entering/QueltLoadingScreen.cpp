/*
 * Drives the loading bar, either as a band of fixed width that sweeps or as a fill that glides
 * towards the current amount in each late frame.
 */
#include "app/entry/entering/QueltLoadingScreen.h"

#include <cmath>

#include "app/interface/kit/QueltMotion.h"
#include "engine/scene/Clock.h"

namespace Quelt::UI {

void QueltLoadingScreen::SetIndeterminate(bool indeterminate) {
  if (counting_ == !indeterminate) return;
  counting_ = !indeterminate;
  if (progress) progress->SetEnabled(!indeterminate);
  if (sweep) sweep->SetEnabled(indeterminate);
  Fill(indeterminate ? 0.34f : Amount());
  // Lets the first late frame of a new count jump to its amount.
  begins_ = !indeterminate;
}

void QueltLoadingScreen::Fill(float share) {
  filled_ = share;
  if (fill) fill->SetAnchors({0, 0}, {share, 1}).SetOffsetMin({}).SetOffsetMax({});
}

void QueltLoadingScreen::OnEnable() {
  if (counting_ == true) Fill(Amount());
}

void QueltLoadingScreen::OnLateFrame() {
  float amount = Amount(), far = amount - filled_;
  if (counting_ != true || far == 0) return;
  // The bar may still hold an amount of the wait before: nobody sees it run back.
  bool there = std::exchange(begins_, false) || QueltMotion::Reduced() || std::abs(far) < 0.001f;
  // Covers a share of what is left that depends on the time passed: about 14 percent per frame at
  // 60 frames a second.
  Fill(there ? amount : filled_ + far * (1 - std::exp(-9 * Clock::RealDelta())));
}

}  // namespace Quelt::UI
