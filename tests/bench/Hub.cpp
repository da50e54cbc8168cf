#include <algorithm>
#include <cstdio>

#include "app/network/Multiplayer.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "tests/bench/Bench.h"
#include "tests/support/app/Visitor.h"
#include "tests/support/rooms/Guest.h"

using Net = Quelt::Creator::QueltCreatorNet;

// 10,000 reads of values of 20 players and of a room that has 500.
MEASURE("hub.read", "ms") {
  Visitor mila;
  if (!mila.EnterStudio()) return 1e9;
  std::vector<std::string> keys;
  RoomTable values;
  for (int i = 0; i < 500; ++i) {
    keys.push_back("ct.12345" + std::to_string(i));
    values[keys.back()] = R"({"on":true,"by":"somebody","at":12.5})";
  }
  Multiplayer::Client().SetRoomProperties(values);
  for (const char* key : {"sc", "tm", "rl", "sk", "bd", "cp"}) Net::SetInfo(Net::Me(), key, "a text of some length");
  mila.Until([&] { return Multiplayer::Client().room()->properties.Get<std::string>(keys.back()); });
  mila.Until([] { return false; }, 3.5);
  Net::SetRoomInfo(keys[7], "just written");
  size_t length = 0, allocations = Allocations();
  double seconds = Quickest(50, [&] {
    RoomPlayer* me = Net::Me();
    for (size_t i = 0; i < 5000; ++i) {
      length += Net::RoomInfo(keys[i % keys.size()]).size();
      length += Net::Info(me, i % 2 ? "sc" : "cp").size();
    }
  });
  if (Allocations() != allocations || !length) {
    std::fprintf(stderr, "%zu allocations\n", Allocations() - allocations);
    return 1e9;
  }
  return seconds * 1000;
}

// A full room of 20: the lines of all but the host drop. 100 notices wait for each when they come back, all at once:
// until everybody has them.
MEASURE("hub.waiting", "ms") {
  constexpr uint8_t Notice = 71;
  constexpr size_t People = 19, Notices = 100;
  ServiceProcess service;
  Guests guests;
  guests.web.Trust(service.address(), service.Certificate());
  for (size_t i = 0; i <= People; ++i) {
    Guest& guest = guests.Add("Player");
    guest.patience = 1000;  // they come back when they are told to
    guest.Meet("room", "the room");
    guest.Connect(service.RoomAddress(), service.Ticket(guests.web, "player" + std::to_string(i)));
    if (!guests.Until([&] { return guest.In(); })) return 1e9;
  }
  Guest& host = *guests.all[0];
  double best = 1e9;
  for (int run = 0; run < 5; ++run) {
    for (size_t i = 1; i <= People; ++i) guests.all[i]->client->line()->Break();
    const auto away = [&] {
      return std::ranges::count_if(host.client->room()->players, [](auto& one) { return one.second->inactive; });
    };
    if (!guests.Until([&] { return away() == People; })) return 1e9;
    for (size_t i = 1; i <= People; ++i) {
      guests.all[i]->heard.clear();
      for (size_t notice = 0; notice < Notices; ++notice) {
        host.client->post.RaiseTo(guests.all[i]->actor(), Notice, RoomList{"clue.found", R"({"id":"a clue","by":3})"},
                                  Protocol::Keep::UntilHeard);
      }
    }
    guests.Run(0.5);
    const double start = NetLoop::Now();
    for (size_t i = 1; i <= People; ++i) guests.all[i]->client->ReconnectAndRejoin();
    if (!guests.Until([&] {
          return std::all_of(guests.begin() + 1, guests.end(),
                             [](auto& guest) { return guest->heard.size() == Notices; });
        }))
      return 1e9;
    best = std::min(best, (NetLoop::Now() - start) * 1000);
  }
  return best;
}

// One of 20 people asks, the master decides, and all see the value: within how long 99 of 100 times.
MEASURE("hub.decide", "ms") {
  constexpr uint8_t Request = 70;
  ServiceProcess service;
  Guests guests;
  guests.web.Trust(service.address(), service.Certificate());
  for (int i = 0; i < 20; ++i) {
    Guest& guest = guests.Add("Player");
    guest.Meet("room", "the room");
    guest.Connect(service.RoomAddress(), service.Ticket(guests.web, "player" + std::to_string(i)));
    if (!guests.Until([&] { return guest.In(); })) return 1e9;
    RoomClient* client = guest.client.Get();
    client->Happened.Listen(&guest, [client](const RoomEvent& event) {
      if (event.code == Request && client->IsMaster())
        client->post.Set(0, {{"ct.1", event.content.As<RoomList>()->at(1)}});
    });
  }
  std::vector<double> took;
  for (int i = 0; i < 150; ++i) {
    const double asked = NetLoop::Now();
    guests.all[static_cast<size_t>(1 + i % 19)]->client->post.Raise(Request, RoomList{"players.take", i},
                                                                    Protocol::To::Master);
    if (!guests.Until([&] {
          return std::all_of(guests.begin(), guests.end(), [&](const Own<Guest>& guest) {
            const int32_t* value = guest->client->room()->properties.Get<int32_t>("ct.1");
            return value && *value == i;
          });
        }))
      return 1e9;
    took.push_back((NetLoop::Now() - asked) * 1000);
  }
  std::ranges::sort(took);
  std::fprintf(stderr, "half within %.0f ms\n", took[took.size() / 2]);
  return took[took.size() * 99 / 100];
}
