#include "app/interface/widgets/QueltDialogFrame.h"

namespace Quelt::UI {

using Factory = QueltUIFactory;

// One strength for all of them: people still see where they are.
Image& QueltDialogFrame::Veil(Node& canvas, std::string name, float opacity) {
  constexpr float Strength = 0.7f;
  Image& veil = Factory::Panel(canvas, std::move(name), ColorRole::Overlay, 0);
  veil.node().Get<QueltThemedImage>()->opacity = std::min(opacity, Strength);
  Factory::Stretch(veil.box());
  return veil;
}

Box& QueltDialogFrame::Card(Node& parent, std::string name, Vector2 size, const QueltLift* lift) {
  constexpr float EdgedRadius = 20;
  Box& card = lift ? Factory::Rect(parent, std::move(name))
                   : Factory::Panel(parent, std::move(name), ColorRole::Surface, EdgedRadius).box();
  card.SetSize(size);
  if (size.y <= 0) card.node().Add<ContentFitter>().SetHeight(ContentFitter::Preferred);
  if (lift) {
    const QueltTheme* theme = QueltThemes::Current();
    AddCardBack(card, ColorRole::Surface, theme ? theme->metrics.radiusLarge : 16, *lift);
  } else {
    Factory::Size(Factory::Outline(card, "Edge", ColorRole::Border, EdgedRadius)).SetIgnored(true);
  }
  return card;
}

}  // namespace Quelt::UI
