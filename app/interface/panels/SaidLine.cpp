/*
 * Turns a plate into a line of speech: a face at the left, and beside it a column with the
 * speaker's name above the words. On builds the parts and stores them in the component, and the
 * other methods rely on these, so a line has to come from On. Hug is optional and makes the line
 * fit itself anew whenever its words are rewritten; an owner that knows the width calls FitIn
 * itself.
 */
#include "app/interface/panels/SaidLine.h"

#include "app/interface/notices/ScreenCard.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/interface/widgets/QueltLayoutFits.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;
using UI::QueltPhoneSize;

namespace {

// Used both to build the row and to work out in FitIn what is left for the words, so the two
// agree.
constexpr float FaceSize = 48, BesideFace = 12;

void Write(Label& label, Color ink) {
  label.node().Get<UI::QueltThemedText>()->SetEnabled(false);  // it is white in every theme
  label.SetColor(ink);
  label.SetTags(false);  // people write them
}

}  // namespace

SaidLine& SaidLine::On(Node& plate, float letters) {
  if (auto* themed = plate.Get<UI::QueltThemedImage>()) themed->SetEnabled(false);
  plate.Get<Image>()->SetColor(Paper);
  if (Node* edge = plate.Child("Edge")) edge->SetActive(false);
  SaidLine& line = plate.Add<SaidLine>();
  const float growth = QueltPhoneSize::OfPlates(plate);
  Box& row = CreatorUI::Row(plate, "Said", BesideFace, -1, Align::UpperLeft);
  line.face_ = FaceDisc::Add(row, FaceSize);

  Box& column = CreatorUI::Column(row, "Lines", 2);
  Factory::Size(column, -1, -1, 1);
  line.who_ = Factory::Text(column, "Who", TextRole::Overline);
  Write(*line.who_, NameInk);
  line.who_->SetUpperCase(true)
      .SetWrap(false)
      .SetOverflow(Overflow::Ellipsis)
      .SetSize(QueltPhoneSize::Letters(DeviceManager::IsMobile() ? 16 : 14, growth));
  line.words_ = Factory::Text(column, "Words", TextRole::Body);
  Write(*line.words_, Ink);
  line.words_->SetWrap(true).SetSize(QueltPhoneSize::Letters(letters, growth));
  return line;
}

// An empty name hides its label, so the words move up. For somebody who plays, the face is given
// no name, while the label still shows it.
void SaidLine::SetWho(const std::string& name, bool plays) {
  who_->SetText(name);
  who_->node().SetActive(!name.empty());
  face_->ShowSpeaking(plays ? std::string() : name);
}

void SaidLine::Hug() {
  // On lets the column grow into spare width. That is taken back for every part between the words
  // and the plate, or the line would stay wide however short its words are.
  for (Node* part = words_->node().parent(); part != &node(); part = part->parent()) Factory::Size(*part, -1, -1, 0);
  // The width comes from two levels above the plate, so the plate must already hang there when Hug
  // is called.
  words_->rewritten.Listen(Action<>(this, [this, place = Ref<Box>(node().parent()->parent()->Get<Box>())] {
    constexpr float Padding = 34;
    if (place) FitIn(place->width() - Padding);
  }));
}

// Its lines are about equally long.
void SaidLine::FitIn(float widest) {
  constexpr float Least = 240;
  // With 600 to fill, 600 - 48 - 12 leaves 540: words that want 300 get 300, those that want 800
  // get 540. With 200, the 140 left are raised to 240, so a line can become wider than `widest`.
  const float width = std::min(words_->Preferred().x, std::max(widest - FaceSize - BesideFace, Least));
  UI::QueltEvenLines::Fit(*words_, width);
  // The margins that stand after the fit are turned into a narrower label: a width of 540 with 30
  // at the left becomes 480 with no margins. Rounding up keeps a fraction from costing the last
  // word its place.
  const float spare = 2 * words_->margins().left;
  words_->SetMargins({}).node().Need<LayoutSize>().SetPreferredWidth(std::ceil(width - spare));
}

}  // namespace Quelt::Creator
