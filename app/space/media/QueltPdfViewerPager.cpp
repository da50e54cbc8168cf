/*
 * Puts arrows and a counter into the foot of the picture viewer and keeps them in step with the
 * board that is open. Build makes the row hidden; OnFrame then looks up the open board each time,
 * shows or hides the row through Arrange and passes keys to the same Step that the arrows call. No
 * board is stored, so a change of board needs no message.
 */
#include "app/space/media/QueltPdfViewerPager.h"

#include "app/interface/kit/QueltLoc.h"
#include "app/space/media/PdfControls.h"
#include "app/space/media/QueltPdfBoard.h"
#include "engine/input/Keyboard.h"

using namespace Quelt::UI;
using Factory = QueltUIFactory;

void QueltPdfViewerPager::Build(Node& footer, const QueltTheme& theme, float scale) {
  // A foot that has its pager keeps it, so a repeated call adds no second row.
  if (footer.Get<QueltPdfViewerPager>()) return;
  Node& row = Factory::Rect(footer, "Pages");
  Factory::Row(row, 4 * scale, {}, Align::MiddleLeft);
  QueltPdfViewerPager& pager = footer.Add<QueltPdfViewerPager>();
  pager.group = row;
  auto turns = [&](bool forward) {
    QueltButton& arrow = PdfControls::Arrow(row, forward, 38 * scale, 20 * scale);
    // The board is looked up at the click, as another one may be open by then.
    arrow.clicked.Listen(&pager, [step = forward ? 1 : -1] {
      if (QueltPdfBoard* board = QueltPdfBoard::Open()) board->Step(step);
    });
    return Ref<QueltButton>(arrow);
  };
  pager.back = turns(false);
  Label& counter = Factory::Text(row, "Counter", TextRole::BodyStrong, "", "", Align::MiddleCenter);
  counter.node().Get<QueltThemedText>()->keepAuthoredSize = true;
  counter.SetSize(theme.typography.body * scale).SetWrap(false);
  Factory::Size(counter, 90 * scale);
  pager.counter = counter;
  pager.next = turns(true);
  // OnFrame calls Arrange only when the row's state differs from what is wanted, so it must start
  // hidden for the first document to arrange the foot.
  row.SetActive(false);
}

// With pages to turn, the foot is that of all documents: pages at the left, the size in the middle. The hint's place
// stays free at the right, so that the buttons between them are in the middle.
void QueltPdfViewerPager::Arrange(bool hasPages) {
  group->SetActive(hasPages);
  Node* hint = node().Child("Hint");
  if (!hint) return;
  const auto last = static_cast<int>(node().children().size()) - 1;
  hint->SetIndex(hasPages ? last : 0);
  // Only the label is switched off; the node stays active and so keeps its place in the row.
  hint->Get<Label>()->SetEnabled(!hasPages);
  Factory::Size(*group, 0, -1, 1);  // as the hint
}

void QueltPdfViewerPager::OnFrame() {
  QueltPdfBoard* board = QueltPdfBoard::Open();
  // A single page leaves nothing to turn, so the foot then stays as it is for pictures.
  bool shown = board && board->Count() > 1;
  if (group->active() != shown) Arrange(shown);
  if (!shown) return;
  bool turns = board->MayTurn();
  back->node().SetActive(turns);
  next->node().SetActive(turns);
  back->SetInteractable(board->Page() > 1);
  next->SetInteractable(board->Page() < board->Count());
  counter->SetText(QueltLoc::Get("pdf.pageShort", {int64_t{board->Page()}, int64_t{board->Count()}}));
  // Who may not turn still sees the counter, but has neither arrows nor keys.
  if (!turns) return;
  if (Keyboard::WentDown(Key::Right) || Keyboard::WentDown(Key::PageDown))
    board->Step(1);
  else if (Keyboard::WentDown(Key::Left) || Keyboard::WentDown(Key::PageUp))
    board->Step(-1);
}
