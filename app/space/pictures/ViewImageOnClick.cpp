/*
 * Opens an element's picture in the shared viewer after a press, from its prompt or by a direct
 * call. Watch runs at the start and then at intervals: it passes on clicks from child colliders,
 * makes up for a Grow that came before the sprite, and renews the prompt. Presses must pass the
 * checks for mode, reach and closed prompts, while Grow itself needs only the viewer and a sprite.
 */
#include "app/space/pictures/ViewImageOnClick.h"

#include "app/interface/focus/EditMode.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/kit/QueltParts.h"
#include "app/people/pointing/QueltGrowPrompt.h"
#include "app/people/pointing/QueltReach.h"
#include "app/people/pointing/QueltSightGpu.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "base/Text.h"
#include "engine/scene/Clock.h"

void ViewImageOnClick::OnStart() { Watch(); }

void ViewImageOnClick::OnFrame() {
  if (Clock::RealTime() >= nextWatch_) Watch();
}

void ViewImageOnClick::Watch() {
  nextWatch_ = Clock::RealTime() + WatchSeconds;
  PassClicksOn();
  if (growUntil_ > Clock::RealTime() && Drawn()) Grow();
  KeepPrompt();
}

// Its parts may come later than the picture itself.
void ViewImageOnClick::PassClicksOn() {
  // Looks for colliders only when the tree's size has changed. Parts that already have a relay are
  // skipped, so a press is not passed on twice.
  if (std::exchange(watchedTree_, node().TreeSize()) == node().TreeSize()) return;
  for (Collider* collider : Quelt::UI::QueltParts::Colliders(&node())) {
    Node& part = collider->node();
    if (&part == &node() || part.Get<ViewImageClickRelay>()) continue;
    part.Add<ViewImageClickRelay>([this](ViewImageClickRelay& relay) { relay.owner = Ref<ViewImageOnClick>(this); });
  }
}

void ViewImageOnClick::KeepPrompt() {
  QueltGrowPrompt::Keep(node(), {.on = CanGrow() && Drawn(),
                                 .reach = maxClickDistance,
                                 .area = {this, &ViewImageOnClick::Area},
                                 .canGrow = {this, [](bool& can) { can = CanPressNow(); }},
                                 .grow = {this, &ViewImageOnClick::GrowFromPrompt}});
}

void ViewImageOnClick::Area(Bounds& area) {
  if (SpriteRenderer* drawn = Drawn()) area = drawn->WorldBounds();
}

void ViewImageOnClick::GrowFromPrompt() {
  if (CanGrow() && CanPressNow()) Grow();
}

SpriteRenderer* ViewImageOnClick::Drawn() {
  if (!spriteRenderer) spriteRenderer = Ref<SpriteRenderer>(node().Below<SpriteRenderer>());
  return spriteRenderer && spriteRenderer->sprite() ? spriteRenderer.Get() : nullptr;
}

std::string ViewImageOnClick::CaptionOf() const {
  auto* element = node().Get<RuntimeMadeObject>();
  std::string name = element ? Text::Trim(element->myName) : "";
  // This is also true for an empty name, so "" and "12" both give no caption.
  bool number = std::all_of(name.begin(), name.end(), [](char letter) { return letter >= '0' && letter <= '9'; });
  return number ? "" : Quelt::UI::QueltDefaultNames::Show(name);
}

void ViewImageOnClick::Grow() {
  if (!ViewImageOnClickManager::Instance.Get()) return;
  SpriteRenderer* drawn = Drawn();
  // Without a sprite, a deadline is set until which Watch tries again. Once the sprite is there,
  // -1 ends the waiting.
  growUntil_ = drawn ? -1 : Clock::RealTime() + GrowWaitSeconds;
  if (!drawn) return;
  Vector3 scale = node().localScale();
  ViewImageOnClickManager::Show(drawn->sprite(), scale.x <= scale.y, CaptionOf());
  // Lets RPC_MinimizeImage tell whether the open picture belongs to its own element.
  LastGrown = this;
}

bool ViewImageOnClick::CanPressNow() { return !EditMode::IsOn() && !ViewImageOnClickManager::IsOpen(); }

bool ViewImageOnClick::Within() const {
  const Vector3 place = node().position();
  const Bounds area = spriteRenderer ? spriteRenderer->WorldBounds() : Bounds{place, place};
  // A distance of 0 means no limit, and a negative one lets no press through. Without a renderer,
  // the node's position stands for the area.
  return maxClickDistance == 0 || (maxClickDistance > 0 && QueltReach::To(area) <= maxClickDistance);
}

bool ViewImageOnClick::ClickWouldOpen() {
  return CanPressNow() && Drawn() && Within() && !(*QueltGrowPrompt::closed)(node());
}

// The counterpart of ClickWouldOpen for someone too far away. Since Within is reversed, the two do
// not hold together.
bool ViewImageOnClick::OpensFromNearer() {
  return CanPressNow() && Drawn() && CanGrow() && !Within() && !(*QueltGrowPrompt::closed)(node());
}

void ViewImageOnClick::OnPointer(Message message) {
  if (message != Press || !CanPressNow() || !Within()) return;
  if ((*QueltGrowPrompt::closed)(node())) return;
  if (QueltSightGpu::PressLandsOn(this)) Grow();
}
