/*
 * Gives each shown hand a pointer with a ray: in each frame it finds what the ray meets, moves the
 * pointer there, then presses, releases and scrolls by trigger and stick. Where the trigger acts
 * on a hit, a Covered is noted, and for half a second Find uses it to catch a ray that meets
 * nothing any more. State is kept by the hand's index, left first.
 */
#include "engine/interface/canvas/RayModule.h"

#include "engine/input/Controllers.h"
#include "engine/render/Camera.h"
#include "engine/scene/Clock.h"

namespace {
// Two thresholds, so that a trigger wavering around 0.5 keeps the state it has.
constexpr float PressAt = 0.6f, ReleaseAt = 0.4f;  // of the trigger's way
constexpr float ScrollSpeed = 12;                  // notches a second with the stick at its end
constexpr float StickRest = 0.15f;
}  // namespace

// As `Hits::First` does for pixels.
Hit RayModule::Find(const Ray& ray, const Covered& covered, Node& instead) const {
  constexpr float Apart = 3;  // slips
  Hit hit = Hits::FirstAlong(ray);
  if (hit || Clock::RealTime() > covered.until) return hit;
  const float away =
      std::atan2(Cross(ray.direction, covered.way).Length(), Dot(ray.direction, covered.way)) * ToDegrees;
  // Within 3 * 1.2 = 3.6 degrees of the noted way, the system's node stands in. This hit is given
  // no tester, so it doesn't prolong the time.
  return away < Apart * HandSlip ? Hit{.node = instead, .place = ray.At(covered.distance)} : hit;
}

void RayModule::Process(EventSystem& system) {
  PointerModule::Process(system);
  for (int hand = 0; hand < 2; ++hand) {
    int id = FirstHand + hand;
    bool& pressed = (*pressed_)[static_cast<size_t>(hand)];
    Node* node = hands[hand].Get();
    if (!node || !node->shown()) {
      // With pressed cleared as well, a trigger still held above 0.6 presses anew when the hand
      // comes back.
      Lose(id);
      pressed = false;
      continue;
    }
    const Controller& controller = Controller::Of(static_cast<Hand>(hand));
    Own<PointerEvent> event(&Need(id, PointerEvent::Tracked));
    event->ray = Ray{node->position(), node->forward()};
    Covered& covered = (*covered_)[static_cast<size_t>(hand)];
    Hit hit = Find(*event->ray, covered, system.node());
    Vector3 end = hit ? hit.place : event->ray->At(1);
    if (Camera* main = Camera::Main()) end = main->ToScreen(end);
    Move(*event, {end.x, end.y}, hit);
    bool presses = controller.trigger > (pressed ? ReleaseAt : PressAt);
    if (presses != std::exchange(pressed, presses)) {
      if (hit.tester)
        covered = {event->ray->direction, Distance(event->ray->origin, hit.place), Clock::RealTime() + Unseen};
      presses ? Press(system, *event) : Release(*event);
    }
    if (scrolls[hand] && controller.stick.Length() > StickRest)
      Scroll(*event, controller.stick * ScrollSpeed * Clock::RealDelta());
  }
}
