/*
 * Notes when something else became clickable under a mouse that lies still. Watch starts afresh
 * once the mouse has moved by the slip, and otherwise looks every 0.1 seconds or at a press.
 */
#include "engine/interface/canvas/RestingMouse.h"

#include <optional>

#include "base/PerRun.h"
#include "engine/interface/canvas/PressedThing.h"
#include "engine/scene/Clock.h"

namespace {
constexpr double Never = -1000;
struct Rest {
  Vector2 at;
  double since = 0, lookedAt = 0, cameAt = Never;
  std::optional<PressedThing> thing;
};
PerRun<Rest> rest;
}  // namespace

void RestingMouse::Watch(const Mouse& mouse, const Hit& hit, float slip) {
  constexpr double Arrives = 0.3, Glides = 0.5;  // seconds in which changes come of the hand, and of its wheel
  constexpr double Pause = 0.1;                  // seconds between two looks
  const double now = Clock::RealTime();
  const Vector2 at = mouse.position();
  if ((at - rest->at).Length() >= slip) *rest = {.at = at, .since = now};
  // This lies ahead of now, so a change counts only from 0.8 seconds after the last scrolling.
  if (mouse.scroll() != Vector2{}) rest->since = now + Glides;
  const bool presses = mouse.WentDown(Mouse::Left) || mouse.WentDown(Mouse::RightButton);
  if (now < rest->lookedAt + Pause && !presses) return;
  const double before = std::exchange(rest->lookedAt, now);
  const Hit there = at == rest->at ? hit : Hits::First(rest->at);
  Node* thing = Events::Find<ClickHandler>(there.node.Get());
  // While nothing is there the old thing is kept, so its return after a rebuild is no change.
  if (!thing || (rest->thing && !rest->thing->IsAnother(*thing))) return;
  rest->thing = PressedThing::Of(*thing);
  // It came at some time after the look before, so that time is the earliest possible.
  if (now > rest->since + Arrives) rest->cameAt = before;
}

double RestingMouse::CameAt() { return rest->cameAt; }
