#pragma once
#include <algorithm>
#include <functional>

#include "rooms/net/WebSocket.h"
#include "service/net/Links.h"

// A line to a person's device, which says who it is with the key of a sign-in. Until then it is a stranger's.
struct DeviceLine : WebSocket::Listener {
  static constexpr double HelloWithin = 10, Silence = 70;  // seconds
  static constexpr int SignedOut = 4001, TooMany = 4002;   // codes that end a line

  // The person who holds the key of a sign-in; 0 when it is wrong or over.
  using Holder = std::function<int64_t(const std::string& key)>;
  struct Limits {
    size_t ofStrangers, unsent;  // bytes that wait for it
    double asksAgain;            // seconds until its key is looked at again
  };
  DeviceLine(std::shared_ptr<WebSocket> line, const HttpRequest& request, std::shared_ptr<void> asStranger,
             const Limits& most)
      : socket(std::move(line)), own(Links::Own(request)), limits(most), counted(std::move(asStranger)) {}
  void Know(int64_t who, const std::string& by) {
    person = who;
    key = by;
    counted = nullptr;
  }

  bool NeverReads() const { return socket->line().Unsent() > (person ? limits.unsent : limits.ofStrangers); }
  void OnPong() override { heard = NetLoop::Now(); }
  // With which code it has to end now; 0: it may stay.
  int Ends(const Holder& holder) {
    const double now = NetLoop::Now();
    if (person ? now - heard > Silence : now - began > HelloWithin) return 1000;
    if (NeverReads()) return TooMany;
    if (!person || now - checked <= limits.asksAgain) return 0;
    checked = now;
    return holder(key) == person ? 0 : SignedOut;
  }

  const std::shared_ptr<WebSocket> socket;
  const std::string own;  // how this device writes the service's address
  const Limits limits;
  std::shared_ptr<void> counted;  // as a stranger's; see Server
  std::string key;
  int64_t person = 0;
  const double began = NetLoop::Now();
  double heard = began, checked = began;
};
