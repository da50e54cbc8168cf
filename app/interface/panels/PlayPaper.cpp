#include "app/interface/panels/PlayPaper.h"

#include "app/interface/kit/QueltPaper.h"
#include "app/interface/kit/QueltThemed.h"
#include "app/interface/widgets/QueltButton.h"

namespace Quelt::Creator {

void PlayPaper::Under(CreatorModal& modal) {
  modal.canvas->node().Need<UI::QueltPaper>().window = true;
  modal.card->node().Get<UI::QueltThemedImage>()->role = UI::ColorRole::Background;
  Repaint(modal.card->node());
}

void PlayPaper::Repaint(Node& card) {
  for (auto* words : card.AllBelow<UI::QueltThemedText>()) {
    if (words->enabled()) words->Apply();
  }
  for (auto* image : card.AllBelow<UI::QueltThemedImage>()) {
    if (image->enabled()) image->Apply();
  }
  for (auto* button : card.AllBelow<UI::QueltButton>()) button->Restyle();
}

}  // namespace Quelt::Creator
