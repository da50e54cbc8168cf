#include "app/interface/kit/QueltChatWords.h"

#include "engine/interface/text/RightToLeft.h"

namespace Quelt::UI {

void QueltChatWords::Typed(Label* label, std::string_view text) {
  if (!label) return;
  const bool back = RightToLeft::Begins(text);
  label->SetTags(false).SetRightToLeft(back).SetText(back ? RightToLeft::FromItsEnd(text) : std::string(text));
}

}  // namespace Quelt::UI
