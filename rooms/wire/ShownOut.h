#pragma once

// Whom the service shows out of a room, because of the scene: it tells them why, as a value of the room that only they
// get, right before they have left.
namespace Protocol::ShownOut {

inline constexpr const char *Key = "shownOut", *Deleted = "deleted", *Closed = "closed";

}  // namespace Protocol::ShownOut
