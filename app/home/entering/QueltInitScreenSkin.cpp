/*
 * Decides in each late frame whether the loading cover stays over a world that is still
 * assembling. While SceneMaker is not done, Raise takes one hold on the cover and refreshes its
 * words and progress; Release drops that hold, and holding_ keeps the two in pairs. An entry under
 * way owns the cover, so nothing is touched then.
 */
#include "app/home/entering/QueltInitScreenSkin.h"

#include "app/files/downloads/BundleLoader.h"
#include "app/home/entering/QueltEntry.h"
#include "app/home/entering/QueltLoadingHome.h"
#include "app/interface/cover/QueltEntryClock.h"
#include "app/interface/cover/QueltLoadingCover.h"
#include "app/space/elements/scene/SceneMaker.h"
#include "base/Log.h"
#include "engine/scene/Clock.h"

using Quelt::UI::QueltLoadingCover;
using Quelt::UI::QueltLoadingHome;
using Quelt::UI::QueltLoadingScreen;

namespace {
SceneMaker* Maker() { return SceneMaker::Instance.Get(); }
}  // namespace

void QueltInitScreenSkin::OnLateFrame() {
  SceneMaker* maker = Maker();
  if (!maker) return Release();
  if (QueltEntry::IsEntering) return;  // the cover is the entry's
  // After pressing Home, people see neither the progress nor the room.
  const bool leaving = holding_ && QueltLoadingHome::LeftAt >= since_;
  if (maker->IsSceneFullyLoaded && !leaving) {
    if (holding_) QueltEntryClock::End("loading screen removed");
    return Release();
  }
  // The time runs from the first frame that gets here and is not set back: begun at 40, it ends
  // after 190.
  if (since_ < 0) since_ = Clock::RealTime();
  if (Clock::RealTime() - since_ <= AssemblyPatience) return leaving ? QueltLoadingCover::Keep() : Raise();
  // Past the limit with no hold left, the cover stays down even if the world is still incomplete.
  if (!holding_) return;
  Log::Warning("[QUELT] The world was still assembling after 150 s; letting the person in. Missing: " +
               maker->WhatIsMissing());
  QueltEntryClock::End("loading screen removed by its time limit");
  Release();
}

void QueltInitScreenSkin::Raise() {
  if (!std::exchange(holding_, true)) QueltLoadingCover::Hold("boot.preparing");
  QueltLoadingCover::Keep();
  QueltLoadingScreen* screen = QueltLoadingCover::Screen();
  const std::string& message = Maker()->LoadMessage;
  if (screen && screen->status && !message.empty() && screen->status->text() != message)
    screen->status->SetText(message);
  QueltLoadingCover::Assembling(Maker()->LoadFraction);
}

void QueltInitScreenSkin::Release() {
  if (std::exchange(holding_, false)) QueltLoadingCover::Drop();
}

void QueltInitScreenSkin::OnDestroy() {
  // Somebody went home before the world stood: the cover now belongs to that way.
  if (holding_ && BundleLoader::Instance->IsLoading) {
    // Given up without a drop, or Release below would act on the cover that is shown next.
    holding_ = false;
    QueltLoadingCover::Show("loading.leaving");
  }
  Release();
}
