/*
 * Matches the outcome of a long call with whoever asks for it, whichever comes first. Begin opens
 * a call under a key; Finish hands the outcome to a waiting Await or keeps it for a later one.
 * Tire ends a wait that lasts too long but leaves the call open, so that the same number can be
 * asked again. One lock guards the calls, and callbacks run after it is released.
 */
#include "service/agents/AgentWaits.h"

#include <algorithm>

#include "base/Random.h"

std::string AgentWaits::Begin(const std::string& key) {
  std::lock_guard hold(lock_);
  // Calls that have their outcome don't count here, even while it is still kept.
  const auto open =
      std::ranges::count_if(calls_, [&](const auto& one) { return one.second.key == key && !one.second.outcome; });
  if (static_cast<size_t>(open) >= Most) return {};
  const std::string number = Secure::HexId();
  calls_[number].key = key;
  return number;
}

void AgentWaits::Finish(const std::string& number, Json outcome) {
  Outcome tell;
  {
    std::lock_guard hold(lock_);
    const auto found = calls_.find(number);
    if (found == calls_.end() || found->second.outcome) return;
    tell = std::exchange(found->second.waits, nullptr);
    if (tell)
      calls_.erase(found);
    else
      found->second.outcome = std::move(outcome);
  }
  if (tell) return tell(std::move(outcome));
  after_(Kept, [this, number] {
    std::lock_guard hold(lock_);
    calls_.erase(number);
  });
}

void AgentWaits::Await(const std::string& key, const std::string& number, Outcome tell) {
  Json outcome{{"error", "No call has this number, or its answer was given already."}};
  int asked = 0;
  {
    std::lock_guard hold(lock_);
    const auto found = calls_.find(number);
    if (found != calls_.end() && found->second.key == key) {
      Call& call = found->second;
      if (call.outcome) {
        outcome = std::move(*call.outcome);
        calls_.erase(found);
      } else if (call.waits) {
        outcome = {{"error", "Somebody waits for this answer already."}};
      } else {
        call.waits = std::move(tell);
        asked = ++call.asked;
      }
    }
  }
  // Zero means that `tell` wasn't handed over above, so it is still here to be called.
  if (!asked) return tell(std::move(outcome));
  after_(Patience, [this, number, asked] { Tire(number, asked); });
}

void AgentWaits::Tire(const std::string& number, int asked) {
  Outcome tell;
  {
    std::lock_guard hold(lock_);
    const auto found = calls_.find(number);
    // A timer speaks only for the wait that started it.
    if (found == calls_.end() || found->second.asked != asked) return;
    tell = std::exchange(found->second.waits, nullptr);
  }
  if (tell) tell({{"waiting", number}, {"next", "This takes longer. Call `answer` with this number."}});
}
