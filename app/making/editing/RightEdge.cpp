/*
 * Lays out a panel at the right edge of the screen and remembers it, so that Taken can tell how
 * much width it covers. Until Place has run, Taken gives 0.
 */
#include "app/making/editing/RightEdge.h"

#include "app/interface/notices/ScreenPieces.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/making/editing/EditBar.h"
#include "app/making/panels/CreatorPanel.h"
#include "app/room/QueltSharedHud.h"
#include "app/room/RightPanels.h"
#include "engine/interface/canvas/Canvas.h"
#include "engine/interface/controls/ScrollView.h"

namespace {
PerRun<Ref<Box>> placed;
constexpr float Least = 120;  // of a list
}  // namespace

bool RightEdge::HoldsOne() { return DeviceManager::IsMobile() || Quelt::Editing::EditBar::Small(); }

float RightEdge::Taken() {
  const Box* card = placed->Get();
  const Canvas* canvas = card ? Canvas::Of(card->node()) : nullptr;
  if (!canvas || !canvas->enabled() || !card->node().shown()) return 0;
  // Place sets x to minus the margin, so subtracting adds it: 300 wide at scale 1.2 with x = -22
  // takes 382.
  return card->width() * card->node().localScale().x - card->anchoredPosition().x;
}

void RightEdge::Place(Box& card, float width, const Node& list) {
  if (placed->Get() != &card) Quelt::UI::ScreenPieces::Add(card);
  *placed = card;
  const float growth = Quelt::UI::QueltSharedHud::PanelGrowth(width), top = Quelt::UI::RightPanels::Top(),
              screen = card.node().parent()->Get<Box>()->height();
  card.SetAnchors({1, 1}).SetPivot({1, 1}).SetAnchoredPosition({-Quelt::UI::QueltSharedHud::Corner(0).x, -top});
  // Divided by growth because the card is scaled as a whole afterwards: 800 free at 1.25 gives a
  // height of 640.
  float height = std::max((screen - top - Quelt::Creator::CreatorPanel::Below()) / growth, 100.0f);
  const auto& view = *list.Get<ScrollView>();
  const float seen = view.viewport()->height();
  // The card's present height less the visible list is what surrounds the list: 500 - 400 + 150 of
  // content gives 250.
  if (!Quelt::UI::QueltPhoneSize::IsPhone() && list.active() && seen > 0)
    height = std::min(height, card.height() - seen + std::max(view.content()->height(), Least));
  card.SetSize({width, height});
  if (card.node().localScale().x != growth) card.node().SetLocalScale(One * growth);
}
