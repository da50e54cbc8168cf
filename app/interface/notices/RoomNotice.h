#pragma once
#include <string>
#include <string_view>

namespace Quelt::UI {

// Tells of what has happened in the room, such as that somebody has come or gone. Several at once become one notice
// with their number: the text `key` has a name in it, `key`.many how many they are. While a window is open over the
// room, or somebody speaks, the notice waits.
//   RoomNotice::Tell("world.joined", name, "person_add");
class RoomNotice {
 public:
  static void Tell(std::string_view key, const std::string& name, std::string_view icon, bool isGain = false);
  static bool Now();  // what QueltToasts shows comes from here
};

}  // namespace Quelt::UI
