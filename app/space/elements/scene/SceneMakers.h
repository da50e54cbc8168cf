#pragma once

class RoomPlayer;

// Who makes the open scene with its owner. The service tells everybody in the room, at once when it changes.
namespace SceneMakers {

inline constexpr const char* Right = "ed";  // the value of a person that says so
bool Includes(const RoomPlayer* person);
bool IncludesMe();  // outside a room, everybody works for themselves
// Before something new is placed. Whoever may not is told so: others would not see it, and the next of them to save the
// scene would save it.
bool MayPlace();

}  // namespace SceneMakers
