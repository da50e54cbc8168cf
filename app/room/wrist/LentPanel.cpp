/*
 * Moves a panel from its owner's tree into a holder on another card, scales it to the wanted width
 * and later puts it back. Ask starts a wait; Keep, called each frame, takes the panel once it
 * turns up, keeps it fitted and notices when it has ended. GiveBack undoes what Take changed. A
 * mark at the old parent destroys the panel if that parent ends first.
 */
#include "app/room/wrist/LentPanel.h"

#include "app/interface/panels/CreatorModal.h"
#include "engine/interface/canvas/Canvas.h"
#include "engine/interface/canvas/HitTester.h"
#include "engine/interface/canvas/Layout.h"
#include "engine/scene/Clock.h"

namespace {

// Where a panel comes from. When that ends, the panel ends too: nobody could take it back.
class LentFromHere final : public Component {
 public:
  Ref<Node> panel;
  void OnDestroy() override {
    if (panel) DestroyNow(*panel);
  }
};

}  // namespace

// Windows behind the card stay where they are, and don't make the panel show.
LentPanel::Page LentPanel::OfModal(std::string title, Quelt::Creator::CreatorModal* (*modal)(), Action<> close,
                                   float metres) {
  const auto find = [modal]() -> Node* {
    Quelt::Creator::CreatorModal* window = modal();
    if (!window || !window->card) return nullptr;
    // Only the card is lent. The scrim would stay behind in the window, so it is switched off.
    if (window->scrim) window->scrim->node().SetActive(false);
    return &window->card->node();
  };
  return {std::move(title), find, [modal] { return modal() != nullptr; }, std::move(close), metres};
}

void LentPanel::Ask(Page page, Box& holder) {
  GiveBack(true);
  page_ = std::move(page);
  holder_ = holder;
  asked_ = true;
  until_ = Clock::RealTime() + Patience;
}

bool LentPanel::Keep(float metresPerUnit) {
  if (asked_) {
    if (Node* panel = page_.find()) {
      asked_ = false;
      Take(*panel);
      Fit(metresPerUnit);
      return true;
    }
    if (Clock::RealTime() < until_) return false;
    GiveBack(true);
    return true;
  }
  // Neither awaited nor there: if page_ still has its find, the panel was destroyed while it was
  // lent.
  if (!panel_) {
    if (!page_.find) return false;
    page_ = {};  // it has ended
    return true;
  }
  if (page_.isOpen && !page_.isOpen()) {
    // The owner has closed it already, so its close isn't called again.
    GiveBack(false);
    return true;
  }
  Fit(metresPerUnit);
  return false;
}

void LentPanel::Take(Node& panel) {
  Box& box = *panel.Get<Box>();
  panel_ = box;
  parent_ = Ref<Node>(panel.parent());
  index_ = panel.index();
  shape_ = box.shape();
  scale_ = panel.localScale();
  rotation_ = panel.localRotation();
  const Vector2 size = page_.size.x > 0 ? page_.size : box.size();
  if (parent_) parent_->Add<LentFromHere>([&](LentFromHere& from) { from.panel = panel; });
  panel.SetParent(&holder_->node(), Keep::Local);
  box.SetAnchors({0.5f, 1}).SetPivot({0.5f, 1}).SetSize(size).SetAnchoredPosition({0, 0});
  panel.SetLocalRotation({});
  panel.SetActive(true);
  known_ = 0;
}

// Also lists that come later, when a page is filled anew.
void LentPanel::HearHands() {
  if (std::exchange(known_, Canvas::Count()) == Canvas::Count()) return;
  for (Canvas* canvas : panel_->node().AllBelow<Canvas>()) {
    if (!canvas->node().Get<RayTester>()) added_.push_back(Ref<Component>(&canvas->node().Add<RayTester>()));
  }
}

void LentPanel::Fit(float metresPerUnit) {
  HearHands();
  const float own = panel_->width();
  if (own < 1) return;  // not laid out yet
  // With 0.5 metres at 0.001 metres per unit this is 500 units, and a panel 1000 units wide gets a
  // scale of 0.5.
  width_ = page_.metres / metresPerUnit;
  const float scale = width_ / own;
  panel_->node().SetLocalScale(One * scale);
  auto& size = holder_->node().Need<LayoutSize>();
  size.SetPreferredWidth(width_).SetPreferredHeight(panel_->height() * scale);
}

void LentPanel::GiveBack(bool tellOwner) {
  if (!open()) return;
  asked_ = false;
  // Emptied before close() runs at the end, so that a GiveBack called from within it finds nothing
  // open and returns.
  const Page page = std::exchange(page_, {});
  for (const Ref<Component>& one : std::exchange(added_, {})) {
    if (one) DestroyNow(*one);
  }
  if (Box* box = std::exchange(panel_, nullptr).Get(); box && parent_) {
    for (LentFromHere* from : parent_->AllBelow<LentFromHere>()) {
      if (!(from->panel == &box->node())) continue;
      // Emptied first: OnDestroy would otherwise destroy the panel that is about to go home.
      from->panel = nullptr;
      DestroyNow(*from);
    }
    Node& panel = box->node();
    panel.SetParent(parent_.Get(), Keep::Local);
    // Siblings may have gone meanwhile: an old index of 4 among 3 children becomes 2.
    panel.SetIndex(std::min(index_, static_cast<int>(parent_->children().size()) - 1));
    box->SetShape(shape_);
    panel.SetLocalPose(panel.localPosition(), rotation_, scale_);
  }
  if (tellOwner) page.close();
}
