#pragma once
#include <array>
#include <cstdint>
#include <initializer_list>
#include <span>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "rooms/values/KeptValues.h"

// The rights of an account in the rooms of a scene.
struct RoomRights {
  bool enter = true;
  bool keepsOrder = true;  // as its owner, or as an administrator
  bool writes = true;      // its program of blocks
  bool edits = true;       // what stands in its scene
  bool hosts = true;
  bool admin = true;
  bool gone = false;      // the scene was deleted
  std::string name = {};  // under which the others know him; empty: the one that his program says
  bool isNew = false;     // the account: anybody can have many of those
};

// In place of a scene: of a room in which one person learns how everything works. It is theirs alone.
constexpr int64_t TourRoom = -77;

// Decides who may send what in a room, by one table for all features, in Rights.cpp. A new call, event, request or
// notice needs a row there, and a new value one in rooms/values/KeptValues.h. Without one it is closed: a player's
// value to all but that player, everything else to all but the deciding device.
class Rights : public WhoMay {
 public:
  enum What : uint8_t { Call, Event, Request, Notice, RoomInfo, PlayerInfo };
  static constexpr unsigned AsElse = 0xFFFF;
  struct Row {
    What what;
    std::string_view name;  // "*" stands for any text; of events, the number or "100-109"
    unsigned who;
    // The same call as a deed of play, which is never saved. Whoever may only play is heard as play.
    unsigned inPlay = AsElse;
  };
  struct May {
    unsigned who, inPlay;
  };

  Rights(std::initializer_list<Row> rows, std::span<const KeptValues::Row> values = {});
  static const Rights& Standard();
  // The roles of a person for all rows but those that depend on the thing in question or on the deciding device.
  static unsigned Of(const RoomRights& rights, bool promoted);

  // An exact name wins, then the row with the most letters.
  May Find(What what, std::string_view name) const;
  May Find(uint8_t event) const { return events_[event]; }

 private:
  struct Pattern {
    std::string_view name;
    May may;
  };
  struct Names {
    std::unordered_map<std::string_view, May> exact;
    std::vector<Pattern> patterns;  // those with the most letters first
  };
  std::array<Names, 6> names_;
  std::array<May, 256> events_;
};
