#include "app/blocks/world/triggers/WorldPointerListener.h"

#include "app/blocks/world/triggers/WorldClickPrompt.h"
#include "app/interface/focus/EditMode.h"
#include "app/interface/kit/QueltParts.h"
#include "app/interface/notices/PlayNotice.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/people/pointing/Presence.h"
#include "app/people/pointing/QueltReach.h"
#include "app/people/pointing/QueltSightGpu.h"
#include "app/space/elements/QueltElementProps.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "app/space/nodes/ClickPlate.h"
#include "app/space/nodes/ElementText.h"
#include "app/space/nodes/QueltUsable.h"
#include "engine/input/Fingers.h"
#include "engine/interface/canvas/HitTester.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Screen.h"
#include "engine/scene/Waits.h"

using Quelt::UI::PlayNotice;
using Quelt::UI::QueltParts;

namespace {

struct LastUsed {
  Ref<Node> thing;
  double at = -100;
};
PerRun<LastUsed> lastUsed;

Bounds Around(const Node& thing) {
  Bounds box;
  bool any = false;
  for (Renderer* shape : QueltParts::Shapes(&thing)) {
    if (!shape->enabled()) continue;
    Bounds one = shape->WorldBounds();
    box = any ? Bounds{Min(box.min, one.min), Max(box.max, one.max)} : one;
    any = true;
  }
  return any ? box : Bounds{thing.position(), thing.position()};
}

}  // namespace

WorldPointerListener& WorldPointerListener::Acquire(Node& thing) {
  WorldPointerListener& listener = thing.Need<WorldPointerListener>();
  ++listener.state_->users;
  return listener;
}

void WorldPointerListener::Release() {
  state_->users = std::max(0, state_->users - 1);
  if (state_->users == 0 && ActiveAndEnabled()) Run(GoUnlessWanted());
}

Routine WorldPointerListener::GoUnlessWanted() {
  co_await NextFrame();
  if (state_->users > 0) co_return;
  for (const Ref<Component>& relay : state_->relays) {
    if (relay) Destroy(*relay);
  }
  if (state_->prompt) Destroy(*state_->prompt);
  Destroy(*this);
}

// ---- whether a click counts

bool WorldPointerListener::UsableHere() const {
  auto* element = node().Get<RuntimeMadeObject>();
  return !element || QueltUsable::Allowed(element->objectApiID);
}

bool WorldPointerListener::CanUseNow() const {
  return !EditMode::IsOn() && !QueltWorldClicks::Blocked() && UsableHere();
}

float WorldPointerListener::ReachMetres() const {
  auto* element = node().Get<RuntimeMadeObject>();
  return element ? element->Props().reach : Reach;
}

float WorldPointerListener::DistanceToMe() const { return QueltReach::To(Around(node())); }

bool WorldPointerListener::WithinReach() const {
  float reach = ReachMetres();
  return reach <= 0 || DistanceToMe() <= reach;
}

std::string_view WorldPointerListener::WhyNoPress() const {
  if (!UsableHere()) return "switched_off";
  bool solid = std::ranges::any_of(QueltParts::Colliders(&node()),
                                   [](const Collider* part) { return part->ActiveAndEnabled(); });
  return CanUseNow() && solid && Presence::Of(node()) == Presence::Here ? "" : "not_clickable";
}

Node* WorldPointerListener::UsedRecently(float seconds) {
  return Clock::RealTime() - lastUsed->at <= seconds ? lastUsed->thing.Get() : nullptr;
}

// ---- clicks

void WorldPointerListener::OnPointer(Message message) {
  State& now = *state_;
  if (message == Press) {
    Down();
  } else if (message == Click) {
    UpAsButton();
  } else if (message == Enter) {
    if (now.hovering++ == 0 && !QueltWorldClicks::Blocked() && !EditMode::IsOn()) {
      PointerEntered();
    }
  } else if (message == Leave && now.hovering > 0 && --now.hovering == 0) {
    PointerExited();
  }
}

// A mouse clicks with the press; a finger may still slide away, and a ray too.
void WorldPointerListener::Down() {
  State& now = *state_;
  now.pressPoint = QueltSightGpu::ClickPoint();
  now.onInterface = !DeviceManager::IsHeadset() && Hits::First(now.pressPoint);
  now.pressed = DeviceManager::IsHeadset() || Fingers::Primary();
  if (!now.pressed) Fire();
}

void WorldPointerListener::UpAsButton() {
  if (!std::exchange(state_->pressed, false)) return;
  bool slid = (QueltSightGpu::ClickPoint() - state_->pressPoint).Length() > Screen::Slip(12);
  if (DeviceManager::IsHeadset() || !slid) Fire();
}

void WorldPointerListener::Fire() {
  if (state_->onInterface || !CanUseNow() || Presence::Of(node()) != Presence::Here) return;
  if (!DeviceManager::IsHeadset() && !QueltSightGpu::ClickLandsOn(this)) return;
  if (WithinReach())
    Count();
  else if (HasClick())
    PlayNotice::ShowKey("interact.comeCloser");
}

void WorldPointerListener::UseFromPrompt() {
  if (CanUseNow()) Count();
}

// Once a frame, however many colliders and prompts tell of the same click.
void WorldPointerListener::Count() {
  if (std::exchange(state_->lastClickFrame, Clock::Frame()) == Clock::Frame()) return;
  lastUsed = LastUsed{node(), Clock::RealTime()};
  Clicked();
}

// ---- parts and prompt

void WorldPointerListener::OnEnable() { Run(Watch()); }

void WorldPointerListener::OnDisable() {
  state_->pressed = false;
  if (std::exchange(state_->hovering, 0) > 0) PointerExited();
}

// The thing's parts may be loaded later, or change.
Routine WorldPointerListener::Watch() {
  for (;;) {
    auto* words = node().Below<ElementText>();
    if (words && words->node().parent() == &node()) ClickPlate::Fit(*words);  // not the tag above another thing
    int shape = node().TreeSize();
    if (std::exchange(state_->watchedShape, shape) != shape) {
      for (Collider* part : QueltParts::Colliders(&node())) {
        if (&part->node() == &node() || part->node().Get<WorldPointerRelay>()) continue;
        state_->relays.push_back(
            &part->node().Add<WorldPointerRelay>([this](WorldPointerRelay& relay) { relay.owner = *this; }));
      }
      state_->watchedShape = node().TreeSize();
    }
    KeepPrompt();
    co_await RealSeconds(1);
  }
}

void WorldPointerListener::KeepPrompt() {
  bool wanted = HasClick() && UsableHere() && !DeviceManager::IsHeadset() && OwnPrompts < 1;
  if (wanted && !state_->prompt) {
    state_->prompt = node().Add<WorldClickPrompt>([this](WorldClickPrompt& prompt) { prompt.owner = *this; });
  } else if (!wanted && state_->prompt) {
    Destroy(*state_->prompt);
    state_->prompt = nullptr;
  }
}
