/*
 * Sends a thing home once it has been let go for the set delay. Apply adds or switches the
 * component, and OnFrame follows the hold.
 */
#include "app/space/physics/QueltReturnHome.h"

#include "app/interface/focus/EditMode.h"
#include "app/network/poses/QueltNetworkTransform.h"
#include "app/space/elements/QueltElementProps.h"
#include "engine/scene/Clock.h"

void QueltReturnHome::Apply(Node& element, const QueltElementProps& props) {
  const bool on = props.returnAfter >= 0;
  auto* home = element.Get<QueltReturnHome>();
  if (!home && !on) return;
  if (!home) home = &element.Add<QueltReturnHome>();
  home->after_ = on ? props.returnAfter : -1;
  if (home->enabled() != on) home->SetEnabled(on);
}

void QueltReturnHome::OnDisable() {
  wasHeld_ = false;
  letGoAt_ = -1;
}

void QueltReturnHome::OnFrame() {
  auto* pose = node().Get<QueltNetworkTransform>();
  if (!pose || after_ < 0) return;
  const double now = Clock::RealTime();
  if (pose->IsHeld()) {
    wasHeld_ = true;
    letGoAt_ = -1;
    return;
  }
  // Only the change from held to free starts the clock, so a thing never seen held stays put.
  if (std::exchange(wasHeld_, false)) letGoAt_ = now;
  if (letGoAt_ < 0 || now - letGoAt_ < after_) return;
  // Cleared before the checks below, so each letting go gets one try.
  letGoAt_ = -1;
  if (!EditMode::IsOn() && pose->HasAuthority()) pose->GoHome();
}
