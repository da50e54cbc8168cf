#include "app/interface/panels/PlayPaper.h"

#include "app/interface/kit/QueltPaper.h"
#include "app/interface/kit/QueltThemed.h"
#include "app/interface/widgets/Repaint.h"

namespace Quelt::Creator {

void PlayPaper::Under(CreatorModal& modal) {
  modal.canvas->node().Need<UI::QueltPaper>().window = true;
  modal.card->node().Get<UI::QueltThemedImage>()->role = UI::ColorRole::Background;
  UI::Repaint(modal.card->node());
}

}  // namespace Quelt::Creator
