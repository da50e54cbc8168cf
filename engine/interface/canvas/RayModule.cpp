#include "engine/interface/canvas/RayModule.h"

#include "engine/input/Controllers.h"
#include "engine/render/Camera.h"
#include "engine/scene/Clock.h"

namespace {
constexpr float PressAt = 0.6f, ReleaseAt = 0.4f;  // of the trigger's way
constexpr float ScrollSpeed = 12;                  // notches a second with the stick at its end
constexpr float StickRest = 0.15f;
}  // namespace

void RayModule::Process(EventSystem& system) {
  PointerModule::Process(system);
  for (int hand = 0; hand < 2; ++hand) {
    int id = FirstHand + hand;
    bool& pressed = (*pressed_)[static_cast<size_t>(hand)];
    Node* node = hands[hand].Get();
    if (!node || !node->shown()) {
      Lose(id);
      pressed = false;
      continue;
    }
    const Controller& controller = Controller::Of(static_cast<Hand>(hand));
    Own<PointerEvent> event(&Need(id, PointerEvent::Tracked));
    event->ray = Ray{node->position(), node->forward()};
    Hit hit = Hits::FirstAlong(*event->ray);
    Vector3 end = hit ? hit.place : event->ray->At(1);
    if (Camera* main = Camera::Main()) end = main->ToScreen(end);
    Move(*event, {end.x, end.y}, hit);
    bool presses = controller.trigger > (pressed ? ReleaseAt : PressAt);
    if (presses != std::exchange(pressed, presses)) presses ? Press(system, *event) : Release(*event);
    if (scrolls[hand] && controller.stick.Length() > StickRest)
      Scroll(*event, controller.stick * ScrollSpeed * Clock::RealDelta());
  }
}
