// From the first element until people see the room.
#include "app/files/models/QueltShaderWarmup.h"
#include "app/files/pictures/MemoryOptimizer.h"
#include "app/interface/cover/QueltEntryClock.h"
#include "app/interface/cover/RoomOpening.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/space/elements/scene/SceneMaker.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Waits.h"

using Quelt::UI::QueltLoc;

// The steps build on each other: animations are announced only after the wait for the elements
// they belong to, and textures and shaders follow when the last pieces are there.
// IsSceneFullyLoaded comes after all of it, since RoomLoading and ThingsOnTheirWay read it.
Routine SceneMaker::OpenRoom() {
  Task<> animations = FetchSceneAnimations();
  co_await AwaitElements();
  SetLoadingStatus(LoadPhase::Animations, QueltLoc::Get("world.animationsFetch"));
  co_await animations;
  AnimationsRead.Get()(bulkSceneAnimations);
  finishedLoading = true;
  countsNewcomers = false;
  QueltEntryClock::Mark("objects placed, animations and events loaded; waiting for the last pieces");
  co_await AwaitLastPieces();
  co_await MemoryOptimizer::DrainUnderCover(CompressUnderCoverSeconds, 20);
  co_await QueltShaderWarmup::Sweep(WarmupUnderCoverSeconds);
  QueltEntryClock::Mark("textures compressed and shaders prepared");
  SetLoadingStatus(LoadPhase::Finishing, QueltLoc::Get("world.finishing"), 1, 1);
  co_await Seconds(0.15f);
  IsSceneFullyLoaded = true;
  PublishPlacedCount();
  QueltEntryClock::Mark("world ready");
}

// After 120 seconds it returns even if elements are missing, and OpenRoom goes on. AwaitLastPieces
// then still waits for those that are announced or queued.
Routine SceneMaker::AwaitElements() {
  constexpr double AtMost = 120;
  const double start = Clock::Time();
  double changed = start;
  // No count is ever -1, so the first round always differs and starts the quiet time.
  for (std::pair before(-1, -1); Clock::Time() - start < AtMost; co_await NextFrame()) {
    if (std::pair now(warmedUpModels, totalObjectsToLoad); now != before || Queued() > 0) {
      before = now;
      changed = Clock::Time();
    }
    if (Settled() && AllPlaced(Clock::Time() - changed)) co_return;
    if (totalObjectsToLoad > 0)
      SetLoadingStatus(LoadPhase::Spawn, QueltLoc::Get("world.spawning", {warmedUpModels, totalObjectsToLoad}));
  }
}

// Whether all that stands in the room has come to this device, after so many seconds without anything new.
bool SceneMaker::AllPlaced(double quiet) const {
  // Until the list is known, an empty room could just mean that nothing has arrived, hence the
  // long minute.
  if (listedObjects < 0) return quiet > 60;
  // A device that places the level itself needs no guess from silence: it is done when no pass is
  // under way.
  if (placing_ || placedIt_) return !placing_;
  std::optional<int> placed = PlacedCount();
  // For the others the published count settles it at once: with 12 placed, the twelfth element is
  // enough. With 11, or without a count, it takes more than five quiet seconds, or three if the
  // level lists nothing.
  return quiet > (listedObjects ? 5 : 3) || (placed && static_cast<int>(RuntimeMadeObject::All->size()) >= *placed);
}

// This wait has no limit of its own. It relies on WatchQueue, which lets stuck elements go and
// lowers the total, and on RoomOpening becoming ready.
Routine SceneMaker::AwaitLastPieces() {
  double nextReport = Clock::RealTime() + 5;
  for (;; co_await NextFrame()) {
    if (Settled()) {
      SetLoadingStatus(LoadPhase::Finishing, QueltLoc::Get("world.finishing"));
    } else {
      std::string message = QueltLoc::Get("world.warming", {warmedUpModels, totalObjectsToLoad});
      if (Queued() > 0) message += QueltLoc::Get("world.queued", {static_cast<int>(Queued())});
      SetLoadingStatus(LoadPhase::Finishing, std::move(message), warmedUpModels, totalObjectsToLoad);
    }
    const double now = Clock::RealTime();
    if (Settled() && RoomOpening::Ready()) co_return;
    if (now < nextReport) continue;
    QueltEntryClock::Note("still waiting for: " + WhatIsMissing());
    nextReport = now + 5;
  }
}

// Elements that never end, and those that were announced and never come, keep nobody waiting.
Routine SceneMaker::WatchQueue() {
  double changed = Clock::Time();
  for (std::tuple<size_t, int, int> before;; co_await Seconds(1)) {
    ReleaseStuckSpawns();
    // The total isn't part of what is compared, so announcements alone don't prolong the wait;
    // something has to be queued, built or placed.
    if (std::tuple now(Queued(), warmedUpModels, placing_); now != before) {
      before = now;
      changed = Clock::Time();
    }
    if (!Queued() && !placing_ && Clock::Time() - changed > QuietSeconds)
      totalObjectsToLoad = std::min(totalObjectsToLoad, warmedUpModels);
  }
}

// For Spawn the numbers passed in are ignored and the maker's own counts are used; other phases
// show what the caller gives, with -1 for none.
void SceneMaker::SetLoadingStatus(LoadPhase phase, std::string message, int done, int total) {
  const bool counts = phase == LoadPhase::Spawn;
  LoadingStatus::SetLoadingStatus(phase, std::move(message), counts ? warmedUpModels : done,
                                  counts ? totalObjectsToLoad : total);
}

// Gives one line for the log, such as "objects 3/7, 2 queued objects". The parts are independent,
// so several can appear together.
std::string SceneMaker::WhatIsMissing() const {
  std::string missing;
  auto add = [&](bool is, const std::string& what) {
    if (is) missing += (missing.empty() ? "" : ", ") + what;
  };
  auto number = [](auto count) { return std::to_string(count); };
  add(!finishedLoading, "animations and events");
  add(listedObjects < 0, "the list of objects");
  add(warmedUpModels < totalObjectsToLoad, "objects " + number(warmedUpModels) + "/" + number(totalObjectsToLoad));
  add(Queued() > 0, number(Queued()) + " queued objects");
  const std::string others = RoomOpening::Missing();
  add(!others.empty(), others);
  return missing.empty() ? "nothing" : missing;
}
