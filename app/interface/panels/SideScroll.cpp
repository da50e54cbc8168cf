#include "app/interface/panels/SideScroll.h"

#include "app/interface/kit/QueltIconSprites.h"
#include "app/interface/panels/CreatorUI.h"
#include "engine/interface/controls/Control.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

namespace {

constexpr float Arrow = 20, Faded = 20;  // how wide they are at each end that the row goes on at

// A new row takes some frames until it is laid out, and words change: what was shown last is brought into view again.
struct StaysInView final : Component {
  Ref<Box> item;
  float width = 0;
  int settling = 0;
  void OnLateFrame() override {
    auto& view = *node().Get<ScrollView>();
    const bool grew = std::exchange(width, view.content()->width()) != view.content()->width();
    if (settling > 0) --settling;
    if (item && item->node().shown() && (grew || settling > 0)) view.Show(*item, Arrow);
  }
};

}  // namespace

SideScroll& SideScroll::Build(Node& parent, std::string name, float height, float spacing, ColorRole ground) {
  Box& box = Factory::Rect(parent, std::move(name));
  Factory::Size(box, -1, height, 1).SetMinWidth(0).SetPreferredWidth(0);
  box.node().Add<Image>([](Image& made) { made.SetColor({0, 0, 0, 0}); });
  Box& view = Factory::Rect(box, "View");
  Factory::Stretch(view);
  Box& content = Factory::Rect(view, "Content");
  content.SetAnchors({0, 0}, {0, 1}).SetPivot({0, 0.5f}).SetSizeDelta({0, 0}).SetAnchoredPosition({});
  Factory::Row(content, spacing);
  content.node().Add<ContentFitter>().SetWidth(ContentFitter::Preferred);
  SideScroll& made = box.node().Add<SideScroll>();
  made.content_ = content;
  made.clip_ = view.node().Add<ClipBox>();
  made.view_ = box.node().Add<ScrollView>([&](ScrollView& scrolls) {
    scrolls.horizontal = true;
    scrolls.vertical = false;
    scrolls.slowing = 0.12f;
    scrolls.SetViewport(&view);
    scrolls.SetContent(&content);
  });
  for (int right = 0; right < 2; ++right) {
    Box& edge = Factory::Rect(view, right ? "FadeRight" : "FadeLeft");
    const auto side = static_cast<float>(right);
    edge.SetAnchors({side, 0}, {side, 1}).SetPivot({side, 0.5f}).SetSizeDelta({Faded, 0});
    edge.SetAnchoredPosition({right ? -Arrow : Arrow, 0});
    const Color surface = CreatorUI::C(ground), clear = CreatorUI::Alpha(surface, 0);
    made.fades_[right] = edge.node().Add<Gradient>([&](Gradient& fade) {
      fade.pointerTarget = false;
      fade.SetFrom(right ? clear : surface, false);
      fade.SetColor(right ? surface : clear);
    });
    // The row may end between two buttons: then nothing would fade.
    Image& more = UI::QueltIconSprites::Make(box.node(), right ? "MoreRight" : "MoreLeft",
                                             right ? "chevron_right" : "chevron_left", 18,
                                             CreatorUI::C(ColorRole::TextSecondary));
    more.pointerTarget = false;
    more.box().SetAnchors({side, 0.5f}).SetPivot({side, 0.5f}).SetAnchoredPosition({});
    made.arrows_[right] = more.node();
  }
  return made;
}

void SideScroll::Show(Box& item) {
  auto& keeper = node().Need<StaysInView>();
  keeper.item = item;
  keeper.settling = 4;
}

// A button that an edge would cut isn't shown yet. Of a card, and of a button that has no room as a whole, the edge
// fades.
bool SideScroll::ShowWhole(const bool (&goesOn)[2]) {
  const float wide = node().Get<Box>()->width();
  const ClipBox::Margins arrows{.left = goesOn[0] ? Arrow : 0, .right = goesOn[1] ? Arrow : 0};
  float left = arrows.left, right = wide - arrows.right;
  bool isWhole = false;
  for (const Node* child : content_->node().children()) {
    const Box* item = child->active() && child->Get<Button>() ? child->Get<Box>() : nullptr;
    if (!item) continue;
    const float from = content_->anchoredPosition().x + item->anchoredPosition().x - item->pivot().x * item->width(),
                to = from + item->width();
    if (to <= left || from >= right) continue;
    if (from >= left - 1 && to <= right + 1)
      isWhole = true;
    else if (to < right)
      left = to;
    else
      right = std::max(from, left);
  }
  clip_->SetPadding(isWhole ? ClipBox::Margins{.left = left, .right = wide - right} : arrows);
  return isWhole;
}

void SideScroll::OnLateFrame() {
  // Few buttons share all of the width, if they like to grow.
  Factory::Size(*content_).SetPriority(0).SetPreferredWidth(node().Get<Box>()->width());
  const float over = content_->width() - node().Get<Box>()->width(), at = -content_->anchoredPosition().x;
  view_->SetEnabled(over > 1);
  if (over <= 1 && at != 0) content_->SetAnchoredPosition({0, content_->anchoredPosition().y});
  const bool goesOn[] = {over > 1 && at > 1, over > 1 && at < over - 1};
  bool isWhole = true;
  if (over > 1)
    isWhole = ShowWhole(goesOn);
  else
    clip_->SetPadding({});
  for (int right = 0; right < 2; ++right) {
    fades_[right]->SetEnabled(goesOn[right] && !isWhole);
    arrows_[right]->SetActive(goesOn[right]);
  }
}

}  // namespace Quelt::Creator
