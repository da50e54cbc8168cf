#pragma once
#include "engine/interface/graphics/Label.h"

namespace Quelt::UI {

// Shows what people wrote as they wrote it: nothing in it is markup. Which way it is read, labels see themselves.
//
//   QueltChatWords::Typed(label, scene.title);                                     a label for these words alone
//   label.SetText("<b>" + QueltChatWords::Plain(name) + "</b> has come");          words within markup
class QueltChatWords {
 public:
  static void Typed(Label* label, std::string_view text);
  static std::string Plain(std::string_view typed);

  // A chat message, with its sender above it; without one it is one's own. The label reads markup.
  static void Message(Label* label, std::string_view sender, std::string_view typed);
  static bool ReadsRightToLeft(std::string_view typed);  // for who aligns it
};

}  // namespace Quelt::UI
