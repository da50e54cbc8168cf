/*
 * Brings an answer and its sender together in either order; whichever comes second triggers the
 * sending, at most once.
 */
#include "service/net/Http.h"

void LaterAnswer::Give(HttpResponse response) {
  Send send;
  {
    std::lock_guard hold(lock_);
    if (over_ || given_) return;
    if (!send_) {
      given_ = std::move(response);
      return;
    }
    over_ = true;
    send = std::move(send_);
  }
  // Called after the lock is released, so a slow send blocks nobody.
  send(std::move(response));
}

void LaterAnswer::Then(Send send) {
  HttpResponse response;
  {
    std::lock_guard hold(lock_);
    if (!given_) {
      send_ = std::move(send);
      return;
    }
    over_ = true;
    response = *std::exchange(given_, std::nullopt);
  }
  send(std::move(response));
}
