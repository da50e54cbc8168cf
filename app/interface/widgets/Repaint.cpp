/*
 * Applies the theme again to texts, images and buttons below a node; disabled themed parts are
 * passed over, such as the track of a QueltSwitch.
 */
#include "app/interface/widgets/Repaint.h"

#include "app/interface/kit/QueltThemed.h"
#include "app/interface/widgets/QueltButton.h"

namespace Quelt::UI {

void Repaint(Node& card) {
  for (auto* words : card.AllBelow<QueltThemedText>()) {
    if (words->enabled()) words->Apply();
  }
  for (auto* image : card.AllBelow<QueltThemedImage>()) {
    if (image->enabled()) image->Apply();
  }
  for (auto* button : card.AllBelow<QueltButton>()) button->Restyle();
}

}  // namespace Quelt::UI
