/*
 * Drives the lab from one kept component: fast listeners first, slow ones when due, the network
 * last.
 */
#include "app/lab/core/LabRunner.h"

#include "app/lab/core/LabNet.h"
#include "base/Only.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"

namespace Quelt::Interactables {

namespace {
Only<LabRunner> runner;
}

void LabRunner::Ensure() {
  if (!runner) runner = Scenes::Kept().Add("QueltLab").Add<LabRunner>();
}

void LabRunner::OnLateFrame() {
  (*Ticks)();
  if (const double now = Clock::RealTime(); now >= nextSlow_) {
    // Counted from now, so slow ticks missed in a long frame aren't made up.
    nextSlow_ = now + SlowEvery;
    (*SlowTicks)();
  }
  LabNet::Tick();
}

}  // namespace Quelt::Interactables
