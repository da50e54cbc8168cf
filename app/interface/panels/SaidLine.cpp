#include "app/interface/panels/SaidLine.h"

#include "app/interface/kit/QueltSprites.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/interface/panels/LitStage.h"
#include "engine/interface/graphics/Masks.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

namespace {

constexpr float FaceSize = 48;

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
  Box& row = CreatorUI::Row(plate, "Said", 12, -1, Align::UpperLeft);
  Image& disc = CreatorUI::Dot(row, {1, 1, 1, 1}, FaceSize);
  LitStage::Paint(disc, FaceSize / 2);
  disc.node().name = "Face";
  disc.node().Add<ShapeMask>();
  disc.node().SetActive(false);
  Box& picture = Factory::Rect(disc, "Picture");
  Factory::Stretch(picture);
  line.face_ = picture.node().Add<Image>([](Image& made) { made.pointerTarget = false; });
  line.face_->SetKeepsAspect(true);

  Box& column = CreatorUI::Column(row, "Lines", 2);
  Factory::Size(column, -1, -1, 1);
  line.who_ = Factory::Text(column, "Who", TextRole::Overline);
  Write(*line.who_, NameInk);
  line.who_->SetUpperCase(true).SetWrap(false).SetOverflow(Overflow::Ellipsis).SetSize(14);
  line.words_ = Factory::Text(column, "Words", TextRole::Body);
  Write(*line.words_, Ink);
  line.words_->SetWrap(true).SetSize(letters);
  return line;
}

void SaidLine::ShowFace(const Picture& face) {
  ++speakers_;
  face_->node().parent()->SetActive(false);
  if (face) Run(Fetch(face));
}

Routine SaidLine::Fetch(Picture face) {
  const int speaker = speakers_;
  const Own<Sprite> sprite = co_await face();
  if (!sprite || speaker != speakers_) co_return;
  face_->SetSprite(sprite);
  face_->node().parent()->SetActive(true);
}

}  // namespace Quelt::Creator
