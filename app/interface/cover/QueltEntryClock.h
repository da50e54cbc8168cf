#pragma once
#include <string_view>

// Writes into the log how long each step on the way into a room took.
class QueltEntryClock {
 public:
  static void Begin(std::string_view text);
  static void Continue(std::string_view text);  // begins anew when the last mark is long past
  static void Mark(std::string_view text);      // nothing, unless an entry is timed
  static void Note(std::string_view text);      // without its time then
  static void End(std::string_view text);       // from now on long frames in the room are watched
  static bool Running();
};
