#include "app/interface/notices/ToastPlace.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "app/interface/notices/ScreenPlaces.h"
#include "app/interface/notices/WindowGaps.h"
#include "app/interface/screen/VisualArea.h"
#include "base/Rects.h"
#include "engine/interface/canvas/Canvas.h"
#include "engine/interface/canvas/Layout.h"
#include "engine/interface/controls/Control.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Screen.h"

namespace Quelt::UI {

namespace {

constexpr float FromEdge = 28, High = 56, Apart = 14, WidestToast = 460;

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

// As far right as it covers nothing, but not half on a window that ends there.
std::optional<Rect> AtTheTop(const Node* card, const WindowGaps& gaps, Rect there) {
  constexpr float Aside = 16, Step = 4;
  const Rect window = card ? SeenArea(*card, card->Get<Box>()->rect()) : Rect();
  for (; there.center().x > Screen::Size().x / 2; there.x -= Step) {
    const Rect around{there.x - Aside, there.y, there.width + 2 * Aside, there.height};
    if (!Overlap(window, around) && gaps.IsFree(around) &&
        ScreenPieces::IsFree(around, nullptr, ScreenRank::Invitation))
      return there;
  }
  return {};
}

// In a row of a window, as far right as that is free.
std::optional<Rect> InRow(const Node* row, const WindowGaps& gaps, Vector2 size, float below) {
  constexpr float Aside = 44, Step = 4;  // nearer, it would look like one of its buttons
  if (!row || !row->shown()) return {};
  const Rect seen = SeenArea(*row, row->Get<Box>()->rect());
  if (seen.height < 1) return {};
  for (float x = seen.right() - size.x; x >= seen.x; x -= Step) {
    const Rect there{x, seen.center().y - size.y / 2, size.x, size.y};
    if (gaps.IsFree({x - Aside, there.y - below, size.x + 2 * Aside, size.y + below})) return there;
  }
  return {};
}

// Large windows have them at their foot, beside the buttons: near the cross one would take them for a part of the head.
// Only where the foot has no room, they stand beside the title.
std::optional<Rect> OnLargeWindow(const Node& card, const WindowGaps& gaps, Vector2 size) {
  constexpr float BelowTitle = 8;
  if (const auto atFoot = InRow(card.Child("Footer"), gaps, size, 0)) return atFoot;
  return InRow(card.Child("Head"), gaps, size, BelowTitle);
}

}  // namespace

ToastPlace ToastPlace::Floating() {
  const float news = ScreenPlaces::FloatingNews();
  return {{0.5f, 1}, {0, news > 0 ? -news - Apart : 0}};
}

// In the row at the very top, as in a room. What has a title bar there has them in that.
ToastPlace ToastPlace::On(const Node& window, Box& stack) {
  constexpr float Narrowest = 180;
  constexpr double Every = 0.3;  // seconds
  constexpr Vector2 Corner{1, 1};
  const auto toasts = static_cast<size_t>(std::ranges::count_if(stack.node().children(), &Node::active));
  if (toasts == 0) return {Corner, {-FromEdge, -FromEdge}, WidestToast};
  const double now = Clock::RealTime();
  if (now >= lastWindow->at && now < lastWindow->at + Every && lastWindow->toasts == toasts) return lastWindow->found;
  const Vector2 screen = Screen::Size();
  const float pixels = Canvas::Of(stack.node())->Scale(), growth = stack.node().localScale().x * pixels,
              width = WidthOfWords(stack), edge = FromEdge * pixels;
  const Node* card = window.Child("Card");
  const WindowGaps gaps(window);
  std::optional<Rect> best;
  float wide = width;
  for (const bool atTop : {true, false}) {
    // Without a gap for long lines, its words stand on more of them.
    for (const float share : {1.0f, 0.7f, 0.5f}) {
      const float narrow = std::ceil(width * share);
      if (share < 1 && narrow < Narrowest) break;
      stack.SetSize(0, narrow);
      Layout::Rebuild(stack.node());
      const Vector2 size{narrow * growth, std::max(Layout::Preferred(stack, 1), High) * growth};
      const Rect corner{screen.x - edge - size.x, screen.y - edge - size.y, size.x, size.y};
      std::optional<Rect> found;
      if (!atTop)
        found = gaps.Find(corner);
      else if (found = AtTheTop(card, gaps, corner); !found && card)
        found = OnLargeWindow(*card, gaps, size);
      if (!found) continue;
      const bool isFree = gaps.IsFree(*found);
      if (!best || isFree) {
        best = found;
        wide = narrow;
      }
      if (isFree) break;
    }
    if (best) break;
  }
  *lastWindow = {now, toasts, {Corner, (Vector2{best->right(), best->top()} - screen) / pixels, wide}};
  return lastWindow->found;
}

}  // namespace Quelt::UI
