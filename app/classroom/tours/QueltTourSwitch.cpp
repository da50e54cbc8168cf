/*
 * Answers presses on the island's switch, dims its lamp up and down, and builds the things that
 * stand there. An accepted press moves the knob, chimes and raises an event before anything is
 * decided about the lamp. In a headset or on a mobile device the lamp is then toggled at once; on
 * a computer this happens only if it is allowed, and after a wait in which a script may do it
 * first. The lamp's visible shape is the state that all this turns on, and the light follows it.
 */
#include "app/classroom/tours/QueltTourSwitch.h"

#include "app/classroom/tours/QueltWorldTour.h"
#include "app/classroom/tours/TourIsland.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/people/pointing/QueltSightGpu.h"
#include "app/space/elements/ElementTemplates.h"
#include "app/space/elements/scene/SceneMaker.h"
#include "app/space/looks/DrawnPlan.h"
#include "engine/animation/Tween.h"
#include "engine/input/Mouse.h"
#include "engine/interface/canvas/HitTester.h"
#include "engine/physics/Collider.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Waits.h"

namespace Quelt::Tutorial {

void QueltTourSwitch::OnPointer(Message message) {
  const SceneMaker* world = SceneMaker::Instance.Get();
  const double now = Clock::RealTime();
  if (message != Press || now - lastPress_ < Pause || !world || !world->IsSceneFullyLoaded) return;
  if (QueltWorldClicks::Blocked()) return;
  if (!QueltSightGpu::ByHand && Hits::First(QueltSightGpu::ClickPoint())) return;  // the interface took it
  // Only an accepted press counts for the pause, so clicks that come too soon don't prolong it.
  lastPress_ = now;
  Animate();
  (*Pressed)();
  if (DeviceManager::IsHeadset() || DeviceManager::IsMobile())
    ToggleLamp();
  else if (*SelfToggle)
    Run(AnswerUnlessScriptDoes(now));
}

Routine QueltTourSwitch::AnswerUnlessScriptDoes(double press) {
  constexpr float Patience = 0.5f;  // seconds
  const Ref<RuntimeMadeObject> lamp = TourIsland::Piece("TUT_LampPost");
  // What the lamp was before the script can act: if it differs after the wait, the script has
  // answered.
  const bool was = lamp && lamp->isMeshVisible;
  // Scripts answer when the button is let go.
  while (Mouse::Current() && Mouse::Current()->Held()) co_await NextFrame();
  co_await RealSeconds(Patience);
  // The lamp may be gone after the wait, so it is checked again. A later press takes over from
  // this one: if it comes 0.45 seconds after the first, past the pause but within the patience,
  // only its own routine can toggle the lamp.
  if (lamp && lamp->isMeshVisible == was && lastPress_ == press) ToggleLamp();
}

void QueltTourSwitch::Animate() {
  if (knob) {
    Tween::StopAll(*knob);
    // A punch that was cut short leaves the knob at some other size, and repeated presses would
    // add up.
    knob->SetLocalScale(One);
    Tween::PunchScale(*knob, One * -0.25f, 0.3f, 6, 0.8f).InRealTime();
  }
  QueltWorldTour::Chime(node().position(), 1.4f);
}

void QueltTourSwitch::ToggleLamp() {
  if (RuntimeMadeObject* lamp = TourIsland::Piece("TUT_LampPost"))
    lamp->Tell("RPC_SetMeshRenderer", !lamp->isMeshVisible);
}

void QueltTourLampLight::OnFrame() {
  if (!lamp || !shape) return;
  constexpr float FullChange = 0.4f;  // seconds
  // The step is a share of the full intensity: at 2.6 and 0.02 seconds it is 0.13, so 20 such
  // frames make the whole change. Clamping to it keeps the light from overshooting.
  const float wanted = shape->IsSeen() ? intensity : 0, step = Clock::Delta() * intensity / FullChange;
  lamp->intensity += std::clamp(wanted - lamp->intensity, -step, step);
  lamp->SetEnabled(lamp->intensity > 0.01f);
}

// ---- what stands on the island

namespace {

DrawnPlan& Things() {
  // The plan is made at the first call, and all the things below take their parts from it.
  static PerRun<DrawnPlan> things{DrawnPlan("QUELT/Tutorial/things.json")};
  return *things;
}

void FillSwitch(Node& root) {
  Things().Hang(root, "switch");
  Node& knob = Things().Hang(root, "button");
  knob.SetLocalPose({0, 0.985f, 0.112f}, Quaternion::Around(Right, 50), One);
  // The box stands on the ground, 1.1 metres high, and takes in the knob. It is on the same node
  // as the switch, while the knob is a child that can shrink without changing what one hits.
  root.Add<Collider>([](Collider& made) { made.SetBox({0, 0.55f, 0.03f}, {0.36f, 1.1f, 0.36f}); });
  root.Add<QueltTourSwitch>([&](QueltTourSwitch& made) { made.knob = knob; });
}

void FillLantern(Node& root) {
  Things().Hang(root, "lantern");
  root.Add<Collider>([](Collider& made) { made.SetBox({0, 0.17f, 0}, {0.2f, 0.34f, 0.2f}); });
}

void FillArmchair(Node& root) {
  Things().Hang(root, "armchair");
  root.Add<Collider>([](Collider& made) { made.SetBox({0, 0.22f, -0.02f}, {0.92f, 0.44f, 0.84f}); });
}

void FillLamp(Node& root) {
  constexpr float High = 2.78f;  // metres
  Things().Hang(root, "lamp").SetLocalPosition(Up * High);
  Node& shine = root.AddChild("Light");
  shine.SetLocalPosition(Up * High);
  Light& light = shine.Add<Light>([](Light& made) {
    made.color = Color::Hex(0xFFE3B8);
    // It starts dark, and QueltTourLampLight brings it up once the lamp's shape is seen.
    made.intensity = 0;
    made.range = 7;
  });
  root.Add<QueltTourLampLight>([&](QueltTourLampLight& made) { made.lamp = light; });
}

}  // namespace

void TourIsland::AddTemplates() {
  ElementTemplates::AddAt("Tutorial/TUT_Switch.prefab", &FillSwitch);
  ElementTemplates::AddAt("Tutorial/TUT_Lantern.prefab", &FillLantern);
  ElementTemplates::AddAt("Tutorial/TUT_Armchair.prefab", &FillArmchair);
  ElementTemplates::AddAt("Tutorial/TUT_LampPost.prefab", &FillLamp);
}

}  // namespace Quelt::Tutorial
