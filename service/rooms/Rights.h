#pragma once
#include <array>
#include <cstdint>
#include <initializer_list>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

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
};

// In place of a scene: of a room in which one person learns how everything works. It is theirs alone.
constexpr int64_t TourRoom = -77;

// Decides who may send what in a room, by one table for all features, in Rights.cpp. A new call, event, request, notice
// or value needs a row there. Without one it is closed: a player's value to all but that player, everything else to all
// but the deciding device.
class Rights {
 public:
  enum What : uint8_t { Call, Event, Request, Notice, RoomInfo, PlayerInfo };
  // Several are a sum: one is enough.
  enum Who : uint16_t {
    Service = 0,      // nobody in the room
    Own = 1,          // the player it belongs to: one's own values, body and things
    Master = 2,       // the device that decides at the moment; it can be a learner's
    Order = 4,        // who keeps order: the scene's owner, administrators, and those whom they promoted
    Hosts = 8,        // who may host the scene, and those who keep order
    Lead = 16,        // hosts and who makes the scene; in a ready-made space, which has no owner, also the master
    Edit = 32,        // who may edit the scene
    Write = 64,       // who may write its scripts
    Admin = 128,      // administrators
    Opener = 256,     // who opens the room, as it opens
    First = 512,      // everybody, while there is no such value
    All = 1024,       // everybody in the room
    ToMaster = 2048,  // everybody, if the master alone hears it
    Asked = 4096,     // whom the receiver has asked for it
    Writer = 8192,    // whose program wrote the value that is there
    // No right: this value of a player lasts as long as the session. Whoever leaves finds it again on return, and the
    // session's record holds its last state.
    Lasting = 16384,
    // Hosts and the master; others if a script of the scene does it. The room can't know: the receiver asks.
    Script = All,
    AsElse = 0xFFFF
  };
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

  Rights(std::initializer_list<Row> rows);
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
