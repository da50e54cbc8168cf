#pragma once
#include "app/network/hub/QueltCreatorNet.h"

namespace Quelt::Creator {

// What the room still keeps of the session that ended last. People whose line was down at its end are in it until they
// are back: what they did is decided with these values, and their results show them.
class EndedSession {
 public:
  static constexpr std::string_view Prefix = "was.";  // of the room, before the name that the value had
  static inline PerRun<std::vector<std::string>>
      Kept;  // how the names of these values begin; each feature adds its own

  // On the deciding device, as it removes the session's values: these go together with that.
  static void Keep(RoomTable& changes);
  static void Forget();  // nobody is in it any more

  static std::string Key(std::string_view key) { return std::string(Prefix).append(key); }
  static std::vector<std::pair<std::string, std::string>> StartingWith(std::string_view prefix) {
    return QueltCreatorNet::RoomInfoStartingWith(Key(prefix));
  }
};

}  // namespace Quelt::Creator
