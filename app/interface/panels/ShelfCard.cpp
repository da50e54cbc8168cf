/*
 * Takes a card from the general card factory and reshapes it for shelves: the picture runs to the
 * edges, the corners get their own radius, and a lit stage lies under the sign. Build does this
 * once; ShowSign then switches sign and stage as pictures come and go.
 */
#include "app/interface/panels/ShelfCard.h"

#include <algorithm>

#include "app/interface/kit/QueltSprites.h"
#include "app/interface/panels/LitStage.h"
#include "base/Numbers.h"

namespace Quelt::Creator {

using Cards = UI::QueltCardFactory;

UI::QueltCardView& ShelfCard::Build(Node& parent, std::string_view addTip, std::string_view moreTip, float scale) {
  UI::QueltCardView& view = *Cards::Build(parent, UI::QueltThemes::Current(), scale, addTip, moreTip);
  // What the cell has left under picture and inset stays free for the words.
  const float below = (Cards::CellHeight - Cards::PictureHeight - Cards::Inset) * scale;
  view.mat->node().parent()->Get<Box>()->Fill(0, below, 0, 0);
  for (Image* face : {view.plate.Get(), view.mat.Get()}) Cards::Rounded(*face, Corner, scale);
  // At least one pixel, or the outline would vanish on small cards: a scale of 0.2 gives 0.3,
  // which rounds to 0.
  const int thick = std::max(1, Numbers::RoundToInt(1.5f * scale));
  view.edge->SetSprite(UI::QueltSprites::RoundedOutline(Numbers::RoundToInt(Corner * scale), thick));
  view.body->node().Child("Shade")->SetActive(false);  // its colour parts it from the page
  for (Box* line : {&view.title->box(), view.status->node().parent()->Get<Box>()})
    line->SetOffsetMin({Side * scale, line->offsetMin().y});
  LitStage::Under(*view.mat, LitStage::UnderThings);
  view.art->SetColor(LitStage::Ink);
  return view;
}

// Sign and stage part ways for a thing: its picture replaces the sign, but the stage stays under
// it.
void ShelfCard::ShowSign(const UI::QueltCardParts& card, bool shown, bool thing) {
  card.art->node().SetActive(shown);
  card.mat->node().Child("Room")->SetActive(shown || thing);
}

}  // namespace Quelt::Creator
