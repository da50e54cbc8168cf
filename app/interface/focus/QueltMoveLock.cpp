/*
 * Keeps one list of owners that hold the player still and another for the view, and beside them
 * the last use of the space key as a frame and as a time. Owners that are gone or inactive are
 * struck off when somebody asks, so a window needn't let go by itself.
 */
#include "app/interface/focus/QueltMoveLock.h"

#include "base/PerRun.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Component.h"

namespace {

// Windows hold the player as long as they are shown. Whoever hides one, or ends it, lets the player go.
class Windows {
 public:
  void Add(const Object* window) {
    Remove(window);
    if (window) all_.emplace_back(window);
  }
  void Remove(const Object* window) {
    std::erase_if(all_, [&](const auto& one) { return one == window; });
  }
  bool Any() {
    std::erase_if(all_, [](const Ref<const Object>& one) {
      const auto* shown = dynamic_cast<const Component*>(one.Get());
      // A component found hidden here must call Hold again once it is shown; an owner of another
      // type holds until it is dropped or gone.
      return !one || (shown && !shown->ActiveAndEnabled());
    });
    return !all_.empty();
  }

 private:
  std::vector<Ref<const Object>> all_;
};

PerRun<Windows> still, looking;
PerRun<int64_t> spaceFrame{int64_t{-10}};
PerRun<double> spaceUntil{0.0};

}  // namespace

void QueltMoveLock::Hold(const Object* owner, bool look) {
  still->Add(owner);
  // A second Hold without look gives the view back.
  look ? looking->Add(owner) : looking->Remove(owner);
}

void QueltMoveLock::Drop(const Object* owner) {
  still->Remove(owner);
  looking->Remove(owner);
}

bool QueltMoveLock::Held() { return still->Any(); }
bool QueltMoveLock::LookHeld() { return looking->Any(); }

void QueltMoveLock::Forget() {
  still.Get() = {};
  looking.Get() = {};
}

void QueltKeyClaims::ListenSpace() { spaceFrame = Clock::Frame(); }

void QueltKeyClaims::UsedSpace() {
  ListenSpace();
  spaceUntil = Clock::RealTime() + 0.3;
}

bool QueltKeyClaims::SpaceTaken() {
  // Listened to in frame 100, the key is taken up to 102. The start at -10 leaves frame 0 free.
  return Clock::Frame() - spaceFrame.Get() < 3 || Clock::RealTime() < spaceUntil.Get();
}
