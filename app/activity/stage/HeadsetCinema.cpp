/*
 * Darkens the headset's camera so that it sees only the cinema's layer, and keeps a seat and a
 * direction from which the place of the screen follows. Holders are counted in and out. The first
 * one seats the wearer, and the first tick without any gives the camera back what was saved from
 * it. All state lies in one record per run, and a tick acts once a frame unless entering or
 * leaving forces another.
 */
#include "app/activity/stage/HeadsetCinema.h"

#include "app/activity/stage/PresentStage.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/people/headset/QueltVirtualScreen.h"
#include "app/people/headset/QueltXRRig.h"
#include "base/AlongGround.h"
#include "base/Holders.h"
#include "engine/scene/Clock.h"

namespace Quelt::Creator {

namespace {

constexpr uint32_t Mask = 1u << HeadsetCinema::Layer;
constexpr float Moved = 0.8f, TurnedAway = 70, Before = 5;  // metres, degrees
constexpr double Patience = 1;                              // seconds
constexpr float TurnPace = 3;

struct Cinema {
  Holders holders, insisting;
  bool held = false;
  Color around{0, 0, 0, 1};
  Ref<Camera> eyes;  // while it is dark
  // Doubles as the sign that it is dark: zero means that nothing is saved and the eyes see the
  // room.
  uint32_t layers = 0;
  Camera::Clear clear = Camera::Clear::Sky;
  Color back;
  Vector3 seat;
  Quaternion facing;
  double awaySince = -1;
  int64_t frame = -1;
};
PerRun<Cinema> cinema;

Camera* Eyes() { return QueltXRRig::Current ? QueltXRRig::Current->Head() : nullptr; }

void PutStageOn(uint8_t layer) {
  if (PresentStage::Exists()) PresentStage::Get().OnLayer(layer);
}

void Light() {
  // Without this, lighting twice would write a mask of zero back to the camera.
  if (!cinema->layers) return;
  if (Camera* eyes = cinema->eyes.Get()) {
    eyes->layers = cinema->layers;
    eyes->clear = cinema->clear;
    eyes->background = cinema->back;
  }
  cinema->eyes = nullptr;
  cinema->layers = 0;
  PutStageOn(0);
}

void Darken() {
  Camera* eyes = Eyes();
  // Already dark for this camera. Saving again would store the cinema's own mask as if it were the
  // room's. When the rig has another camera, the old one is restored first.
  if (eyes && cinema->layers && cinema->eyes == eyes) return;
  Light();
  if (!eyes) return;
  cinema->eyes = eyes;
  cinema->layers = eyes->layers;
  cinema->clear = eyes->clear;
  cinema->back = eyes->background;
  eyes->layers = Mask;
  eyes->clear = Camera::Clear::Color;
  eyes->background = cinema->around;
  PutStageOn(HeadsetCinema::Layer);
}

// The screen stays where it is while one looks around, comes along when one has turned away for a while, and is there
// at once where one goes.
void PlaceScreen(bool now) {
  const Camera* eyes = Eyes();
  if (!eyes) return;
  const Vector3 ahead = eyes->node().forward(), level = AlongGround(ahead);
  // Looking almost straight up or down leaves no usable direction along the ground, so the screen
  // keeps the one it has.
  const Quaternion wanted = level.LengthSquared() < 0.01f ? cinema->facing : Quaternion::Looking(level.Unit());
  const float away = Angle(wanted, cinema->facing);
  if (now || Distance(eyes->node().position(), cinema->seat) > Moved) {
    cinema->seat = eyes->node().position();
    cinema->facing = wanted;
    cinema->awaySince = -1;
  } else if (cinema->awaySince < 0) {
    if (away > TurnedAway) cinema->awaySince = Clock::RealTime();
  } else if (Clock::RealTime() - cinema->awaySince < Patience) {
    if (away <= TurnedAway) cinema->awaySince = -1;
  } else {
    // Turning starts beyond 70 degrees and stops below 5, so it doesn't flicker at one limit. The
    // exponential makes the pace independent of the frame rate: at 0.02 seconds a frame it covers
    // about 6 percent of the rest.
    cinema->facing = Slerp(cinema->facing, wanted, 1 - std::exp(-TurnPace * Clock::RealDelta()));
    if (away < Before) cinema->awaySince = -1;
  }
}

bool PanelOut() {
  const QueltVirtualScreen* panel = QueltVirtualScreen::Instance.Get();
  return panel && panel->IsShowing() && !panel->IsDocked();
}

}  // namespace

void HeadsetCinema::Enter(const Object* holder, bool insist) {
  if (!holder || !DeviceManager::IsHeadset() || cinema->holders.Has(holder)) return;
  cinema->holders.Add(holder);
  if (insist) cinema->insisting.Add(holder);
  if (!std::exchange(cinema->held, true)) PlaceScreen(true);
  // Forgetting the frame lets the tick act again now, even if another presenter has already used
  // this frame.
  cinema->frame = -1;
  Tick();
}

void HeadsetCinema::Leave(const Object* holder) {
  if (!cinema->holders.Has(holder)) return;
  cinema->holders.Remove(holder);
  cinema->insisting.Remove(holder);
  cinema->frame = -1;
  Tick();
}

void HeadsetCinema::Tick() {
  if (cinema->frame == Clock::Frame()) return;
  cinema->frame = Clock::Frame();
  if (!cinema->held) return;
  if (!cinema->holders.Any()) {
    Light();
    cinema->held = false;
    cinema->around = {0, 0, 0, 1};
    return;
  }
  // With the panel out the room comes back but the cinema stays held, so it darkens again once the
  // panel is put away. One insisting holder is enough to prevent that.
  !cinema->insisting.Any() && PanelOut() ? Light() : Darken();
  PlaceScreen(false);
}

void HeadsetCinema::Surround(Color colour) {
  cinema->around = colour;
  if (Camera* eyes = cinema->eyes.Get()) eyes->background = colour;
}

bool HeadsetCinema::On() { return cinema->layers; }
Vector3 HeadsetCinema::Position() { return cinema->seat + cinema->facing * Forward * Away; }
Quaternion HeadsetCinema::Rotation() { return cinema->facing; }

// While the cinema has this camera, its own values are the dark ones, so the saved ones are given.
uint32_t HeadsetCinema::RoomMask(const Camera& camera) {
  return (cinema->eyes == &camera ? cinema->layers : camera.layers) & ~Mask;
}
Camera::Clear HeadsetCinema::RoomClear(const Camera& camera) {
  return cinema->eyes == &camera ? cinema->clear : camera.clear;
}
Color HeadsetCinema::RoomBack(const Camera& camera) {
  return cinema->eyes == &camera ? cinema->back : camera.background;
}

}  // namespace Quelt::Creator
