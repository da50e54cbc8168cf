/*
 * Builds the round target for throwing blocks away and animates it. Show and SetHot only set
 * flags; OnFrame moves opacity and size towards them and switches the node off after the fade.
 */
#include "app/blocks/workspace/canvas/Trash.h"

#include <cmath>

#include "app/blocks/workspace/look/CobbleTheme.h"
#include "app/interface/kit/QueltIconSprites.h"
#include "app/interface/kit/QueltSprites.h"
#include "app/interface/kit/QueltThemed.h"
#include "base/Rects.h"
#include "engine/scene/Clock.h"

using namespace Quelt::UI;

Trash& Trash::Build(Node& parent) {
  Node& node = parent.AddHiddenChild("Trash");
  node.Add<Box>().SetAnchors({0.5f, 0}).SetPivot({0.5f, 0}).SetAnchoredPosition({0, 30}).SetSize({80, 80});
  node.Add<Image>([](Image& image) {
    image.SetSprite(QueltSprites::Circle(80));
    image.pointerTarget = false;
  });
  node.Add<QueltThemedImage>([](QueltThemedImage& image) { image.role = ColorRole::Danger; });
  QueltIconSprites::Make(node, "Icon", "delete", 32.5f, QueltTheme::InkOn(CobbleTheme::P().danger));
  Trash& trash = node.Add<Trash>();
  trash.group_ = node.Add<Group>([](Group& group) { group.SetAlpha(0); });
  return trash;
}

bool Trash::Contains(const PointerEvent& event) const {
  const Box& box = node().Need<Box>();
  auto point = event.PointOn(box);
  // Goes by the flag and not by what is seen, so a target that is still fading out takes nothing.
  if (!point || !shown_) return false;
  Rect area = box.rect();
  float more = area.width / 4;
  // At a width of 80 the area grows by 20.
  return Grown(area, more).Contains(*point);
}

void Trash::Show(bool shown) {
  shown_ = shown;
  if (!shown) hot_ = false;
  if (shown) node().SetActive(true);
}

void Trash::SetHot(bool hot) { hot_ = hot; }

void Trash::OnFrame() {
  auto seconds = static_cast<float>(Clock::RealDelta());
  // A full fade takes an eighth of a second.
  float alpha = group_->alpha(), step = 8 * seconds;
  group_->SetAlpha(std::clamp(shown_ ? alpha + step : alpha - step, 0.0f, 1.0f));
  // The exponential keeps the speed the same at any frame rate: a frame of 1/60 s covers about 21%
  // of what is left.
  size_ += ((hot_ ? 1.25f : 1) - size_) * (1 - std::exp(-14 * seconds));
  node().SetLocalScale(One * size_);
  if (!shown_ && group_->alpha() <= 0) node().SetActive(false);
}
