/*
 * Turns a phase and a count within it into a fraction of the whole way. Calls for an earlier phase
 * are dropped, message included.
 */
#include "app/space/nodes/LoadingStatus.h"

#include "base/Math.h"

float LoadingStatus::BandStart(LoadPhase phase) {
  constexpr float starts[] = {0, 0, 0.7f, 0.9f, 0.97f};
  return starts[static_cast<size_t>(phase)];
}

float LoadingStatus::BandEnd(LoadPhase phase) {
  constexpr float ends[] = {0, 0.7f, 0.9f, 0.97f, 1};
  return ends[static_cast<size_t>(phase)];
}

void LoadingStatus::SetLoadingStatus(LoadPhase phase, std::string message, int done, int total) {
  if (phase < currentLoadPhase) return;
  currentLoadPhase = phase;
  float share = done >= 0 && total > 0 ? Clamp01(static_cast<float>(done) / static_cast<float>(total)) : 0;
  // Animations with 5 of 10 done give 0.7 + 0.2 * 0.5 = 0.8. Without a usable count, the phase
  // stands at its start.
  LoadFraction = std::max(LoadFraction, BandStart(phase) + (BandEnd(phase) - BandStart(phase)) * share);
  LoadMessage = std::move(message);
}
