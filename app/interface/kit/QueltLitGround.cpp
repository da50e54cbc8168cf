/*
 * Marks a card as chosen through a component that is enabled while the card is lit. Set switches
 * it, shows or hides the edge and applies the muted words below again. Ink and IsBelow answer from
 * the ground above the words and whether it is enabled, so no word has to keep the state itself.
 */
#include "app/interface/kit/QueltLitGround.h"

#include "app/interface/kit/QueltPaper.h"
#include "app/interface/kit/QueltUIFactory.h"

namespace Quelt::UI {

namespace {

bool IsMuted(const QueltThemedText& words) {
  // An override decides alone. Without one, the colour that the theme gives the text's role
  // counts.
  if (words.colorOverride != ColorRole::None) return words.colorOverride == ColorRole::TextMuted;
  const QueltTheme* theme = QueltThemes::Current();
  return theme && theme->Resolve(words.role).color == ColorRole::TextMuted;
}

float CornerOf(const Image& face) {
  constexpr float Round = 64, Usual = 10;
  const Own<Sprite>& shape = face.sprite();
  if (!shape) return Usual;
  if (face.mode() == Image::Mode::Whole) return Round;
  // A border of 20 at 100 pixels per unit and a multiplier of 2 gives a corner of 10.
  return shape->borders.left * 100 / (shape->pixelsPerUnit * face.multiplier());
}

}  // namespace

void QueltLitGround::ShowEdge(Image* face, bool lit) {
  constexpr int Thickness = 2;
  // A card copied with its edge has the node, but not the reference to it. Finding it by name
  // avoids a second edge.
  if (Node* copied = face && !*edge_ ? face->node().Child(Edge) : nullptr) edge_ = Ref<Image>(copied->Get<Image>());
  if (!*edge_ && lit && face) {
    edge_ = QueltUIFactory::Outline(face->node(), std::string(Edge), ColorRole::TextMuted, CornerOf(*face), Thickness);
    QueltUIFactory::Size(**edge_).SetIgnored(true);
  }
  if (*edge_) (*edge_)->node().SetActive(lit);
}

void QueltLitGround::Set(Node& card, bool lit, Image* face) {
  auto* ground = card.Get<QueltLitGround>();
  // A card without this component counts as unlit, so putting out a card that was never lit adds
  // nothing.
  if ((ground && ground->enabled()) == lit) return;
  if (!ground) ground = &card.Add<QueltLitGround>();
  // Comes before the words are applied again, because Ink goes by the enabled state.
  ground->SetEnabled(lit);
  ground->ShowEdge(face ? face : card.Get<Image>(), lit);
  for (QueltThemedText* words : card.AllBelow<QueltThemedText>()) {
    if (words->enabled() && IsMuted(*words)) words->Apply();
  }
}

ColorRole QueltLitGround::Ink(const Node& words, ColorRole usual) {
  const auto* ground = words.Above<QueltLitGround>();
  return ground && ground->enabled() && usual == ColorRole::TextMuted ? ColorRole::TextSecondary : usual;
}

bool QueltLitGround::IsBelow(const Node& words) {
  const auto* ground = words.Above<QueltLitGround>();
  return ground && ground->enabled();
}

}  // namespace Quelt::UI
