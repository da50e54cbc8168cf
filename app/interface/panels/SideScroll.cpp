#include "app/interface/panels/SideScroll.h"

#include "app/interface/kit/QueltIconSprites.h"
#include "app/interface/panels/CreatorUI.h"
#include "engine/interface/graphics/Masks.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

namespace {

// A new row takes some frames until it is laid out, and words change: what was shown last is brought into view again.
struct StaysInView final : Component {
  Ref<Box> item;
  float width = 0;
  int settling = 0;
  void OnLateFrame() override {
    auto& view = *node().Get<ScrollView>();
    const bool grew = std::exchange(width, view.content()->width()) != view.content()->width();
    if (settling > 0) --settling;
    if (item && item->node().shown() && (grew || settling > 0)) view.Show(*item, 28);
  }
};

}  // namespace

SideScroll& SideScroll::Build(Node& parent, std::string name, float height, float spacing, ColorRole ground) {
  Box& box = Factory::Rect(parent, std::move(name));
  Factory::Size(box, -1, height, 1).SetMinWidth(0).SetPreferredWidth(0);
  box.node().Add<Image>([](Image& made) { made.SetColor({0, 0, 0, 0}); });
  box.node().Add<ClipBox>();
  Box& content = Factory::Rect(box, "Content");
  content.SetAnchors({0, 0}, {0, 1}).SetPivot({0, 0.5f}).SetSizeDelta({0, 0}).SetAnchoredPosition({});
  Factory::Row(content, spacing);
  content.node().Add<ContentFitter>().SetWidth(ContentFitter::Preferred);
  SideScroll& made = box.node().Add<SideScroll>();
  made.content_ = content;
  made.view_ = box.node().Add<ScrollView>([&](ScrollView& view) {
    view.horizontal = true;
    view.vertical = false;
    view.slowing = 0.12f;
    view.SetContent(&content);
  });
  for (int right = 0; right < 2; ++right) {
    Box& edge = Factory::Rect(box, right ? "FadeRight" : "FadeLeft");
    const auto side = static_cast<float>(right);
    edge.SetAnchors({side, 0}, {side, 1}).SetPivot({side, 0.5f}).SetSizeDelta({28, 0}).SetAnchoredPosition({});
    const Color surface = CreatorUI::C(ground), clear = CreatorUI::Alpha(surface, 0);
    made.fades_[right] = edge.node().Add<Gradient>([&](Gradient& fade) {
      fade.pointerTarget = false;
      fade.SetFrom(right ? clear : surface, false);
      fade.SetColor(right ? surface : clear);
    });
    // The row may end between two buttons: then nothing would fade.
    Image& more = UI::QueltIconSprites::Make(edge.node(), "More", right ? "chevron_right" : "chevron_left", 18,
                                             CreatorUI::C(ColorRole::TextSecondary));
    more.pointerTarget = false;
    more.box().SetAnchors({side, 0.5f}).SetPivot({side, 0.5f}).SetAnchoredPosition({});
  }
  return made;
}

void SideScroll::Show(Box& item) {
  auto& keeper = node().Need<StaysInView>();
  keeper.item = item;
  keeper.settling = 4;
}

void SideScroll::OnLateFrame() {
  // Few buttons share all of the width, if they like to grow.
  Factory::Size(*content_).SetPriority(0).SetPreferredWidth(node().Get<Box>()->width());
  const float over = content_->width() - node().Get<Box>()->width(), at = -content_->anchoredPosition().x;
  view_->SetEnabled(over > 1);
  if (over <= 1 && at != 0) content_->SetAnchoredPosition({0, content_->anchoredPosition().y});
  const bool goesOn[] = {over > 1 && at > 1, over > 1 && at < over - 1};
  for (int right = 0; right < 2; ++right) {
    fades_[right]->SetEnabled(goesOn[right]);
    fades_[right]->node().Child("More")->SetActive(goesOn[right]);
  }
}

}  // namespace Quelt::Creator
