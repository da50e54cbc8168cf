#include "app/interface/notices/FaintFrame.h"

#include "app/interface/focus/EditMode.h"
#include "app/interface/focus/ScreenBusy.h"
#include "app/interface/kit/QueltMotion.h"
#include "app/interface/notices/ScreenPlaces.h"
#include "app/interface/notices/WordsInRoom.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltScreen.h"
#include "app/interface/screen/VisualArea.h"
#include "engine/input/Cursor.h"
#include "engine/input/Fingers.h"
#include "engine/input/Keyboard.h"
#include "engine/input/Mouse.h"
#include "engine/interface/canvas/Group.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Screen.h"

namespace Quelt::UI {

namespace {

constexpr double IdleFor = 6, AfterUse = 2, Settles = 1;  // seconds; the last: of what one only passes
constexpr double AskEvery = 0.5;                          // seconds

struct FrameRest {
  int64_t frame = -1;
  double touchedAt = 0, awakeUntil = 0, nextLook = 0, eyeSince = -1;
  float alpha = 1;  // of all parts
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
    if (EditMode::IsOn() || (*FaintFrame::IsPointedOut)()) now.awakeUntil = time + 2 * AskEvery;
  }
  const bool rests =
      time >= now.awakeUntil && (now.eyeSince >= 0 ? time >= now.eyeSince + Settles : time >= now.touchedAt + IdleFor);
  const float goal = rests ? FaintFrame::Faint : 1;
  if (now.alpha == goal) return;
  const float seconds = rests ? 3 * QueltMotion::Slow() : QueltMotion::Fast(),
              step = Clock::RealDelta() / std::max(seconds, 0.01f);
  now.alpha = QueltMotion::Reduced() ? goal : now.alpha + std::clamp(goal - now.alpha, -step, step);
}

}  // namespace

void FaintFrame::Add(Node& part) {
  if (DeviceManager::IsHeadset()) return;
  part.Need<Group>();
  part.Add<FaintFrame>();
}

void FaintFrame::Wake() { frameRest->awakeUntil = Clock::RealTime() + IdleFor; }

void FaintFrame::OnStart() { frameRest->touchedAt = Clock::RealTime(); }  // who comes in sees all of it

void FaintFrame::OnFrame() {
  FrameRest& now = frameRest;
  if (std::exchange(now.frame, Clock::Frame()) != Clock::Frame()) Decide(now);
  const Box& box = *node().Get<Box>();
  const bool isUsed = (QueltScreen::HasHoverPointer() && QueltScreen::PointerOver(&box)) ||
                      std::ranges::any_of(Fingers::All(), [&](const Finger& finger) {
                        return finger.began && PixelArea(node(), box.rect()).Contains(finger.position);
                      });
  if (isUsed) now.awakeUntil = std::max(now.awakeUntil, Clock::RealTime() + AfterUse);
  node().Get<Group>()->SetAlpha(now.alpha);
}

}  // namespace Quelt::UI
