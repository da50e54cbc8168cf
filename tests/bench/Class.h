#pragma once
#include <algorithm>

#include "rooms/net/NetLoop.h"
#include "tests/support/rooms/Guest.h"
#include "tests/support/rooms/ServiceProcess.h"

// Twenty people in one room, who all hear what one of them writes.
struct Class {
  ServiceProcess service;
  Guests guests;
  bool Come() {
    guests.web.Trust(service.address(), service.Certificate());
    for (int i = 0; i < 20; ++i) {
      Guest& guest = guests.Add("Learner");
      guest.Meet("room", "the room");
      guest.Connect(service.RoomAddress(), service.Ticket(guests.web, "learner" + std::to_string(i)));
      if (!guests.Until([&] { return guest.In(); })) return false;
    }
    return true;
  }
  // The 99th percentile of what `act` takes until it holds for everybody, in milliseconds.
  template <class Act, class Holds>
  double Slowest(Act act, Holds holds) {
    std::vector<double> times;
    for (int run = 0; run < 100; ++run) {
      act(run);
      const double begun = NetLoop::Now();
      if (!guests.Until(
              [&] { return std::ranges::all_of(guests.all, [&](auto& guest) { return holds(*guest, run); }); }))
        return 1e9;
      times.push_back((NetLoop::Now() - begun) * 1000);
    }
    std::ranges::sort(times);
    return times[98];
  }
};
