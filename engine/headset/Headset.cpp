/*
 * Turns what a headset device measures in coordinates of its own into poses in a room whose middle
 * and forward direction can be chosen anew. Each frame Update runs before the input does: it
 * fetches the report, converts head and hands and queues the controllers as input events. After
 * the input, listeners hear `moved` and, where it applies, `placedAnew`. The methods share one
 * State, which is kept per run.
 */
#include "engine/headset/Headset.h"

#include "base/Holders.h"
#include "base/PerRun.h"
#include "engine/input/Input.h"

namespace {

struct State {
  HeadsetDevice* device = nullptr;
  // As the device gave it, in its own coordinates: Recentre reads the raw head from here.
  HeadsetReport report;
  HeadsetPose head;
  Vector3 middle;  // of the room, as the device measures it
  float ahead = 0;
  float foveation = 0;
  bool followsGaze = false, anew = false;
  int worn = 0;
  std::vector<HeadsetEye> eyes;
  Event<> moved, placedAnew;
  Holders buttons;
};
PerRun<State> state;

// A NaN or an infinity in one of the seven numbers makes the whole sum NaN or infinite, so one
// test covers them.
bool Finite(Vector3 place, Quaternion turn) {
  return std::isfinite(place.x + place.y + place.z + turn.x + turn.y + turn.z + turn.w);
}

}  // namespace

void Headset::Begin() {
  Input::beforeUpdate().Listen(Action<>(&Headset::Update));
  Input::afterUpdate().Listen(Action<>([] {
    if (state->device) state->moved();
    // The flag is cleared before the event, so a listener that recentres raises it again for the
    // next frame.
    if (std::exchange(state->anew, false)) state->placedAnew();
  }));
}

void Headset::SetDevice(HeadsetDevice* device) {
  state->device = device;
  state->report.display = device && device->Report().display;  // the program decides by it before the first frame
  if (device && state->foveation > 0) device->SetFoveation(state->foveation, state->followsGaze);
}

bool Headset::Running() { return state->report.display; }
bool Headset::Tracked() { return state->report.worn; }
bool Headset::KnowsFloor() { return state->report.knowsFloor; }
const HeadsetPose& Headset::Head() { return state->head; }
Event<>& Headset::moved() { return state->moved; }
Event<>& Headset::placedAnew() { return state->placedAnew; }
int Headset::TimesWorn() { return state->worn; }

std::span<const HeadsetEye> Headset::Eyes() {
  State& now = state;
  now.eyes.clear();
  if (!now.device) return {};
  const Quaternion turn = Quaternion::Euler({0, -now.ahead, 0});
  for (HeadsetEye eye : now.device->Eyes()) {
    eye.pose = {turn * (eye.pose.position - now.middle), turn * eye.pose.rotation};
    now.eyes.push_back(std::move(eye));
  }
  return now.eyes;
}

void Headset::Shown() {
  if (state->device) state->device->Shown();
}

void Headset::Recentre() {
  State& now = state;
  if (!now.report.worn) return;
  Vector3 forward = now.report.head.rotation * Forward;
  if (forward.x * forward.x + forward.z * forward.z < 1e-4f)
    forward = now.report.head.rotation * Up;  // it looks at the floor
  // Heights aren't shifted, hence the 0. Looking along +x from (1, 1.7, 2) gives an `ahead` of 90.
  // A point at (2, 1.7, 2) is then (1, 1.7, 0) from the middle and, turned by -90 degrees, (0,
  // 1.7, 1): a metre ahead. Head() follows with the next Update.
  now.middle = {now.report.head.position.x, 0, now.report.head.position.z};
  now.ahead = std::atan2(forward.x, forward.z) * ToDegrees;
  now.anew = true;
}

void Headset::Buzz(Hand hand, float strength, float seconds) {
  if (state->device && Controller::Of(hand).connected && seconds > 0) {
    state->device->Buzz(hand, Clamp01(strength), seconds);
  }
}

void Headset::SetFoveation(float level, bool followsGaze) {
  state->foveation = Clamp01(level);
  state->followsGaze = followsGaze;
  if (state->device) state->device->SetFoveation(state->foveation, followsGaze);
}

void Headset::HoldButtons(const Object* holder) { state->buttons.Add(holder); }
void Headset::FreeButtons(const Object* holder) { state->buttons.Remove(holder); }

void Headset::Update() {
  State& now = state;
  // If the device is gone but the head was worn, one more round runs with an empty report, which
  // ends the tracking and lets go of the controllers.
  if (!now.device && !now.report.worn) return;
  HeadsetReport report = now.device ? now.device->Report() : HeadsetReport();
  if (!Finite(report.head.position, report.head.rotation)) report.head = now.report.head;
  if (now.report.worn && !report.worn) Log::Info("[Headset] The head is no longer tracked");
  if (report.worn && !now.report.worn) ++now.worn;
  // Compared with the last report, so this has to come before that one is replaced.
  if (report.worn && (report.anew || !now.report.worn)) now.anew = true;
  Quaternion turn = Quaternion::Euler({0, -now.ahead, 0});
  now.report = report;
  if (report.worn) now.head = {turn * (report.head.position - now.middle), turn * report.head.rotation};
  for (Hand hand : {Hand::Left, Hand::Right}) {
    Controller& controller = report.hands[static_cast<int>(hand)];
    controller.tracked = controller.tracked && controller.connected && Finite(controller.position, controller.rotation);
    if (controller.tracked) {
      controller.position = turn * (controller.position - now.middle);
      controller.rotation = turn * controller.rotation;
    }
    if (now.buttons.Any()) {
      controller = {.connected = controller.connected,
                    .tracked = controller.tracked,
                    .position = controller.position,
                    .rotation = controller.rotation};
    }
    // Also in the frame in which a controller disappears, so that the input learns that it is
    // gone.
    if (controller.connected || Controller::Of(hand).connected) Input::Queue(ControllerEvent{hand, controller});
  }
}
