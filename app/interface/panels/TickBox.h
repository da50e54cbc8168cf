#pragma once
#include "app/interface/panels/CardGround.h"
#include "app/interface/panels/CreatorUI.h"

namespace Quelt::Creator {

// For cards of which several can be chosen at once. Like the buttons of that kind, each has a box, with a tick while it
// is chosen.
inline void ShowTicked(Box& card, bool chosen) {
  constexpr float Size = 18, Inset = 10;
  if (chosen) ShowChosen(card.node());
  Image& box = CreatorUI::Icon(card, chosen ? "check_box" : "check_box_outline_blank", Size,
                               chosen ? ColorRole::TextPrimary : ColorRole::TextMuted);
  box.node().name = "Tick";
  box.pointerTarget = false;
  CreatorUI::Loose(box.node());
  box.box().SetAnchors({1, 1}).SetPivot({1, 1}).SetAnchoredPosition({-Inset, -Inset});
}

}  // namespace Quelt::Creator
