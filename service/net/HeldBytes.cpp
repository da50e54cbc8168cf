/*
 * Adds bytes to somebody's sum and hands out a pointer whose deleter subtracts them again. The
 * deleter shares the sums, so it may outlive this object.
 */
#include "service/net/HeldBytes.h"

std::shared_ptr<void> HeldBytes::Take(const std::string& who, size_t bytes, size_t most) {
  const std::lock_guard hold(sums_->lock);
  size_t& own = sums_->all[who];
  if (own + bytes > most) {
    // The lookup above has just made this entry; empty ones don't stay.
    if (!own) sums_->all.erase(who);
    return nullptr;
  }
  own += bytes;
  return {sums_.get(), [sums = sums_, who, bytes](void*) {
            const std::lock_guard returning(sums->lock);
            const auto held = sums->all.find(who);
            if ((held->second -= bytes) == 0) sums->all.erase(held);
          }};
}
