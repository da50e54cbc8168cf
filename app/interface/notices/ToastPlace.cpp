#include "app/interface/notices/ToastPlace.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "app/interface/notices/ScreenPlaces.h"
#include "app/interface/notices/WindowGaps.h"
#include "app/interface/screen/VisualArea.h"
#include "engine/interface/canvas/Canvas.h"
#include "engine/interface/canvas/Layout.h"
#include "engine/interface/controls/Control.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Screen.h"

namespace Quelt::UI {

namespace {

constexpr float FromEdge = 28, Apart = 14, WidestToast = 460;

// No wider than their words: something may stand beside them.
float WidthOfWords(const Box& stack) {
  float widest = 0;
  for (const Node* toast : stack.node().children()) {
    if (toast->active()) widest = std::max(widest, Layout::Preferred(*toast->Get<Box>(), 0));
  }
  return widest > 0 ? std::min(std::ceil(widest), WidestToast) : WidestToast;
}

struct WindowLook {
  double at = -1;
  size_t toasts = 0;
  ToastPlace found;
};
PerRun<WindowLook> lastWindow;  // at a window

// Large windows have one place for them: beside the title, as far right as it is free. In the row of their buttons they
// would look like one of these.
std::optional<Rect> BesideTitle(const Node& card, const WindowGaps& gaps, Vector2 size) {
  constexpr float Aside = 20, Below = 8, Step = 4;
  const Node* head = card.Child("Head");
  if (!head || !head->shown()) return {};
  const Rect row = SeenArea(*head, head->Get<Box>()->rect());
  for (float x = row.right() - size.x; x >= row.x; x -= Step) {
    const Rect there{x, row.center().y - size.y / 2, size.x, size.y};
    if (gaps.IsFree({x - Aside, there.y - Below, size.x + 2 * Aside, size.y + Below})) return there;
  }
  return {};
}

}  // namespace

ToastPlace ToastPlace::Floating() {
  const float news = ScreenPlaces::FloatingNews();
  return {{0.5f, 1}, {0, news > 0 ? -news - Apart : 0}};
}

// Above what somebody says, too. What else lies there is behind the window.
ToastPlace ToastPlace::On(const Node& window, Box& stack) {
  constexpr float High = 56, Step = 12, Highest = 400, Narrowest = 180;
  constexpr double Every = 0.3;  // seconds
  constexpr Vector2 Foot{0.5f, 0};
  const auto toasts = static_cast<size_t>(std::ranges::count_if(stack.node().children(), &Node::active));
  if (toasts == 0) return {Foot, {0, FromEdge}, WidestToast};
  const double now = Clock::RealTime();
  if (now >= lastWindow->at && now < lastWindow->at + Every && lastWindow->toasts == toasts) return lastWindow->found;
  const Vector2 screen = Screen::Size();
  const float pixels = Canvas::Of(stack.node())->Scale(), growth = stack.node().localScale().x * pixels,
              width = WidthOfWords(stack), widest = WidestToast * growth, high = High * growth;
  // Small windows may stand beside the middle of the screen.
  const Node* card = window.Child("Card");
  const Rect area = card ? SeenArea(*card, card->Get<Box>()->rect()) : Rect{0, 0, screen.x, screen.y};
  const float middle = area.center().x;
  float up = FromEdge * pixels;
  while (up < Highest * pixels && !ScreenPieces::IsFree({middle - widest / 2, up, widest, high + Step * pixels},
                                                        nullptr, ScreenRank::Invitation))
    up += Step * pixels;
  const WindowGaps gaps(window);
  const bool onCard = card && area.y < up + high;
  std::optional<ToastPlace> best;
  for (const bool atTitle : {true, false}) {
    if (atTitle && !onCard) continue;
    // Without a gap for long lines, its words stand on more of them.
    for (const float share : {1.0f, 0.7f, 0.5f}) {
      const float wide = std::ceil(width * share);
      if (share < 1 && wide < Narrowest) break;
      stack.SetSize(0, wide);
      Layout::Rebuild(stack.node());
      const Vector2 size{wide * growth, std::max(Layout::Preferred(stack, 1) * growth, high)};
      const std::optional<Rect> found =
          atTitle ? BesideTitle(*card, gaps, size) : gaps.Find({middle - size.x / 2, up, size.x, size.y});
      if (!found) continue;
      const bool isFree = gaps.IsFree(*found);
      if (!best || isFree) best = {Foot, {(found->center().x - screen.x / 2) / pixels, found->y / pixels}, wide};
      if (isFree) break;
    }
    if (best) break;
  }
  *lastWindow = {now, toasts, *best};
  return lastWindow->found;
}

}  // namespace Quelt::UI
