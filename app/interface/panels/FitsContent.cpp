/*
 * Works out the greatest height a window needs for its contents, so that whoever sizes it can ask
 * `Most` in each frame. While the canvas is on, `Most` lets `Needed` measure at most ten times a
 * second and keeps the largest result, and the height it returns glides towards that. When the
 * canvas goes off or the component is disabled, `Forget` clears both heights, so the next opening
 * measures afresh.
 */
#include "app/interface/panels/FitsContent.h"

#include "app/interface/kit/QueltMotion.h"
#include "app/interface/panels/CreatorModal.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "engine/interface/canvas/Layout.h"
#include "engine/interface/controls/ScrollView.h"
#include "engine/scene/Clock.h"

namespace Quelt::Creator {

namespace {

// With tabs below its title, a window keeps one height: no page moves them away from the pointer.
bool HasTabs(const Node& card) { return card.Child("Tabs"); }

FitsContent* Of(CreatorModal& modal) { return modal.card ? modal.card->node().Get<FitsContent>() : nullptr; }

}  // namespace

void FitsContent::On(CreatorModal& modal) {
  modal.card->node().Add<FitsContent>([&](FitsContent& made) { made.body_ = modal.body; });
}

void FitsContent::Not(CreatorModal& modal) {
  if (FitsContent* fits = Of(modal)) fits->SetEnabled(false);
}

float FitsContent::Most() {
  constexpr float Any = 1e6f, GrowsBy = 14;  // the last: of what is missing, a second
  constexpr double Every = 0.1;              // seconds
  // A huge number stands for "no limit", so a caller can take the smaller of this and its own
  // height.
  if (!enabled() || !body_ || HasTabs(node())) return Any;
  const Canvas* screen = Canvas::Of(node());
  if (!screen || !screen->enabled()) {
    Forget();
  } else if (Clock::RealTime() >= nextLook_) {
    nextLook_ = Clock::RealTime() + Every;
    needed_ = std::max(needed_, Needed());
  }
  const float missing = needed_ - high_;
  // Just after opening, `high_` is 0 and the whole height is taken at once; only later growth
  // glides.
  const bool atOnce = high_ <= 0 || missing < 1 || UI::QueltMotion::Reduced();
  // With 100 missing and a frame of 1/60 second, this adds 100 * 14 / 60, about 23. The cap of 1
  // keeps a long frame from going past the goal.
  high_ = atOnce ? needed_ : high_ + missing * std::min(GrowsBy * static_cast<float>(Clock::RealDelta()), 1.0f);
  return high_ > 0 ? high_ : Any;
}

float FitsContent::Needed() const {
  constexpr float Air = 8, Least = 280, Any = 1e6f;
  Layout::Update();
  const float card = node().Get<Box>()->height();
  const auto* page = body_->node().Above<ScrollView>();
  // The page itself scrolls: its visible height is swapped for that of its content. A card of 600
  // with a page of 400 and a body of 250 needs 600 - 400 + 250 + 8 = 458.
  if (page && page->vertical) return std::max(card - page->node().Get<Box>()->height() + body_->height() + Air, Least);
  if (UI::QueltPhoneSize::IsPhone()) return Any;  // a window that fills itself with lists is never too large there
  const float body = body_->height();
  float inside = Layout::Preferred(*body_, 1);
  for (const ScrollView* list : body_->node().AllBelow<ScrollView>()) {
    const ScrollView* around = list->node().parent()->Above<ScrollView>();
    // A list within another vertical one is left out, because its height already counts in the
    // content of the outer one.
    if (!list->vertical || !list->node().shown() || (around && around->vertical)) continue;
    inside = std::max(inside, body + list->content()->height() - list->viewport()->height());
  }
  return std::max(card - body + inside + Air, Least);
}

}  // namespace Quelt::Creator
