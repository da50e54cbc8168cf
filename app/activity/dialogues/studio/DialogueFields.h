#pragma once
#include "app/activity/dialogues/studio/DialoguePlace.h"
#include "app/interface/panels/CreatorUI.h"

namespace Quelt::Creator {

class DialogueStudio;

// Fields for the words of a dialogue and who says them: for the details, and for the window of a line.
class DialogueFields {
 public:
  static constexpr size_t LongestText = 500;
  // Its name stands beside it or, with no width, above it.
  static void Speaker(Node& parent, DialogueStudio& studio, const DialoguePlace& place, float labelWidth = 90);
  static TextField& Words(Node& parent, DialogueStudio& studio, const DialoguePlace& place, const std::string& language,
                          float height);
  static void Moods(Node& parent, DialogueStudio& studio, const DialoguePlace& place, int columns = 3);
  // Writes what is typed into the dialogue, letter by letter.
  static void Follow(TextField& field, DialogueStudio& studio, const DialoguePlace& place, const std::string& language);

  // A dropdown of words whose texts stand behind a key and the word.
  using Options = std::vector<std::string_view>;
  static DropDown& Choice(Node& parent, std::string_view key, const Options& words, std::string_view chosen,
                          const Action<const std::string&>& pick, float width = -1);
};

}  // namespace Quelt::Creator
