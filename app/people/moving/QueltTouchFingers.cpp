/*
 * Sorts the fingers on the screen into those that may turn the view and those that may not. The
 * counts, the drag and the pinch go through Now(), which brings the shared lists up to date at its
 * first call in a frame. Claim, Release and Share change the same lists from pointer events in
 * between.
 */
#include "app/people/moving/QueltTouchFingers.h"

#include <algorithm>
#include <set>

#include "base/PerRun.h"
#include "engine/input/Fingers.h"
#include "engine/interface/canvas/EventSystem.h"
#include "engine/interface/canvas/HitTester.h"
#include "engine/scene/Clock.h"

namespace {

struct Sorted {
  std::vector<int> room;
  std::set<int> decided, claimed;
  size_t down = 0;
  int64_t frame = -1;
};
PerRun<Sorted> sorted;

// Each finger is judged once, when it comes down.
Sorted& Now() {
  Sorted& now = sorted;
  if (std::exchange(now.frame, Clock::Frame()) == Clock::Frame()) return now;
  auto gone = [](int id) {
    const Finger* finger = Fingers::Find(id);
    return !finger || finger->ended;
  };
  std::erase_if(now.room, gone);
  std::erase_if(now.decided, gone);
  std::erase_if(now.claimed, gone);
  now.down = 0;
  for (const Finger& finger : Fingers::All()) {
    if (finger.ended) continue;
    ++now.down;
    // A finger stays decided until it is gone: one that began on the interface doesn't join the
    // room by sliding off it, nor does a claimed one once it is released.
    if (!now.decided.insert(finger.id).second || now.claimed.contains(finger.id)) continue;
    if (!QueltTouchFingers::OverInterface(finger.start)) now.room.push_back(finger.id);
  }
  std::erase_if(now.room, [&](int id) { return now.claimed.contains(id); });
  return now;
}

}  // namespace

int QueltTouchFingers::Count() { return static_cast<int>(Now().room.size()); }
bool QueltTouchFingers::IsPinch() { return Now().down == 2 && Now().room.size() == 2; }

void QueltTouchFingers::Claim(const PointerEvent& event) {
  if (event.kind != PointerEvent::Touch) return;
  sorted->claimed.insert(event.id);
  std::erase(sorted->room, event.id);
}

void QueltTouchFingers::Release(const PointerEvent& event) {
  if (event.kind == PointerEvent::Touch) sorted->claimed.erase(event.id);
}

void QueltTouchFingers::Share(const PointerEvent& event) {
  if (event.kind != PointerEvent::Touch) return;
  // The finger has to be judged first, or a later sorting in this frame could add it a second
  // time.
  Sorted& now = Now();
  if (std::ranges::find(now.room, event.id) == now.room.end()) now.room.push_back(event.id);
}

std::optional<Vector2> QueltTouchFingers::Drag() {
  if (Count() != 1) return {};
  const Finger* finger = Fingers::Find(Now().room[0]);
  if (!finger || finger->movement == Vector2()) return {};
  return finger->movement;
}

std::optional<QueltTouchFingers::Pinch> QueltTouchFingers::PinchNow() {
  if (!IsPinch()) return {};
  const Finger *a = Fingers::Find(Now().room[0]), *b = Fingers::Find(Now().room[1]);
  Vector2 between = a->position - b->position;
  // Taking back both movements gives the distance one frame ago: fingers 100 apart that each moved
  // 5 outwards were 90 apart, and together they moved by 0.
  return Pinch{between.Length(), (between - a->movement + b->movement).Length(), (a->movement + b->movement) / 2};
}

// What has just gone keeps nobody from looking around.
bool QueltTouchFingers::OverInterface(Vector2 point) { return EventSystem::Current() && Hits::First(point).tester; }
