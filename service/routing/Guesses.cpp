/*
 * Counts tries in one map, by hashes of what is tried and who tries. The counts run down steadily
 * as time goes by, so there is no moment at which all of them start anew. Begin and Count check
 * before they add, so a refused try makes nobody wait longer.
 */
#include "service/routing/Guesses.h"

#include "rooms/net/NetLoop.h"
#include "service/net/Reply.h"

namespace {
size_t KeyOf(const std::string& what) { return std::hash<std::string>()("counted\n" + what); }
}  // namespace

Guesses::Try Guesses::Begin(const std::string& what, const std::string& who, int atAll) {
  const size_t one = std::hash<std::string>()(what + '\n' + who), all = std::hash<std::string>()(who);
  const double now = NetLoop::Now();
  std::lock_guard hold(lock_);
  DropOld(now);
  // Both limits are checked before either count grows, so a refusal by the second leaves the first
  // as it was.
  Check(one, Tries, now);
  Check(all, atAll, now);
  ++made_[one].tries;
  ++made_[all].tries;
  return Try(*this, one, all);
}

Guesses::Try Guesses::BeginFromEverywhere(const std::string& what) {
  const std::string guessed = "from everywhere\n" + what;
  Count(guessed, FromEverywhere, Hour);
  return Try(*this, KeyOf(guessed), KeyOf(guessed));
}

void Guesses::Count(const std::string& what, int most, double seconds) {
  const double now = NetLoop::Now();
  std::lock_guard hold(lock_);
  DropOld(now);
  Check(KeyOf(what), most, now, seconds);
  ++made_[KeyOf(what)].tries;
}

void Guesses::DropOld(double now) {
  if (made_.size() > 100'000)
    std::erase_if(made_, [now](const auto& entry) { return now - entry.second.last > entry.second.pause; });
}

void Guesses::Check(size_t key, int most, double now, double pause) {
  Made& made = made_[key];
  made.pause = pause;
  // With 5 tries in 60 seconds, one is forgiven every 12. After 5 at once, a sixth has `over` = 5
  // + 1 - 5 = 1, and is told to wait 1 * 60 / 5 = 12 seconds.
  made.tries = std::max(0.0, made.tries - (now - std::exchange(made.last, now)) * most / pause);
  if (double over = made.tries + 1 - most; over > 0.01) {
    throw Refusal{429, "slow_down", "Too many tries. Please wait.", {{"retryAfter", std::ceil(over * pause / most)}}};
  }
}

void Guesses::Missed(int64_t person) {
  std::lock_guard hold(lock_);
  Made& made = made_[MissesOf(person)];
  // A count that starts from 0 needs a new clock, or the next Check would take off the time before
  // this miss.
  if (!made.tries) made.last = NetLoop::Now();
  ++made.tries;
}

void Guesses::CheckMisses(int64_t person) {
  std::lock_guard hold(lock_);
  if (made_.contains(MissesOf(person))) Check(MissesOf(person), Misses, NetLoop::Now());
}

void Guesses::Try::Right() {
  std::lock_guard hold(guesses_.lock_);
  // When both keys are the same, the count belongs to all askers, and only this one try is taken
  // back.
  if (one_ != all_) guesses_.made_.erase(one_);
  Made& all = guesses_.made_[all_];
  all.tries = std::max(0.0, all.tries - 1);
}
