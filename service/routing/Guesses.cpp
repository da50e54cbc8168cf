#include "service/routing/Guesses.h"

#include "rooms/net/NetLoop.h"
#include "service/net/Reply.h"

Guesses::Try Guesses::Begin(const std::string& what, const std::string& who) {
  const size_t one = std::hash<std::string>()(what + '\n' + who), all = std::hash<std::string>()(who);
  const double now = NetLoop::Now();
  std::lock_guard hold(lock_);
  if (made_.size() > 100'000) {
    std::erase_if(made_, [now](const auto& entry) { return now - entry.second.last > Pause; });
  }
  for (auto [key, most] : {std::pair(one, Tries), std::pair(all, TriesAtAll)}) {
    Made& made = made_[key];
    made.tries = std::max(0.0, made.tries - (now - std::exchange(made.last, now)) * most / Pause);
    if (double over = made.tries + 1 - most; over > 0.01) {
      throw Refusal{429, "slow_down", "Too many tries. Please wait.", {{"retryAfter", std::ceil(over * Pause / most)}}};
    }
  }
  ++made_[one].tries;
  ++made_[all].tries;
  return Try(*this, one, all);
}

void Guesses::Try::Right() {
  std::lock_guard hold(guesses_.lock_);
  guesses_.made_.erase(one_);
  Made& all = guesses_.made_[all_];
  all.tries = std::max(0.0, all.tries - 1);
}
