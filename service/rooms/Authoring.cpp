/*
 * Sorts calls and changed properties by their names alone, and keeps no state. Calls are compared
 * with fixed lists or beginnings, in exact spelling, and a name that fits nowhere gets false.
 */
#include "service/rooms/Authoring.h"

#include <algorithm>
#include <array>

#include "rooms/Calls.h"

// The whole name must match, so a call marked as play is none of these.
bool Authoring::IsCall(std::string_view name) {
  constexpr std::array<std::string_view, 8> Calls{
      "RPC_PageCrud",  "RPC_MessageCrud",     "RPC_ApplyPageReload", "RPC_ApplyPageReloadCompressed",
      "RPC_PageSaved", "RPC_AccessRequested", "RPC_AccessGranted",   "RPC_AccessDenied"};
  return std::ranges::find(Calls, name) != Calls.end();
}

// Play's mark decides which rule holds. RPC_SetName by itself changes an element, but not with the
// mark in front; RPC_Set_Element_Props does either way.
bool Authoring::ChangesElement(std::string_view name) {
  if (name.starts_with(Calls::ByPlay)) {
    // An element has its settings once: there are none of play that could be kept apart.
    while (name.starts_with(Calls::ByPlay)) name.remove_prefix(Calls::ByPlay.size());
    return name == "RPC_Set_Element_Props";
  }
  constexpr std::array<std::string_view, 15> Makers{"RPC_Photon_Props_and_spawn",
                                                    "RPC_Set_Element_Props",
                                                    "RPC_SetName",
                                                    "RPC_SetMeshRenderer",
                                                    "RPC_SetActive",
                                                    "RPC_SetPivot",
                                                    "SetTypeManualy",
                                                    "UpdateTextMessage",
                                                    "UpdateTextSize",
                                                    "UpdateTextColor",
                                                    "ChangeType",
                                                    "ChangeIntensity",
                                                    "ChangeColor",
                                                    "ChangeRange",
                                                    "ChangeAngle"};
  // Any ending after this beginning counts, so such calls need no entry in the list above.
  return name.starts_with("RPC_Set_Object_") || std::ranges::find(Makers, name) != Makers.end();
}

// One such key among many is enough. Keys that aren't text are passed over, and an empty table
// removes nothing.
bool Authoring::Removes(const RoomTable& changes) {
  return std::ranges::any_of(changes.begin(), changes.end(), [](const RoomTable::Entry& entry) {
    const std::string* key = entry.key.text();
    return key && key->starts_with("quelt.removed.");
  });
}
