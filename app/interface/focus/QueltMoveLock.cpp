#include "app/interface/focus/QueltMoveLock.h"

#include "base/Holders.h"
#include "base/PerRun.h"
#include "engine/scene/Clock.h"

namespace {

PerRun<Holders> still, looking;
PerRun<int64_t> spaceFrame{int64_t{-10}};
PerRun<double> spaceUntil{0.0};

}  // namespace

void QueltMoveLock::Hold(const Object* owner, bool look) {
  still->Add(owner);
  look ? looking->Add(owner) : looking->Remove(owner);
}

void QueltMoveLock::Drop(const Object* owner) {
  still->Remove(owner);
  looking->Remove(owner);
}

bool QueltMoveLock::Held() { return still->Any(); }
bool QueltMoveLock::LookHeld() { return looking->Any(); }

void QueltMoveLock::Forget() {
  still->Clear();
  looking->Clear();
}

void QueltKeyClaims::ListenSpace() { spaceFrame = Clock::Frame(); }

void QueltKeyClaims::UsedSpace() {
  ListenSpace();
  spaceUntil = Clock::RealTime() + 0.3;
}

bool QueltKeyClaims::SpaceTaken() {
  return Clock::Frame() - spaceFrame.Get() < 3 || Clock::RealTime() < spaceUntil.Get();
}
