#pragma once
#include <set>

#include "app/network/Multiplayer.h"
#include "rooms/values/KeptValues.h"

// A sample of each value that rooms keep.
struct KeptSamples {
  static constexpr const char* Value = "sample";
  static std::string KeyOf(const KeptValues::Row& row) {
    return row.name.ends_with('*') ? std::string(row.name.substr(0, row.name.size() - 1)) + "sample"
                                   : std::string(row.name);
  }
  // Of the room, or of a person: those that these may write.
  static RoomTable By(KeptValues::Whose whose, unsigned who) {
    RoomTable samples;
    for (const KeptValues::Row& row : KeptValues::Table) {
      const bool isStart = row.name == "anew" || row.name == "scn";  // counts the starts of the session
      if (row.whose == whose && row.who & who && !isStart) samples[KeyOf(row)] = Value;
    }
    return samples;
  }
  static std::set<std::string> In(const RoomTable& values) {
    std::set<std::string> found;
    for (const auto& [key, value] : values) {
      if (key.text() && value == RoomValue(Value)) found.insert(*key.text());
    }
    return found;
  }
};
