#pragma once
#include "engine/interface/graphics/Label.h"

namespace Quelt::UI {

// Shows what people wrote as they wrote it: nothing in it is markup.
class QueltChatWords {
 public:
  static void Typed(Label* label, std::string_view text) {
    if (label) label->SetTags(false).SetText(text);
  }
};

}  // namespace Quelt::UI
