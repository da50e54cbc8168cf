#pragma once

// Turns day into night for everybody in the room, and back. Day is always what the space or the chosen look says.
class DayNightManager {
 public:
  static void Boot();
  static bool IsNight();
  static void ChangeTime();  // hosts and makers may
  static void SetDay();      // a sky that is picked at night must be seen
  // Night falls with the state of a lever or another control in the space, as long as that is there.
  static constexpr const char* AsLamp = "night";
  static void Follow(bool control);
};
