/*
 * Gives reading and watching windows their common look, in two ways. Build makes a whole frame on
 * a canvas: a veil that closes it, a card, a plate behind it and a head with name and cross. On
 * restyles a dialog that exists already and adds lines below its head and above its footer.
 */
#include "app/interface/panels/ViewingFrame.h"

#include "app/interface/kit/QueltPaper.h"
#include "app/interface/panels/CreatorModal.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/interface/panels/PlayPaper.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/interface/widgets/QueltButton.h"
#include "app/interface/widgets/QueltDialogFrame.h"
#include "app/interface/widgets/QueltSmallWidgets.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

namespace {

// From edge to edge of the card, halfway to the part beside this one.
Image& AddLine(Node& row, float edge, float away, float beyond) {
  Image& line = Factory::Divider(row, "Line");
  CreatorUI::Loose(line);
  // An edge of 0 is the bottom of the row and 1 its top. The line is as wide as the row plus the
  // size set next, so 20 beyond makes it 40 wider, 20 on each side.
  line.box().SetAnchors({0, edge}, {1, edge}).SetPivot({0.5f, 0.5f});
  line.box().SetSizeDelta({2 * beyond, 1}).SetAnchoredPosition({0, away});
  return line;
}

// On phones, the bar may stand in the head, where no line is above it.
class LineAboveBar final : public Component {
 public:
  Ref<Image> line;
  Ref<Node> card;
  // Compared in each late frame, so the line goes and comes back as the bar changes its parent.
  void OnLateFrame() override { line->SetEnabled(node().parent() == card.Get()); }
};

}  // namespace

ViewingFrame ViewingFrame::Build(Node& canvas, std::string_view name, const Action<>& close) {
  constexpr float Cross = 36, Corner = 16;
  Image& veil = UI::QueltDialogFrame::Veil(canvas, "Scrim");
  veil.pointerTarget = true;
  Box& card = Factory::Rect(veil, "Card");
  veil.node()
      .Add<UI::QueltBackdropDismiss>([&](UI::QueltBackdropDismiss& made) { made.dialog = card; })
      .dismissed.Listen(close);
  Factory::Column(card, 0);
  card.node().Add<UI::QueltPaper>().window = true;
  Image& plate = Factory::Panel(card, "Plate", ColorRole::Background, Corner);
  // The plate takes the pointer too, so that a click between the parts of the card meets the card
  // and not the veil behind it.
  plate.pointerTarget = true;
  CreatorUI::Loose(plate);
  const bool isPhone = UI::QueltPhoneSize::IsPhone();  // there, the card fills the screen: round corners lie beyond it
  Factory::Stretch(plate.box(), isPhone ? -Corner : 0);

  Box& head = Factory::Rect(card, "Head");
  Factory::Row(head, 12, {Side, Side, 0, 0});
  Factory::Size(head, -1, HeadHeight, 1);
  ::Label& title = Factory::Text(head, "Title", TextRole::Heading, "", name, Align::MiddleLeft);
  title.SetWrap(false).SetTags(false).SetOverflow(Overflow::Ellipsis);
  // The title takes the width that is left, which keeps the cross, with its fixed 36 units, at the
  // end of the head.
  Factory::Size(title, -1, -1, 1);
  Factory::Size(CreatorUI::IconButton(head, "Close", "close", "common.close", close), Cross, Cross, 0, 0);
  Factory::Divider(card, "HeadLine");
  // These are references to parts that live below the canvas, so the frame must not be used once
  // they are destroyed.
  return {card, head, title};
}

void ViewingFrame::On(CreatorModal& modal) {
  constexpr float Gap = 16, Edge = 12, BeyondPhones = 400;
  PlayPaper::Under(modal);
  auto& themed = *modal.title->node().Get<UI::QueltThemedText>();
  themed.role = TextRole::Heading;
  themed.Apply();
  const bool isPhone = UI::QueltPhoneSize::IsPhone();  // there, the window has a place of its own for its parts
  auto& rows = *modal.card->node().Get<ColumnLayout>();
  rows.SetSpacing(Gap);
  if (!isPhone) rows.SetPadding({Side, Side, Edge, Edge});
  // Elsewhere the rows are inset by Side, so reaching 20 further brings a line just to the card's
  // edges.
  const float beyond = isPhone ? BeyondPhones : Side;
  // Half of the gap of 16: the line lies 8 below the head, and the next one 8 above the footer.
  AddLine(modal.head->node(), 0, -Gap / 2, beyond);
  Image& above = AddLine(modal.footer->node(), 1, Gap / 2, beyond);
  if (!isPhone) return;
  modal.footer->node().Add<LineAboveBar>([&](LineAboveBar& made) {
    made.line = above;
    made.card = modal.card->node();
  });
}

}  // namespace Quelt::Creator
