/*
 * Builds the pieces of a map of steps, which the map then places itself. Cards and end pills hang
 * from the upper left corner of the board, so their positions count from there with y going down
 * as negative numbers. Dots and signs are added to a piece afterwards and handed back, so that the
 * map can recolour or move them.
 */
#include "app/interface/panels/MapCard.h"

#include "app/interface/kit/LocalizedText.h"
#include "app/interface/kit/QueltLitGround.h"
#include "app/interface/notices/QueltTooltip.h"
#include "app/interface/panels/CardGround.h"
#include "app/interface/screen/FingerReach.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

Image& MapCard::Build(Node& board, const std::string& step) {
  constexpr float Corner = 14;
  Image& plate = Factory::Panel(board, "Node_" + step, ColorRole::SurfaceRaised, Corner);
  CreatorUI::Loose(plate);
  CreatorUI::Loose(Factory::Outline(plate, "Edge", ColorRole::Border, Corner));
  plate.box().SetAnchors({0, 1}).SetPivot({0, 1});
  plate.node().Add<::Button>([](::Button& button) { button.tinted = false; });  // for the keys
  return plate;
}

Box& MapCard::BuildEnd(Node& board, std::string name, std::string_view key, Side dotAt) {
  constexpr float BesideWords = 14, BesideDot = 22;
  Box& pill = CreatorUI::Pill(board, "", CreatorUI::C(ColorRole::SurfaceRaised), CreatorUI::C(ColorRole::TextPrimary),
                              TextRole::BodyStrong);
  UI::LocalizedText::Say(pill.node().Below<Label>(), key);  // also once the language is another
  pill.node().name = std::move(name);
  CreatorUI::Loose(pill);
  const bool left = dotAt == Side::Left;
  // The side with the dot gets 22 instead of 14, which keeps the words clear of the half of the
  // dot that lies on the pill.
  pill.node().Get<RowLayout>()->SetPadding({left ? BesideDot : BesideWords, left ? BesideWords : BesideDot, 8, 8});
  // The pivot is halfway up the left edge, unlike that of cards, so a pill is positioned by its
  // middle line.
  pill.SetAnchors({0, 1}).SetPivot({0, 0.5f}).SetSize({72, 36});
  // The key needs a second text beside it, with ".tip" at its end.
  UI::QueltTooltipTarget::Explain(&pill, std::string(key) + ".tip");
  return pill;
}

void MapCard::ShowChosen(Node& card, bool chosen) {
  Creator::ShowChosen(card, chosen);
  // The edge exists only if the shared `ShowChosen` has made one, hence the test.
  if (Node* edge = card.Child(UI::QueltLitGround::Edge)) edge->SetIndex(1);  // over the plain edge, below the dots
}

Image& MapCard::AddDot(Node& card, Side side, float down) {
  Image& dot = CreatorUI::Dot(card, CreatorUI::C(ColorRole::BorderStrong), SmallDot);
  dot.node().name = side == Side::Left ? "In" : "Out";
  CreatorUI::Loose(dot);
  // `down` is measured from the upper edge of the card. The centre of the dot sits on the side
  // edge, so 6 of its 12 stick out.
  dot.box().SetAnchors({side == Side::Left ? 0.0f : 1.0f, 1}).SetPivot({0.5f, 0.5f}).SetAnchoredPosition({0, -down});
  return dot;
}

Image& MapCard::AddPulled(Box& grab) {
  grab.node().Add<UI::FingerReach>([](UI::FingerReach& reach) { reach.around = 6; });
  Image& dot = CreatorUI::Dot(grab, CreatorUI::C(ColorRole::TextSecondary), UI::FingerReach::Dot());
  CreatorUI::Loose(dot);
  // The dot is shifted within what can be grabbed, so the area for pointers and the visible dot
  // needn't have the same centre.
  dot.box().SetAnchors({0.5f, 0.5f}).SetPivot({0.5f, 0.5f}).SetAnchoredPosition({UI::FingerReach::BesideCard(), 0});
  return dot;
}

Image& MapCard::AddSign(Node& parent, std::string_view icon, Color colour, float size) {
  // The plate is a faint tint of the colour that the sign has in full, so one colour sets both.
  Image& plate = CreatorUI::Dot(parent, colour.WithAlpha(0.18f), size, false);
  Image& sign = CreatorUI::Icon(plate, icon, size * 0.66f);
  sign.SetColor(colour);
  sign.pointerTarget = false;
  sign.box().SetAnchors({0.5f, 0.5f}).SetAnchoredPosition({});
  return plate;
}

}  // namespace Quelt::Creator
