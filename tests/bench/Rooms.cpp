#include <cstdio>

#include "tests/bench/Bench.h"
#include "tests/support/rooms/Crowd.h"
#include "tests/support/rooms/Guest.h"
#include "tests/support/rooms/ServiceProcess.h"

namespace {
constexpr int Players = 20;

std::vector<std::string> Tickets(ServiceProcess& service) {
  Web web;
  web.Trust(service.address(), service.Certificate());
  std::vector<std::string> tickets;
  for (int i = 0; i < Players; ++i) tickets.push_back(service.Ticket(web, "walker" + std::to_string(i)));
  return tickets;
}

Crowd::Tally Walking(ServiceProcess& service, const std::vector<std::string>& tickets, int rooms, double seconds,
                     double* busy = nullptr) {
  Crowd crowd(service.address(), service.Certificate(), tickets);
  if (!crowd.Fill(rooms, Players)) return {};
  double before = service.ProcessorSeconds(), start = NetLoop::Now();
  Crowd::Tally tally = crowd.Walk(seconds);
  // Of the whole time, 1 s of warming up and as many of walking were busy.
  if (busy) *busy = (service.ProcessorSeconds() - before) / (seconds + 1) * 100;
  std::fprintf(stderr, "%d rooms: half within %.0f ms, 99%% within %.0f ms, %llu of %llu lost (%.1f s)\n", rooms,
               tally.Share(0.5), tally.Share(0.99),
               static_cast<unsigned long long>(tally.sent * (Players - 1) - tally.heard),
               static_cast<unsigned long long>(tally.sent * (Players - 1)), NetLoop::Now() - start);
  return tally;
}
}  // namespace

// The most rooms of 20 walking players in one service, over TLS, the players on the same machine: half of all
// messages within 10 ms, 99% within 50, none lost.
MEASURE("rooms.full", "rooms", Alone) {
  ServiceProcess service;
  const std::vector<std::string> tickets = Tickets(service);
  constexpr int Step = 40;
  int fit = 0, tooMany = 9;  // steps; each time, the middle between them is tried
  while (tooMany - fit > 1) {
    const int middle = (fit + tooMany) / 2;
    const Crowd::Tally tally = Walking(service, tickets, middle * Step, 4);
    const bool fits =
        tally.sent && tally.heard == tally.sent * (Players - 1) && tally.Share(0.5) <= 10 && tally.Share(0.99) <= 50;
    (fits ? fit : tooMany) = middle;
  }
  return fit * Step;
}

MEASURE("rooms.cpu", "% of one core") {
  ServiceProcess service;
  const std::vector<std::string> tickets = Tickets(service);
  double busy = 0;
  Walking(service, tickets, 16, 4, &busy);
  return busy;
}

// From asking until everything that the room keeps has been told.
MEASURE("rooms.join", "ms", Alone) {
  ServiceProcess service;
  Guests guests;
  guests.web.Trust(service.address(), service.Certificate());
  std::string ticket = service.Ticket(guests.web, "builder");
  Guest& builder = guests.Add("Builder");
  builder.Meet("room", "the room");
  builder.Connect(service.RoomAddress(), ticket);
  guests.Until([&] { return builder.In(); });
  for (int i = 1; i <= 2000; ++i) {
    builder.client->Raise(22,
                          RoomTable{{"photonviewid", i},
                                    {"prefabname", "SceneMaker/GameObject"},
                                    {"position", Vector3{}},
                                    {"customdata", RoomList{std::string(120, 'x'), i, true}}},
                          RoomClient::To::Others, RoomClient::Keep::Yes);
  }
  guests.Run(0.5);
  double best = 1e9;
  for (int i = 0; i < 5; ++i) {
    Guest& visitor = guests.Add("Visitor");
    visitor.Connect(service.RoomAddress(), ticket);
    guests.Until([&] { return visitor.client->ready(); });
    double start = NetLoop::Now();
    visitor.Meet("room", "the room");
    if (!guests.Until([&] { return visitor.heard.size() >= 2000; })) return 1e9;
    best = std::min(best, (NetLoop::Now() - start) * 1000);
  }
  return best;
}
