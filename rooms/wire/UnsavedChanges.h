#pragma once

// What a room's properties say of changes that nobody has saved yet. They end with the room.
namespace UnsavedChanges {
// With the id of an element of its scene: the record as it was before its makers changed it.
inline constexpr const char* Before = "quelt.before.";
// With the same id: the names of those who have changed it, a line for each.
inline constexpr const char* By = "quelt.by.";
// The last maker has left and didn't want to save: the room needs to wait for nobody.
inline constexpr const char* LetGo = "quelt.letGo";
// Scenes from before the scripts: how often makers have changed their events, and up to which change they are saved.
inline constexpr const char *EventsChanged = "older.turn", *EventsSaved = "older.saved";
}  // namespace UnsavedChanges
