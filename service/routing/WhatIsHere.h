#pragma once
#include <cstdint>
#include <map>
#include <string>
#include <vector>

// The room in which somebody is right now.
struct RoomSeat {
  std::string room;  // its name
  int32_t actor = 0;
  int64_t scene = 0;  // 0: a ready-made space
};

// Who is in a room right now, by their accounts. Who is away, since their line is down, isn't there.
struct Present {
  std::vector<int64_t> people;
  int64_t decides = 0;  // whose device does, or did last where nobody is there any more
  // Since when each of them is there without a break, in seconds since 1970.
  std::map<int64_t, int64_t> since = {};
  // Until when those did whose device decided before, in the same seconds.
  std::map<int64_t, int64_t> decided = {};
};

// The room in which somebody is right now.
struct WhatIsHere {
  struct Thing {
    std::string number;  // under which its scene was saved; empty: it is new
    std::string name;    // as it was called in the room; empty: as it was saved
  };
  int64_t scene = 0;                // 0: a ready-made space
  bool decides = false;             // their device does, for all who are there
  std::vector<std::string> people;  // their names, without those whose line is down
  std::vector<Thing> things;        // in the order in which they came
};
