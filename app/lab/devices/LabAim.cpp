/*
 * Takes a snapshot of where the local player points, and measures places against it. The
 * constructor stores pixel, feet and camera; if pixel or feet are missing, the camera stays null
 * and both questions answer "nowhere". Nothing updates it later, so each moment needs a new one.
 */
#include "app/lab/devices/LabAim.h"

#include "app/blocks/world/triggers/WorldPointerListener.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/lab/devices/LabRiders.h"
#include "app/people/players/MyFeet.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/people/pointing/QueltSightGpu.h"
#include "app/people/pointing/QueltViewer.h"
#include "app/people/pointing/QueltWorldPrompt.h"
#include "base/AlongGround.h"
#include "engine/input/Cursor.h"
#include "engine/input/Fingers.h"
#include "engine/input/Mouse.h"
#include "engine/interface/canvas/HitTester.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"
#include "engine/scene/Screen.h"

namespace Quelt::Interactables {

namespace {

// Over a button, the pointer means the button. Who presses a key looks through the words that hang over the bench.
bool IsOverInterface(Vector2 pixel) {
  // A locked cursor hits nothing of the interface. Prompts in the world count as interface only
  // while a finger or mouse button is down.
  const Hit hit = Cursor::Locked() ? Hit() : Hits::First(pixel);
  const bool presses = Fingers::Primary() || Mouse::Current()->Held();
  return hit && (presses || !hit.node->Above<QueltWorldPrompt>());
}

std::optional<Vector2> Pixel() {
  // A click that is being heard brings its own pixel, which goes before the checks of device and
  // interface below.
  if (*LabAim::Clicked) return *LabAim::Clicked;
  if (DeviceManager::IsHeadset() || (DeviceManager::IsMobile() ? !Fingers::Primary() : !Mouse::Current())) return {};
  const Vector2 pixel = QueltSightGpu::ClickPoint();
  return IsOverInterface(pixel) ? std::nullopt : std::optional(pixel);
}

}  // namespace

LabAim::LabAim() {
  const std::optional<Vector2> pixel = Pixel();
  const std::optional<Vector3> feet = MyFeet();
  if (!pixel || !feet) return;
  camera_ = QueltViewer::Camera();
  pixel_ = *pixel;
  feet_ = *feet;
}

// As far as things can be clicked.
bool LabAim::IsInReach(Vector3 place) const { return FlatDistance(place, feet_) <= WorldPointerListener::Reach; }

float LabAim::AwayFrom(Vector3 place) const {
  constexpr float Never = 1e9f;
  if (!camera_ || !IsInReach(place)) return Never;
  const Vector3 seen = camera_->ToScreen(place);
  // Places behind the camera have no positive depth and would otherwise land on some pixel too.
  // Scaling to 720 makes the distance independent of the screen: 90 pixels on a screen 1440 high
  // count as 45, just Near.
  return seen.z > 0 ? (Vector2{seen.x, seen.y} - pixel_).Length() * 720 / Screen::Size().y : Never;
}

std::optional<Vector3> LabAim::OnBench(const Node& carried) const {
  constexpr float Farthest = 8, Level = 0.7f, AboveFloor = 0.3f;  // metres, but Level is a cosine
  if (!camera_) return {};
  const LabRiders own(carried);
  // The ray passes through the carried thing with its riders and through people, which would
  // otherwise stop it before the bench.
  const auto hit = Physics::Nearest(
      camera_->Through(pixel_), Farthest, {Physics::Filter::All, Physics::Filter::Pass},
      [&](const Collider& one) { return !own.Has(one.node()) && !one.node().Above<PlayerNetworkSetup>(); });
  // A normal whose y is 0.7 belongs to a slope of about 45 degrees; anything steeper is no place
  // to put things. Height is measured from the feet, so it works on upper floors as well.
  if (!hit || hit->normal.y < Level || hit->point.y < feet_.y + AboveFloor || !IsInReach(hit->point)) return {};
  return hit->point;
}

}  // namespace Quelt::Interactables
