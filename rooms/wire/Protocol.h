#pragma once
#include "rooms/wire/Wire.h"

// The messages between a room client and the service. A message of the line is a row of records, each with its length,
// a kind and its contents; a client's messages begin with the server's time at which they were sent.
namespace Protocol {

// Raise it whenever what is said changes. The service still talks with clients from `OldestVersion` on. What it stores
// of its rooms carries the number as well, since that holds records: it reads all older forms, or puts them aside.
inline constexpr uint32_t Version = 3, OldestVersion = 1;
inline constexpr size_t LargestRecord = 1 << 20, LargestMessage = LargestRecord + (64 << 10);
inline constexpr const char *RoomPath = "/rooms", *VoicePath = "/voice";
// Each player gives out the numbers of his own range; below it are the objects of the scene.
inline constexpr int32_t ViewsPerPlayer = 100000;
inline constexpr int32_t Creator(int32_t view) { return view / ViewsPerPlayer; }

enum class Say : uint8_t {  // what a client says
  Hello = 1,                // version, table with "ticket", "version", "platform"
  Back,                     // version, room, actor, secret: to a place that is kept
  Clock,                    // its own time, which comes back
  Lobby,                    // 1 enters, 0 leaves
  Join,                     // how, name, expected properties, options, nickname, player's properties
  Leave,                    // 1 keeps the place
  Event,                    // code, receivers, keeping, content
  Call,                     // view, name, receivers, kept, arguments
  ForgetCalls,              // view, 1, name, when that was said which takes their place; or view, 0, "": all of them
  Properties,               // actor or 0 for the room, changes, expected
  AskOwner,                 // view
  GiveOwner,                // view, actor
  FreeForAll,               // flag, views that anybody gets who asks, unless somebody holds them
  Stream,                   // view, values
  Follow,                   // voice: room, actor, secret
  Groups,                   // voice: the one spoken to, those listened to
  Voice,                    // voice: number of the frame, Opus
  Hold,                     // flag, a view that its owner has in his hands
  Sure,                     // number, then an event or properties: taken once, however often it is said
  Handled,                  // by the master: number of the last request that he has decided
  Heard,                    // number of the last waiting event that has come
};

enum class Tell : uint8_t {  // what the service says
  Welcome = 1,               // user id, server's time
  Refused,                   // message
  Clock,                     // the client's time, the server's time
  Lobby,                     // players online
  Joined,                    // see JoinedRoom
  JoinFailed,                // code, message
  Left,                      // the room was left as asked
  PlayerCame,                // actor, nickname, user id, properties
  PlayerLeft,                // actor, place kept, heir of what he owned
  Master,                    // actor
  Event,                     // sender, code, content
  Call,                      // sender, time, view, name, arguments
  Properties,                // actor or 0 for the room, changes
  OwnerAsked,                // view, actor who asks
  Owner,                     // view, actor
  OwnerRefused,              // view
  Stream,                    // sender, time, view, values
  Voice,                     // sender, number of the frame, Opus
  Following,                 // voice: the room is followed
  Asked,                     // to the master: number of the request, then what belongs to an event
  Taken,                     // number of the last sure record that has come
  Played,                    // as Stream, by somebody who may not edit the scene
  Waited,                    // number, then what belongs to an event: told again until it is heard
  NotTaken,                  // what was refused, in words: there is no room for it (from version 2 on)
};

enum class How : uint8_t { ByName, Match, MatchOrCreate, Create };
enum class To : uint8_t { Others, All, Master, Some };
enum class Keep : uint8_t { No, Yes, Remove, UntilHeard };  // the last: by each of its receivers, also those away

// Why a join failed. Anything but Present is final.
inline constexpr int NoMatch = 32760, StillPresent = 32746, NoRoom = 32758, Full = 1, NameTaken = 2, PlaceGone = 3,
                     NotAllowed = 4, SentOut = 5, GoesOnElsewhere = 6;

// Of a player who has come back, or goes on at another device: the numbers that they had before, as "3,7". The first
// stays the same however often they come back.
inline constexpr const char* NumbersBefore = "before";

// Of a guest for show, who came with somebody's program and bears their account.
inline constexpr const char* ForShow = "extra";

// The room property by which people find each other. It stays as the room was opened with.
inline constexpr const char* MatchKey = "MatchKey";

// Stands in the room's properties while the service can't write: what changes is lost if it ends.
inline constexpr const char* Unsaved = "unsaved";

// The events that make objects and delete them; their content names one under "photonviewid".
inline constexpr uint8_t Spawned = 22, Deleted = 23;

struct RoomOptions {
  uint32_t players = 20, placeKept = 60000, emptyKept = 30000;  // milliseconds
  RoomTable properties;
  RoomList shown;  // keys by which it can be found
};

// Closing a line with this plus a cause's number tells the client why.
inline constexpr int CauseCode = 4000;

// Appends a record; `fill` writes what belongs to it.
template <class Kind, class F>
void Append(std::string& to, Kind kind, F fill) {
  static thread_local std::string body;
  body.clear();
  body += static_cast<char>(kind);
  WireWriter writer(body);
  fill(writer);
  WireWriter(to).Text(body);
}

}  // namespace Protocol
