#pragma once
#include <string>

#include "base/Action.h"

namespace Quelt::Creator {

// Where creators write the cards and the narration of a space: a window for one of each, and what makes new ones. What
// they change counts at once, for everybody in the room.
class PresentWindows {
 public:
  static std::string NewCard();  // all three answer with its id
  static std::string NewLine();
  static void AddTrack(Action<const std::string&> added = {});  // once they have picked a sound
  static void EditCard(const std::string& id);
  static void EditLine(const std::string& id);
  static bool Open();
  static void AskDelete(std::string_view bodyKey, Action<> yes);
};

}  // namespace Quelt::Creator
