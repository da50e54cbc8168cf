/*
 * Asks the cache about files by their link and keeps a small round badge on the pictures of those
 * that are here. Has and Comes ask the cache afresh at each call, and WhenHere polls Comes once a
 * frame before it asks Has. Mark finds its badge again by the child's name, so no list of marked
 * pictures is kept.
 */
#include "app/making/library/QueltOnDevice.h"

#include "app/files/downloads/CacheSystem.h"
#include "app/interface/cards/QueltCardFactory.h"
#include "app/interface/kit/QueltIconSprites.h"
#include "app/interface/kit/QueltSprites.h"
#include "app/interface/screen/QueltFairSize.h"
#include "app/interface/screen/QueltUiScale.h"
#include "engine/scene/Waits.h"

namespace Quelt::UI {

using Cards = QueltCardFactory;
using Factory = QueltUIFactory;

namespace {

// The scale of a canvas that was made for another size of screen.
float ScaleOf(const Node& on) {
  const Canvas* canvas = nullptr;
  for (const Node* node = &on; node; node = node->parent()) {
    // The walk goes on up to the root, so the outermost canvas counts and not a nested one.
    if (const Canvas* found = node->Get<Canvas>()) canvas = found;
  }
  if (!canvas || canvas->scaler().scaling != Canvas::Scaling::Match || canvas->node().Get<QueltFairSize>()) return 1;
  const float width = QueltUiScale::BaseReference(canvas).x;
  // A reference width of 3840 gives 2; a width of 0 falls back to 1.
  return width > 0 ? std::clamp(width / 1920, 0.5f, 4.0f) : 1;
}

// As calm as the other badges on pictures: only its icon has a colour.
Node* MakeBadge(Node& picture) {
  const QueltTheme* theme = QueltThemes::Current();
  const Color fill = theme ? theme->palette.background : Color{0.09f, 0.13f, 0.17f};
  const Color ink = theme ? theme->palette.success : Color{0.2f, 0.83f, 0.6f};
  const float s = ScaleOf(picture);
  Image& badge = Cards::Fill(picture, QueltOnDevice::BadgeName, fill.WithAlpha(0.93f), 12, s);
  badge.SetSprite(QueltSprites::Circle(64)).SetMode(Image::Mode::Whole);
  badge.box().SetAnchors({0, 0}).SetPivot({0, 0}).SetAnchoredPosition(Vector2{7, 7} * s).SetSize(Vector2{24, 24} * s);
  Factory::Size(badge).SetIgnored(true);
  Cards::Centre(QueltIconSprites::Make(badge, "Mark", "download_done", 16 * s, ink).box());
  return &badge.node();
}

}  // namespace

bool QueltOnDevice::Has(const std::string& link) {
  return !link.empty() && CacheSystem::Instance && CacheSystem::Instance->doesModelExist(link);
}

bool QueltOnDevice::Comes(const std::string& link) {
  return CacheSystem::Instance && CacheSystem::Instance->progressOf(link) >= 0;
}

// The link is taken by value, because the wait outlives the caller's string. If no fetch is under
// way, there is no wait: then runs at once if the file is here, or not at all.
Task<> QueltOnDevice::WhenHere(std::string link, Action<> then) {
  while (Comes(link)) co_await NextFrame();
  if (Has(link)) then();
}

void QueltOnDevice::Mark(Box* picture, bool on) {
  if (!picture) return;
  Node* badge = nullptr;
  for (Node* child : picture->node().children()) {
    if (child->name == BadgeName) badge = child;
  }
  if (!on) {
    // Hidden and not removed, so that the next call with on set finds the same badge.
    if (badge) badge->SetActive(false);
    return;
  }
  if (!badge) badge = MakeBadge(picture->node());
  badge->SetActive(true);
  const int top = static_cast<int>(picture->node().children().size()) - 1;
  // Other children may have been added since, so the badge goes back to the last place among them.
  if (badge->index() != top) badge->SetIndex(top);
}

}  // namespace Quelt::UI
