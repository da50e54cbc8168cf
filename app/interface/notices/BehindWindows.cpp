/*
 * Keeps a list of windows and one of pages, and fades what lies over the room while a listed
 * window is open there. FadeFor enters a window and sees to it that the component exists whose
 * OnLateFrame does the fading; StayFor must come after it, as it only marks entries that exist.
 * Closed windows stay listed and count again once shown; entries go at the next FadeFor after
 * their node is gone.
 */
#include "app/interface/notices/BehindWindows.h"

#include "app/interface/kit/QueltMotion.h"
#include "app/interface/notices/ScreenPlaces.h"
#include "app/interface/screen/VisualArea.h"
#include "base/Only.h"
#include "engine/interface/canvas/Canvas.h"
#include "engine/interface/canvas/Quiet.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"

namespace Quelt::UI {

namespace {

struct Window {
  Ref<const Node> node;
  bool fades = true;  // what lies over the room
  bool IsOpen() const {
    const Canvas* canvas = node && node->shown() ? Canvas::Of(*node) : nullptr;
    return canvas && canvas->ActiveAndEnabled() && canvas->Root().kind() != Canvas::Kind::World;
  }
};
PerRun<std::vector<Window>> windows;
PerRun<std::vector<Ref<const Node>>> pages;

// The order below which all goes: what belongs to a window itself, or has to be seen over it, stays. 0: none is open.
int OrderOfOpen() {
  if (!(*BehindWindows::IsRoom)()) return 0;
  int highest = 0;
  for (const Window& window : *windows) {
    // A window ordered above AllOfPlay counts as AllOfPlay, so the fade reaches no higher.
    if (window.fades && window.IsOpen())
      highest = std::max(highest, std::min(Canvas::Of(*window.node)->order(), ScreenPlaces::AllOfPlay));
  }
  return highest;
}

}  // namespace

void BehindWindows::FadeFor(Node& window) {
  static Only<BehindWindows> instance;
  if (!instance) instance = Scenes::Kept().Add("BehindWindows").Add<BehindWindows>();
  std::erase_if(*windows, [](const Window& one) { return !one.node; });
  windows->push_back({window});
}

void BehindWindows::AddPage(Node& page) {
  std::erase_if(*pages, [](const Ref<const Node>& one) { return !one; });
  pages->emplace_back(page);
}

bool BehindWindows::HasPage() {
  return std::ranges::any_of(*pages, [](const Ref<const Node>& page) {
    const Canvas* canvas = page && page->shown() ? Canvas::Of(*page) : nullptr;
    return canvas && canvas->ActiveAndEnabled();
  });
}

void BehindWindows::StayFor(const Node& window) {
  for (Window& one : *windows) {
    // A window may have been entered more than once, so all its entries are marked.
    if (one.node == &window) one.fades = false;
  }
}

// Windows marked by StayFor count here, though nothing fades for them.
bool BehindWindows::IsOpen() { return (*IsRoom)() && std::ranges::any_of(*windows, &Window::IsOpen); }

bool BehindWindows::Hide(Vector2 place) {
  return std::ranges::any_of(*windows, [&](const Window& window) {
    const Node* card = window.IsOpen() ? Canvas::Of(*window.node)->node().Child("Card") : nullptr;
    return card && PixelArea(*card, card->Get<Box>()->rect()).Contains(place);
  });
}

void BehindWindows::OnLateFrame() {
  const int order = OrderOfOpen();
  if (order == 0 && left_ >= 1) return;
  // Kept when the last window closes, so that the way back uses the order that was faded.
  if (order > 0) below_ = order;
  const float step = Clock::RealDelta() / std::max(QueltMotion::Normal(), 0.01f);
  // With Normal at 0.25 and frames of 0.05 s, each moves it by 0.2; closing midway turns back from
  // there.
  left_ = QueltMotion::Reduced() ? float(order == 0) : Clamp01(left_ + (order > 0 ? -step : step));
  Quiet::Fade(below_, left_);
}

}  // namespace Quelt::UI
