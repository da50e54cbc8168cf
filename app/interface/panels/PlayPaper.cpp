/*
 * Turns a window or a plate into paper: marks it for QueltPaper, gives its themed image the
 * background role and repaints it.
 */
#include "app/interface/panels/PlayPaper.h"

#include "app/interface/kit/QueltPaper.h"
#include "app/interface/kit/QueltThemed.h"
#include "app/interface/widgets/Repaint.h"

namespace Quelt::Creator {

void PlayPaper::Under(CreatorModal& modal) {
  // The mark goes on the canvas, while the card gets the role.
  modal.canvas->node().Need<UI::QueltPaper>().window = true;
  modal.card->node().Get<UI::QueltThemedImage>()->role = UI::ColorRole::Background;
  UI::Repaint(modal.card->node());
}

void PlayPaper::Under(Node& plate) {
  plate.Need<UI::QueltPaper>().window = true;
  plate.Get<UI::QueltThemedImage>()->role = UI::ColorRole::Background;
  UI::Repaint(plate);
}

}  // namespace Quelt::Creator
