#include "app/interface/notices/FaintFrame.h"

#include "app/interface/focus/EditMode.h"
#include "app/interface/focus/ScreenBusy.h"
#include "app/interface/kit/QueltMotion.h"
#include "app/interface/kit/QueltPaper.h"
#include "app/interface/kit/QueltThemed.h"
#include "app/interface/kit/QueltUIFactory.h"
#include "app/interface/notices/ScreenPlaces.h"
#include "app/interface/notices/WordsInRoom.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/interface/screen/QueltScreen.h"
#include "app/interface/screen/VisualArea.h"
#include "engine/input/Cursor.h"
#include "engine/input/Fingers.h"
#include "engine/input/Keyboard.h"
#include "engine/input/Mouse.h"
#include "engine/render/Camera.h"
#include "engine/render/Environment.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Screen.h"

namespace Quelt::UI {

namespace {

constexpr double IdleFor = 6, AfterUse = 2, Settles = 1;  // seconds; the last: of what one only passes
constexpr double AskEvery = 0.5;                          // seconds

struct FrameRest {
  int64_t frame = -1;
  double touchedAt = 0, awakeUntil = 0, nextLook = 0, eyeSince = -1;
  float rest = 0;  // 0 to 1: how far all parts have stepped back
  float gone = 0;  // the same for who talks with the person here
  bool isNeeded = false, isRoomLight = true;
};
PerRun<FrameRest> frameRest;

// Who only walks on or looks around touches nothing.
bool IsTouched() {
  const Mouse* mouse = Mouse::Current();
  const bool looks = mouse && (mouse->Held(Mouse::RightButton) || Cursor::Locked());
  return Keyboard::AnyWentDown() || std::ranges::any_of(Fingers::All(), &Finger::began) ||
         (mouse && !looks && (mouse->movement().Length() > 0 || mouse->WentDown()));
}

// A page on the wall, or a film: so large that one has gone there for it.
bool Reads() {
  constexpr float Share = 0.1f;  // of the picture
  const Vector2 screen = Screen::Size();
  return std::ranges::any_of(
      WordsInRoom::Now(), [&](const Rect& words) { return words.width * words.height > Share * screen.x * screen.y; });
}

// Whether a pale wall would look so where the view is. Between day and evening it stays as it was.
bool IsRoomLight(bool before) {
  constexpr float Wall = 0.8f, Dark = 0.5f, Light = 0.6f;
  const Camera* eye = Camera::Main();
  if (!eye) return before;
  const Environment& around = Environment::Now();
  const Vector3 seen = around.tone.Shown(around.AmbientAt(eye->node().position()).At(Up) * (Wall / Pi));
  return ToDisplay(Dot(seen, {0.2126f, 0.7152f, 0.0722f})) > (before ? Dark : Light);
}

// It goes calmly, and comes back quickly.
float Towards(float now, bool goes) {
  const float goal = goes;
  if (now == goal || QueltMotion::Reduced()) return goal;
  const float seconds = goes ? 3 * QueltMotion::Slow() : QueltMotion::Fast(),
              step = Clock::RealDelta() / std::max(seconds, 0.01f);
  return now + std::clamp(goal - now, -step, step);
}

void Decide(FrameRest& now) {
  const double time = Clock::RealTime();
  if (IsTouched()) now.touchedAt = time;
  if (time >= now.nextLook) {
    now.nextLook = time + AskEvery;
    const bool hasEye = ScreenPlaces::Talking() || (*ScreenBusy::With)() || (*FaintFrame::HasEye)() || Reads();
    if (!hasEye)
      now.eyeSince = -1;
    else if (now.eyeSince < 0)
      now.eyeSince = time;
    now.isNeeded = EditMode::IsOn() || (*FaintFrame::IsPointedOut)();
    if (now.isNeeded) now.awakeUntil = time + 2 * AskEvery;
    now.isRoomLight = IsRoomLight(now.isRoomLight);
  }
  const bool rests =
      time >= now.awakeUntil && (now.eyeSince >= 0 ? time >= now.eyeSince + Settles : time >= now.touchedAt + IdleFor);
  now.rest = Towards(now.rest, rests);
  now.gone = Towards(now.gone, time >= now.awakeUntil && (*FaintFrame::FacesTalker)());
}

FrameRest& RestNow() {
  FrameRest& now = frameRest;
  if (std::exchange(now.frame, Clock::Frame()) != Clock::Frame()) Decide(now);
  return now;
}

}  // namespace

void FaintFrame::Add(Image& plate) {
  if (!DeviceManager::IsHeadset()) plate.node().Add<FaintFrame>();
}

void FaintFrame::Wake() { frameRest->awakeUntil = Clock::RealTime() + IdleFor; }

void FaintFrame::OnStart() {
  frameRest->touchedAt = Clock::RealTime();  // who comes in sees all of it
  if (QueltPhoneSize::IsPhone())             // there, the bars would be most of what one sees first
    faint_ = 1;
  else
    solidUntil_ = Clock::RealTime() + IdleFor;
  const Image& plate = *node().Get<Image>();
  Box& box = QueltUIFactory::Rect(node(), "Rest").Fill();
  QueltUIFactory::Size(box).SetIgnored(true);
  veil_ = box.node().Add<Image>([&](Image& made) {
    made.pointerTarget = false;
    made.SetSprite(plate.sprite()).SetMode(plate.mode()).SetMultiplier(plate.multiplier());
  });
  veil_->SetEnabled(false);
  node().Need<QueltThemedImage>().role = ColorRole::None;  // its colour is ours
  if (QueltPaper::At(node(), ColorRole::TextPrimary).g > 0.5f) {
    ground_ = node().Need<QueltPaper>();
    ground_->slate = true;
  }
  QueltThemes::Changed().Listen(this, &FaintFrame::Paint);
  Paint();
}

bool FaintFrame::Follow(QueltPaper& ground) {
  const bool isSlate = !RestNow().isRoomLight || EditMode::IsOn() || DeviceManager::IsHeadset();
  return std::exchange(ground.slate, isSlate) != isSlate;
}

float FaintFrame::Gone() { return RestNow().gone; }

bool FaintFrame::WakeUnder(const Box& box) {
  const bool isUsed = (QueltScreen::HasHoverPointer() && QueltScreen::PointerOver(&box)) ||
                      std::ranges::any_of(Fingers::All(), [&](const Finger& finger) {
                        return finger.began && PixelArea(box.node(), box.rect()).Contains(finger.position);
                      });
  if (isUsed) frameRest->awakeUntil = std::max(frameRest->awakeUntil, Clock::RealTime() + AfterUse);
  return isUsed;
}

void FaintFrame::StepBack() {
  const double time = Clock::RealTime();
  if (RestNow().isNeeded || WakeUnder(*node().Get<Box>())) solidUntil_ = std::max(solidUntil_, time + AfterUse);
  const float faint = Towards(faint_, time >= solidUntil_);
  const bool isTurned = ground_ && Follow(*ground_);
  if (isTurned) Turned.Get()(node());
  if (std::exchange(faint_, faint) != faint || isTurned) Paint();
}

// A little darker than a plate in use, and as warm. Light words need it dark enough.
Color FaintFrame::Resting() const {
  const Color ink = QueltPaper::At(node(), ColorRole::TextPrimary);
  return ink.g < 0.5f ? Lerp(QueltPaper::At(node(), ColorRole::Background), ink, 0.07f)
                      : Lerp(QueltPaper::At(node(), ColorRole::SurfaceRaised), ink, 0.16f);
}

void FaintFrame::Paint() {
  const Color solid = QueltPaper::At(node(), ColorRole::Background);
  node().Get<Image>()->SetColor(Lerp(solid, Resting(), faint_));
}

void FaintFrame::OnFrame() {
  StepBack();
  constexpr float Strength = 0.1f;
  const float veiled = Strength * RestNow().rest;
  if (const bool rests = veiled > 0; rests != veil_->enabled()) veil_->SetEnabled(rests);
  if (veiled == 0) return;
  if (node().children().back() != &veil_->node()) veil_->node().SetIndex(INT32_MAX);  // more has come since
  veil_->SetColor(node().Get<Image>()->color().WithAlpha(veiled));
}

}  // namespace Quelt::UI
