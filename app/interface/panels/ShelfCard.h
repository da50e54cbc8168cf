#pragma once
#include "app/interface/cards/QueltCardFactory.h"

namespace Quelt::Creator {

// The card of all shelves with things to use: the library, the catalogue, one's files, ideas. The picture reaches the
// card's edges.
struct ShelfCard {
  static constexpr float Corner = 16, Side = 14;  // how round it is, and how far its words stand from its edges
  // One of `QueltCardFactory` in this form. A sign stands on the lit stage until there is a picture.
  static UI::QueltCardView& Build(Node& parent, std::string_view addTip, std::string_view moreTip, float scale = 1);
  // Once a picture covers all, they go: the stage would shine through at its round corners. A thing stands on it.
  static void ShowSign(const UI::QueltCardParts& card, bool shown, bool thing = false);
};

}  // namespace Quelt::Creator
