/*
 * Keeps a trigger listening while its page runs, and limits how often FireCalmly starts the
 * script.
 */
#include "app/activity/flow/FeatureTrigger.h"

#include "engine/scene/Clock.h"
#include "engine/scene/Waits.h"

namespace Quelt::Creator {

namespace {
constexpr double Calm = 3;  // seconds
}

Task<> FeatureTrigger::Hold() {
  // Far enough back that the first calm event fires at once.
  firedAt_ = -1000;
  looksAgain_ = false;
  Hook();
  co_await ListenAsync(TriggerScope::Local);
  // The list is emptied as it is taken, so a page that is entered again starts without old
  // entries.
  for (const auto& unhook : std::exchange(unhook_, {})) unhook();
}

void FeatureTrigger::Fire() { FireAsync(TriggerScope::Local).Forget(); }

void FeatureTrigger::FireCalmly(std::function<bool()> still) {
  const double since = Clock::RealTime() - firedAt_;
  if (since >= Calm) {
    firedAt_ = Clock::RealTime();
    Fire();
  } else if (!std::exchange(looksAgain_, true)) {
    // After firing at 10, an event at 11 waits 2 more seconds. Further ones in that time add no
    // second wait.
    LookAgain(static_cast<float>(Calm - since), std::move(still)).Forget();
  }
}

Task<> FeatureTrigger::LookAgain(float seconds, std::function<bool()> still) {
  co_await RealSeconds(seconds, run().Token);
  // Cleared first, so that FireCalmly can plan another look if it is still too early.
  looksAgain_ = false;
  if (still()) FireCalmly(std::move(still));
}

}  // namespace Quelt::Creator
