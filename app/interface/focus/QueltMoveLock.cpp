#include "app/interface/focus/QueltMoveLock.h"

#include <vector>

#include "base/PerRun.h"
#include "engine/scene/Clock.h"

namespace {

struct Holder {
  Ref<const Object> owner;
  bool look;
};
PerRun<std::vector<Holder>> holders;
PerRun<int64_t> spaceFrame{int64_t{-10}};
PerRun<double> spaceUntil{0.0};

std::vector<Holder>& Living() {
  std::erase_if(holders.Get(), [](const Holder& holder) { return !holder.owner; });
  return holders;
}

}  // namespace

void QueltMoveLock::Hold(const Object* owner, bool look) {
  if (!owner) return;
  Drop(owner);
  holders->push_back({Ref<const Object>(owner), look});
}

void QueltMoveLock::Drop(const Object* owner) {
  std::erase_if(holders.Get(), [&](const Holder& holder) { return holder.owner == owner; });
}

bool QueltMoveLock::Held() { return !Living().empty(); }
bool QueltMoveLock::LookHeld() { return std::ranges::any_of(Living(), &Holder::look); }
void QueltMoveLock::Forget() { holders->clear(); }

void QueltKeyClaims::ListenSpace() { spaceFrame = Clock::Frame(); }

void QueltKeyClaims::UsedSpace() {
  ListenSpace();
  spaceUntil = Clock::RealTime() + 0.3;
}

bool QueltKeyClaims::SpaceTaken() {
  return Clock::Frame() - spaceFrame.Get() < 3 || Clock::RealTime() < spaceUntil.Get();
}
