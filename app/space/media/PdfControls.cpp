/*
 * Makes and updates the pill with two arrows and a page counter that hangs under a document. Build
 * creates it once for a board and ties the arrows to the board's Step; the board then calls Show
 * whenever its state may have changed. Show keeps no state of its own: it reads the page, the
 * count and the rights from the board, and places the pill anew each time, since pages differ in
 * height.
 */
#include "app/space/media/PdfControls.h"

#include "app/interface/focus/EditMode.h"
#include "app/interface/kit/LocalizedText.h"
#include "app/interface/kit/QueltIconSprites.h"
#include "app/interface/kit/QueltPaper.h"
#include "app/interface/widgets/QueltSmallWidgets.h"
#include "app/interface/widgets/QueltSwitch.h"
#include "app/people/pointing/GrowsToRead.h"
#include "app/space/elements/QueltElementProps.h"
#include "app/space/media/QueltPdfBoard.h"
#include "engine/interface/canvas/HitTester.h"

using namespace Quelt::UI;
using Factory = QueltUIFactory;

QueltButton& PdfControls::Arrow(Node& row, bool forward, float side, float picture) {
  QueltButton& button = Factory::IconButton(row, forward ? "PageNext" : "PagePrevious", forward ? 0xE5CC : 0xE5CB,
                                            forward ? "pdf.next" : "pdf.previous");
  button.node().Need<Box>().SetSize({side, side});
  Factory::Size(button, side, side, 0, 0);
  if (Image* icon = button.ShowPicture(Sign(forward))) icon->box().SetSize({picture, picture});
  // Without this, the lock could swallow the second of two quick presses, and each press is to
  // turn a page.
  if (auto* lock = button.node().Get<QueltPressLock>()) lock->cooldown = 0;
  return button;
}

PdfControls& PdfControls::Build(QueltPdfBoard& board) {
  Node& plate = board.node().AddHiddenChild("PdfControls");
  plate.layer = board.node().layer;
  plate.Add<Canvas>([](Canvas& canvas) {
    canvas.SetKind(Canvas::Kind::World);
    canvas.SetOrder(1);
    canvas.textSharpness = 4;
  });
  plate.Add<PointerTester>();
  plate.Add<RayTester>();
  plate.Add<QueltPaper>();
  plate.Need<Box>().SetPivot({0.5f, 1}).SetSize({Width, Height});  // it grows downwards, off the page
  plate.Add<GrowsToRead>();

  // A corner radius of half the height, 42 of 84, makes the ends round.
  Image& pill = Factory::Panel(plate, "Pill", ColorRole::Surface, Height / 2);
  Factory::Stretch(pill.box());
  auto* themed = pill.node().Get<QueltThemedImage>();
  themed->opacity = 0.92f;
  themed->Apply();
  Factory::Row(pill, 6, {10, 10, 6, 6}, Align::MiddleCenter);

  PdfControls& controls = plate.Add<PdfControls>();
  auto turns = [&](QueltButton& arrow, int step) {
    arrow.clicked.Listen(&board, [&board, step] { board.Step(step); });
    return Ref<QueltButton>(arrow);
  };
  // Arrow, counter, arrow: the row shows its children in the order in which they are added here.
  controls.back_ = turns(Arrow(pill, false, 68, 40), -1);
  Label& counter = Factory::Text(pill, "Counter", TextRole::Body, "", "", Align::MiddleCenter);
  auto* words = counter.node().Get<QueltThemedText>();
  words->keepAuthoredSize = true;
  words->SetColor(ColorRole::TextPrimary);
  counter.SetSize(30).SetWrap(false).SetOverflow(Overflow::Ellipsis);
  // The counter takes the width that the arrows leave.
  Factory::FillWidth(counter);
  controls.counter_ = counter;
  controls.next_ = turns(Arrow(pill, true, 68, 40), 1);
  return controls;
}

void PdfControls::Show(const QueltPdfBoard& board) {
  Place(board);
  // A document that failed counts as known, so that it isn't announced as still loading.
  bool known = board.Ready() || board.Unavailable();
  // While the space is edited, or for players who may not turn pages, the arrows vanish and the
  // counter stays.
  bool turns = board.Count() > 1 && board.Props().buttons && !EditMode::IsOn() && board.MayTurn();
  back_->node().SetActive(turns);
  next_->node().SetActive(turns);
  // On page 1 of 5 only the way on is open, on page 5 only the way back.
  back_->SetInteractable(board.Page() > 1);
  next_->SetInteractable(board.Page() < board.Count());
  LocalizedText::Say(counter_.Get(),
                     board.Unavailable() ? "pdf.unavailable"
                     : known             ? "pdf.pageShort"
                                         : "pdf.loading",
                     {int64_t{board.Page()}, int64_t{board.Count()}});
}

// Just under the page, however high that is.
void PdfControls::Place(const QueltPdfBoard& board) {
  const Node& page = board.page->node();
  // Makes the pill 0.34 of the page's longer side: with 1.2 m, a unit is 1.2 * 0.34 / 420, about
  // 0.00097 m, and the pill is 0.408 m wide.
  float width = board.Held(), unit = width * Share / Width;
  // The mesh knows nothing of the node's scale, hence the factor. Without a mesh the page is taken
  // for a square.
  float height = board.page->mesh() ? board.page->mesh()->bounds.size().y * std::abs(page.localScale().y) : width;
  // Half the page down from its middle, plus a gap of 3% of the longer side. On a page 1.2 m high
  // that is 0.6 + 0.036 = 0.636 m. The last number lifts the pill off the page's plane.
  Vector3 below{0, -0.5f * height - 0.03f * width, -0.01f};
  // The offset turns with the page, so that the pill stays at its lower edge when the page is
  // tilted.
  node().SetLocalPose(page.localPosition() + page.localRotation() * below, page.localRotation(), One * unit);
  auto& growing = *node().Get<GrowsToRead>();
  growing.own = unit;
  growing.letters = 1;  // it grows for fingers alone
  growing.pressed = Height * std::abs(node().worldScale().y);
  // 0.9 / 0.34 is about 2.65, so a pill of 0.408 m grows to 1.08 m at most, under a page 1.2 m
  // wide.
  growing.most = 0.9f / Share;  // no wider than its page
}
