#include "app/interface/notices/ToastPlace.h"

#include <algorithm>
#include <cmath>

#include "app/interface/notices/QueltStandingNotice.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/notices/ScreenPlaces.h"
#include "app/interface/notices/WindowGaps.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltUiScale.h"
#include "engine/interface/canvas/Canvas.h"
#include "engine/interface/canvas/Layout.h"
#include "engine/scene/Clock.h"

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

}  // namespace

ToastPlace ToastPlace::Of(const Box& stack, const Node* window) {
  if (Canvas::Of(stack.node())->kind() == Canvas::Kind::World) {  // before the eyes of who wears a headset
    const float news = ScreenPlaces::NewsReach(0);
    return {{0.5f, 1}, {0, news > 0 ? -news - Apart : 0}};
  }
  return window ? On(*window, stack) : InRoom(stack);
}

ToastPlace ToastPlace::InRoom(const Box& stack) {
  constexpr float BelowBar = 100, BelowBarOnPhones = 112;
  const bool phone = DeviceManager::IsMobile(), beside = (*QueltToasts::MapShown)();
  Vector2 corner{FromEdge, FromEdge}, panels;
  if (beside) corner.x = phone ? 302 : 214;  // bars and maps are larger for fingers
  if ((*QueltToasts::BarShown)()) corner.y = phone ? BelowBarOnPhones : BelowBar;
  (*QueltToasts::Reached)(panels);
  panels.x = std::max(panels.x, ScreenPlaces::RightReach());
  corner = {std::max(corner.x, panels.x + Apart), std::max(corner.y, panels.y + Apart)};
  const Vector2 screen = stack.node().parent()->Get<Box>()->size();
  const float width = screen.x < QueltUiScale::Narrow ? 290 : beside ? 440 : WidestToast;

  const float left = screen.x - corner.x - width;
  float notices = 0;
  (*QueltStandingNotice::Others)(left, notices);
  if (notices > 0) notices += Apart;
  if (const float standing = QueltStandingNotice::Reach(left))
    notices = std::max(notices, QueltStandingNotice::From + standing);
  const float news = ScreenPlaces::NewsReach(left);
  if (notices > corner.y && news <= notices)
    return {{0.5f, 1}, {0, -std::max(notices, news + Apart)}, WidthOfWords(stack), 1};
  // News are gone soon: below them, but not in the middle, where one sees oneself and what one looks at.
  if (news + Apart > corner.y) return {{1, 1}, {-corner.x, -news - Apart}, std::min(WidthOfWords(stack), width), 1};
  const bool crowded = panels.y > screen.y / 2;  // below such a panel there is room for the newest alone
  return {{1, 1}, corner * -1, width, crowded ? size_t{1} : QueltToasts::MaxVisible};
}

// Above what somebody says, too.
ToastPlace ToastPlace::On(const Node& window, const Box& stack) {
  constexpr float High = 56, Step = 12, Highest = 400;
  constexpr double Every = 0.3;  // seconds
  constexpr Vector2 Foot{0.5f, 0};
  constexpr size_t Most = 2;
  const size_t toasts = stack.node().children().size();
  if (toasts == 0) return {Foot, {0, FromEdge}, WidestToast, Most};
  const double now = Clock::RealTime();
  if (now >= lastWindow->at && now < lastWindow->at + Every && lastWindow->toasts == toasts) return lastWindow->found;
  const Vector2 all = stack.node().parent()->Get<Box>()->size();
  const float width = WidthOfWords(stack), pixels = Canvas::Of(stack.node())->Scale();
  float up = FromEdge;
  while (up < Highest && !ScreenPlaces::IsFree({(all.x - WidestToast) / 2, all.y - up - High, WidestToast, High + Step},
                                               ScreenPlace::Bottom))
    up += Step;  // the bag lies behind the window
  const Rect wanted{(all.x - width) / 2 * pixels, up * pixels, width * pixels, std::max(stack.height(), High) * pixels};
  const Rect found = WindowGaps(window).Find(wanted);
  *lastWindow = {now, toasts, {Foot, {found.center().x / pixels - all.x / 2, found.y / pixels}, width, Most}};
  return lastWindow->found;
}

}  // namespace Quelt::UI
