#pragma once

class RoomPlayer;

// Who makes the open scene with its owner. The service tells everybody in the room, at once when it changes.
namespace SceneMakers {

bool Includes(const RoomPlayer* person);
bool IncludesMe();  // outside a room, everybody works for themselves

}  // namespace SceneMakers
