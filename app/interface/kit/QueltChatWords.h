#pragma once
#include "engine/interface/graphics/Label.h"

namespace Quelt::UI {

// Shows what people wrote as they wrote it: nothing in it is markup, and Arabic is read from the right.
class QueltChatWords {
 public:
  static void Typed(Label* label, std::string_view text);
};

}  // namespace Quelt::UI
