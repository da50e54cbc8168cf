/*
 * Builds a pressable card from an ActionCardLook, in one of two shapes. Without a picture, a large
 * sign stands beside the words; with one, the picture lies above them and the sign moves, smaller,
 * into the title's row. The words are built the same way for both, and the press belongs to the
 * card as a whole. The title's row is returned, so that the caller can put a button into it.
 */
#include "app/interface/panels/ActionCard.h"

#include "app/interface/cards/QueltCardFeel.h"
#include "app/interface/cards/QueltThumbFill.h"
#include "app/interface/panels/LitStage.h"
#include "app/interface/panels/ShelfCard.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "engine/interface/graphics/Masks.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

Box& ActionCard(Node& parent, const ActionCardLook& look) {
  // Cards of phones are wider: lower pictures there would cut off heads.
  const float pictureHeight = UI::QueltPhoneSize::IsPhone() ? 144 : 100;
  const bool hasPicture = !look.picture.empty();
  Image& card = Factory::Panel(parent, look.name, ColorRole::SurfaceRaised, ShelfCard::Corner);
  Factory::Size(card, -1, -1, 1).SetMinHeight(68);
  if (!hasPicture) {
    Factory::Row(card, 12, {14, 12, 10, 10});
    LitStage::Sign(card.node(), look.icon, 44);
  } else {
    Factory::Column(card, 0);
    Image& frame = Factory::Panel(card, "Picture", ColorRole::SurfaceSunken, ShelfCard::Corner);
    Factory::Size(frame, -1, pictureHeight, 1);
    frame.node().Add<ShapeMask>();
    UI::QueltThumbFill::Show(frame.node(), look.picture).Forget();
  }
  Box& words = CreatorUI::Column(card.node(), "Words", 0,
                                 hasPicture ? Padding{ShelfCard::Side, ShelfCard::Side, 8, 10} : Padding{});
  Factory::Size(words, 0, -1, 1);
  Box& top = CreatorUI::Row(words, "Top", 8, 28);
  if (hasPicture) CreatorUI::Icon(top, look.icon, 22);
  Label& title = CreatorUI::Words(top, look.title, TextRole::BodyStrong);
  title.SetWrap(false).SetOverflow(Overflow::Ellipsis);
  // It asks for no width of its own and takes what is left, so a long title is cut rather than
  // widening the card.
  Factory::Size(title, 0, 28, 1);
  if (!look.line.empty())
    CreatorUI::Words(words, look.line, TextRole::Caption, ColorRole::TextSecondary).SetWrap(true).SetMaxLines(3);
  UI::QueltCardFeel::Press(card.node(), card).clicked.Listen(look.press);
  return top;
}

}  // namespace Quelt::Creator
