/*
 * Builds the card of a short question as a column of fixed width, in which the parts stand in the
 * order of the calls. So title and words have to be added before the first answer, which makes the
 * row that later answers join. The look is a separate step: IsAboutPlay gives the value that
 * BeLight takes.
 */
#include "app/interface/questions/QuestionCard.h"

#include "app/interface/focus/QueltHoldsFocus.h"
#include "app/interface/kit/QueltPaper.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/interface/widgets/QueltButton.h"
#include "app/interface/widgets/QueltDialogFrame.h"
#include "app/interface/widgets/Repaint.h"

namespace Quelt::UI {

using Factory = QueltUIFactory;

Box& QuestionCard::Make(Node& parent, std::string name) {
  Box& card = QueltDialogFrame::Card(parent, std::move(name), {Width, 0}, &QueltLift::Dialog);
  Factory::Column(card.node(), 16, {28, 28, 26, 24});
  return card;
}

// Names that people gave may stand in title and words.
Label& QuestionCard::Title(Node& card, std::string_view key, std::string_view literal) {
  return Factory::Text(card, "Title", TextRole::Heading, key, literal, Align::MiddleLeft).SetTags(false);
}

Label& QuestionCard::Words(Node& card, std::string name, std::string_view key, std::string_view literal) {
  return Factory::Text(card, std::move(name), TextRole::BodySmall, key, literal).SetTags(false);
}

QueltButton& QuestionCard::Answer(Node& card, std::string name, std::string_view key, ButtonVariant variant) {
  constexpr float Height = 44, WayOut = 140, Step = 160;
  // The row is found by its name: the first answer makes it, later ones are put beside it.
  Node* row = card.Child("Buttons");
  if (!row) {
    row = &Factory::Rect(card, "Buttons").node();
    Factory::Row(*row, 12, {0, 0, 8, 0}, Align::MiddleRight);
    Factory::Size(*row, -1, 52, 1);
  }
  QueltButton& made = Factory::Button(*row, std::move(name), key, variant);
  // A secondary answer is at least 140 wide, one of another variant 160; longer words can make
  // either wider.
  Factory::Size(made, -1, Height).SetMinWidth(variant == ButtonVariant::Secondary ? WayOut : Step);
  return made;
}

bool QuestionCard::IsAboutPlay() {
  const QueltHoldsFocus* under = QueltHoldsFocus::Current();
  // Where nothing holds the focus there is no window to compare with, so OverPlay decides.
  return under ? QueltPaper::IsWindow(under->node()) : (*QueltPopup::OverPlay)();
}

void QuestionCard::BeLight(Node& card, bool light) {
  QueltPaper& paper = card.Need<QueltPaper>();
  paper.window = true;
  paper.SetEnabled(light);
  // This needs a card with a child named Plate that carries a themed image.
  card.Child("Plate")->Get<QueltThemedImage>()->role = light ? ColorRole::Background : ColorRole::Surface;
  Repaint(card);
}

}  // namespace Quelt::UI
