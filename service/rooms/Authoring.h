#pragma once
#include <cstdint>
#include <string_view>

#include "rooms/wire/Protocol.h"

// What changes the program of a space for everybody in the room: its pages, variables and messages. Other people's
// programs run it, and authors save it, so only those may send it who may write the program.
namespace Authoring {

bool IsCall(std::string_view name);
constexpr bool IsEvent(uint8_t code) { return code >= 100 && code <= 109; }
constexpr bool IsEdit(uint8_t code) { return code >= 100 && code <= 107; }

// What changes an element as its makers do, and is saved with the space by whoever saves next. Scripts and games send
// the same as calls of play, which everybody may.
bool ChangesElement(std::string_view name);
// Where an element belongs is saved as well. Whoever plays with it says it too, and is heard as play.
constexpr bool SaysWhereItBelongs(std::string_view name) { return name == "RpcFrozenPose" || name == "RpcCurrentPose"; }
constexpr std::string_view DeletedByPlay = "play:RPC_Deleted";  // told of what others delete
bool Removes(const RoomTable& changes);                         // the room remembers what makers removed

}  // namespace Authoring
