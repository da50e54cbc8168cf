/*
 * Gives texts a theme with other letter sizes when their node lies below such a card, or below a
 * near one on a headset. ThemeAt copies the current theme into one shared object and changes only
 * the typography there; elsewhere callers get the current theme itself. Enabling a card applies
 * the texts already below it again.
 */
#include "app/interface/kit/QueltWorkLetters.h"

#include "app/interface/kit/QueltNearLetters.h"
#include "app/interface/kit/QueltThemed.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "base/PerRun.h"
#include "engine/scene/Node.h"

namespace Quelt::UI {

namespace {
PerRun<Own<QueltTheme>> forWork;

bool CountsHere(const QueltWorkLetters& letters) { return QueltPhoneSize::IsPhone() || letters.larger > 1; }
}  // namespace

QueltTheme* QueltWorkLetters::ThemeAt(const Node& node) {
  QueltTheme* current = QueltThemes::Current();
  const auto* here = current ? node.Above<QueltWorkLetters>() : nullptr;
  if (here && !CountsHere(*here)) here = nullptr;
  const bool near = current && DeviceManager::IsHeadset() && node.Above<QueltNearLetters>();
  if (!here && !near) return current;
  // One object serves all calls and each fills it anew, so a result holds only until the next
  // call, which may be for another node.
  Own<QueltTheme>& theme = *forWork;
  if (!theme) theme = Make<QueltTheme>();
  theme->palette = current->palette;
  theme->metrics = current->metrics;
  theme->motion = current->motion;
  theme->typography = current->typography;
  QueltTheme::Typography& letters = theme->typography;
  if (near) {
    letters.caption = 14.5f;  // the longest names of its buttons just fit
    letters.overline = letters.bodySmall = 15.5f;
    letters.body = 16;
    return theme.Get();
  }
  // On a board, small print would be smaller than all that stands beside it.
  if (!QueltPhoneSize::IsPhone()) {
    letters.caption = letters.overline = letters.bodySmall = letters.body;
    return theme.Get();
  }
  // With larger at 1.2, the small roles get 20.4 and body 21; the headings below don't grow with
  // it.
  letters.caption = letters.overline = letters.bodySmall = 17 * here->larger;
  letters.body = 17.5f * here->larger;
  letters.subheading = 20;
  letters.heading = 23;
  letters.title = 26;
  return theme.Get();
}

float QueltWorkLetters::ShareAt(const Node& node) {
  return QueltPhoneSize::IsPhone() && !node.Above<QueltWorkLetters>() ? QueltPhoneSize::ShareOfLetters(node) : 1;
}

void QueltWorkLetters::OnEnable() {
  if (!CountsHere(*this)) return;
  for (QueltThemedText* text : node().AllBelow<QueltThemedText>()) text->Apply();
}

}  // namespace Quelt::UI
