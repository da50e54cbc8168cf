#pragma once
#include "service/rooms/RoomState.h"

// Locks on the pages of a space's program: a table that the people of a room keep among its properties. The room
// enforces it: each writes only their own records, and nobody edits or takes a page that somebody else has.
namespace PageLocks {

constexpr std::string_view Property = "cobblenew_locks";
constexpr int32_t Lasts = 10000;  // milliseconds after its last renewal

constexpr bool Covers(uint8_t event) { return event >= 100 && event <= 107; }  // edits of a page
bool MayWrite(const RoomState& room, const RoomValue& table, int32_t actor, uint32_t now);
int32_t HolderOf(const RoomState& room, std::string_view page, uint32_t now);  // by actor; 0: nobody
bool MayEdit(const RoomState& room, std::string_view edit, int32_t actor, uint32_t now);

}  // namespace PageLocks
