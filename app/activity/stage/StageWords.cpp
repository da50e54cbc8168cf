/*
 * Makes a label through the common factory, then takes it out of the theme's hands and applies the
 * given look.
 */
#include "app/activity/stage/StageWords.h"

#include "app/interface/kit/QueltUIFactory.h"
#include "app/interface/screen/QueltPhoneSize.h"

namespace Quelt::Creator {

Label& StageWords::Add(Node& parent, std::string name, std::string_view words, const Look& look) {
  Label& label = UI::QueltUIFactory::Text(parent, std::move(name), UI::TextRole::Body);
  // Has to go before the look is set, and must be there: the pointer isn't checked.
  DestroyNow(*label.node().Get<UI::QueltThemedText>());
  label.SetTags(false)
      .SetSize(UI::QueltPhoneSize::Letters(look.size))
      .SetBold(look.bold)
      .SetItalic(look.italic)
      .SetUpperCase(look.upper);
  label.SetLetterSpacing(look.spacing).SetLineSpacing(0).SetWrap(look.wraps).SetAlign(look.align, AlignY::Middle);
  label.SetText(words).SetColor(look.colour);
  return label;
}

}  // namespace Quelt::Creator
