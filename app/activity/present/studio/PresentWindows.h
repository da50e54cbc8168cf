#pragma once
#include <string>

#include "base/Action.h"
#include "base/Task.h"

namespace Quelt::Creator {

class CreatorModal;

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
  // Hides the window, and the editor below it, for so long: what one tries out is seen in the room.
  static Task<> StepAside(Ref<CreatorModal> window, float seconds);
  static void AskDelete(std::string_view bodyKey, Action<> yes);
};

}  // namespace Quelt::Creator
