#include "app/interface/panels/WholeScreen.h"

#include "app/interface/kit/QueltThemed.h"
#include "app/interface/kit/QueltUIFactory.h"
#include "app/interface/panels/CreatorModal.h"
#include "app/interface/panels/Halves.h"
#include "engine/interface/canvas/LayoutGroup.h"
#include "engine/interface/controls/ScrollView.h"

namespace Quelt::Creator {

void WholeScreen::On(CreatorModal& modal) {
  modal.card->node().Add<WholeScreen>([&](WholeScreen& made) { made.modal_ = modal; });
}

void WholeScreen::Not(CreatorModal& modal) {
  if (auto* whole = modal.card->node().Get<WholeScreen>()) whole->SetEnabled(false);
}

void WholeScreen::OnLateFrame() {
  constexpr float Nearly = 0.95f;
  const Canvas& screen = Canvas::Of(node())->Root();
  if (!modal_ || screen.kind() == Canvas::Kind::World) return;
  const auto* width = node().Get<WholeWidth>();
  const float drawn = node().Get<Box>()->width() * node().localScale().x;
  if (!ground_ && width && width->enabled() && drawn >= Nearly * screen.node().Get<Box>()->width()) Take();
  if (!ground_) return;
  auto& look = *ground_->node().Get<UI::QueltThemedImage>();
  const UI::ColorRole wanted = node().Get<UI::QueltThemedImage>()->role;  // what one plays may be paper
  if (std::exchange(look.role, wanted) != wanted) look.Apply();
  GiveRoomToList(screen.node().Get<Box>()->height() - 2 * FromTop - node().Get<Box>()->height());
}

// A window that is as high as what it holds may hold a list of a set height, made for a smaller window.
void WholeScreen::GiveRoomToList(float left) {
  constexpr float Worth = 8;
  if (left < Worth || !modal_->body || !node().Get<ContentFitter>()) return;
  for (ScrollView* list : modal_->body->node().AllBelow<ScrollView>()) {
    const float now = list->node().Get<Box>()->height(),
                hidden = list->content()->height() - list->viewport()->height();
    if (!list->vertical || !list->node().shown() || hidden < Worth) continue;
    return (void)UI::QueltUIFactory::Size(*list, -1, now + std::min(hidden, left));
  }
}

void WholeScreen::Take() {
  constexpr float Beyond = 400, Air = 4;  // the first: wherever the window moves, with a keyboard or as it comes in
  Image& ground = UI::QueltUIFactory::Panel(node(), "Ground", UI::ColorRole::Surface, 0);
  UI::QueltUIFactory::Size(ground).SetIgnored(true);
  UI::QueltUIFactory::Stretch(ground.box(), -Beyond);
  ground.node().SetIndex(0);
  ground_ = ground.box();
  if (Node* edge = node().Child("Edge")) edge->SetActive(false);
  auto& rows = *node().Get<ColumnLayout>();
  Padding padding = rows.padding();
  padding.top = padding.bottom = Air;  // what lies around it is its own ground
  rows.SetPadding(padding);
  modal_->HangFromTop(FromTop);
}

}  // namespace Quelt::Creator
