#include "service/routing/Guesses.h"

#include "rooms/net/NetLoop.h"
#include "service/net/Reply.h"

Guesses::Try Guesses::Begin(const std::string& what, const std::string& who) {
  const size_t one = std::hash<std::string>()(what + '\n' + who), all = std::hash<std::string>()(who);
  const double now = NetLoop::Now();
  std::lock_guard hold(lock_);
  if (wrong_.size() > 100'000) {
    std::erase_if(wrong_, [now](const auto& entry) { return now - entry.second.last > Pause; });
  }
  for (auto [key, most] : {std::pair(one, Tries), std::pair(all, TriesAtAll)}) {
    Wrong& wrong = wrong_[key];
    if (now < wrong.until) {
      throw Refusal{429, "slow_down", "Too many tries. Please wait.", {{"retryAfter", std::ceil(wrong.until - now)}}};
    }
    if (wrong.until || now - wrong.last > Forgotten) wrong = {};
    wrong.last = now;
    if (++wrong.times >= most) wrong.until = now + Pause;
  }
  return Try(*this, one, all);
}

void Guesses::Try::Right() {
  std::lock_guard hold(guesses_.lock_);
  guesses_.wrong_.erase(one_);
  Wrong& all = guesses_.wrong_[all_];
  if (all.times > 0 && --all.times < TriesAtAll) all.until = 0;
}
