/*
 * Gathers, at most every 0.2 seconds, the screen areas of what can be read or matters in the room,
 * and answers whether a given area covers them. Queries go through one shared look per run, which
 * refills its lists by raising events that listeners append to; between two looks the answers come
 * from the same lists. On top of that, a small state machine compares one card's area with these
 * lists and delays its change of state, so that brief overlaps don't make it flicker.
 */
#include "app/interface/notices/WordsInRoom.h"

#include "app/interface/notices/MeantInRoom.h"
#include "base/Rects.h"
#include "engine/render/Camera.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Screen.h"

namespace Quelt::UI {

namespace {

struct Seen {
  double nextLook = 0, movedAt = 0, worksUntil = 0;
  Vector3 from, ahead;  // where one stands, and looks
  std::vector<Rect> areas, said, handles;
  MeantInRoom meant;
};
PerRun<Seen> seen;

// Compares with the last look, not with where one came to rest, so a drift below both limits per
// look counts as standing still. Without a camera, the old values stay.
void NoteMoves() {
  constexpr float Step = 0.1f, Turn = 0.03f;  // metres, and about two degrees: nobody walks or looks around so slowly
  const Camera* eye = Camera::Main();
  if (!eye) return;
  const Vector3 from = eye->node().position(), ahead = eye->node().forward();
  if (Distance(from, seen->from) > Step || Distance(ahead, seen->ahead) > Turn) seen->movedAt = Clock::RealTime();
  seen->from = from;
  seen->ahead = ahead;
}

const Seen& Look() {
  constexpr double Every = 0.2;  // seconds
  if (const double now = Clock::RealTime(); now >= seen->nextLook) {
    seen->nextLook = now + Every;
    NoteMoves();
    seen->said.clear();
    seen->handles.clear();
    (*WordsInRoom::HandlesAsked)(seen->handles);
    (*WordsInRoom::SaidAsked)(seen->said);
    // Signs() relies on this order: handles, then what is said, then whatever listeners append. A
    // listener that inserts in front or removes entries would shift its span.
    seen->areas = seen->handles;
    seen->areas.insert(seen->areas.end(), seen->said.begin(), seen->said.end());
    (*WordsInRoom::Asked)(seen->areas);
    seen->meant.faces.clear();
    seen->meant.things.clear();
    seen->meant.usable.clear();
    seen->meant.bystanders.clear();
    seen->meant.task.clear();
    seen->meant.heads.clear();
    seen->meant.ownHead = {};
    // Close work has to be reported anew at each look, or it lapses.
    seen->meant.isCloseWork = false;
    seen->meant.work.clear();
    (*MeantInRoom::Asked)(seen->meant);
    constexpr double Glance = 1;  // seconds, for which one may look up from the work
    if (seen->meant.isCloseWork) seen->worksUntil = now + Glance;
  }
  return *seen;
}

// One still knows a face or a thing of which only an edge is hidden.
bool HidesAny(const std::vector<Rect>& meant, const Rect& area) {
  // Of an area of 100 by 50 pixels, 600 may be covered; beyond that it counts as hidden.
  constexpr float Missed = 0.12f;  // of it
  return std::ranges::any_of(meant, [&](const Rect& one) {
    const Rect common = Common(one, area);
    return common.width * common.height > Missed * one.width * one.height;
  });
}

}  // namespace

const std::vector<Rect>& WordsInRoom::Now() { return Look().areas; }
const std::vector<Rect>& WordsInRoom::Said() { return Look().said; }
bool WordsInRoom::AreSaid() { return *lineIsTold || !Said().empty(); }
// The span views a list that a later look refills, so don't keep it.
std::span<const Rect> WordsInRoom::Signs() {
  const Seen& now = Look();
  return std::span(now.areas).subspan(now.handles.size() + now.said.size());
}
const std::vector<Rect>& WordsInRoom::Handles() { return Look().handles; }
const std::vector<Rect>& WordsInRoom::Heads() { return Look().meant.heads; }
const Rect& WordsInRoom::OwnHead() { return Look().meant.ownHead; }
const std::vector<Rect>& WordsInRoom::Task() { return Look().meant.task; }
bool WordsInRoom::IsTaskUnder(const Rect& area) { return HidesAny(Task(), area); }
bool WordsInRoom::IsUsableUnder(const Rect& area) { return HidesAny(Look().meant.usable, area); }

bool WordsInRoom::LieUnder(const Rect& area) {
  return std::ranges::any_of(Now(), [&](const Rect& words) { return Overlap(words, area); });
}

bool WordsInRoom::AreCutBy(const Rect& area, bool alsoSmall) {
  // Of the square of the screen's height: things aren't smaller on a wide one. And of the words.
  constexpr float Small = 0.021f, Missed = 0.04f;  // that may be half of a line
  // On a screen 1000 pixels high, words up to 21000 square pixels are small, 200 by 100 for
  // example, and count only with alsoSmall.
  const float height = Screen::Size().y;
  // For a bubble, any overlap is enough, whatever its size.
  if (std::ranges::any_of(Said(), [&](const Rect& said) { return Overlap(said, area); })) return true;
  return std::ranges::any_of(Now(), [&](const Rect& words) {
    const Rect common = Common(words, area);
    const float size = words.width * words.height;
    return (alsoSmall || size > Small * height * height) && common.width * common.height > Missed * size;
  });
}

bool WordsInRoom::IsCloseWork() { return Look().worksUntil > Clock::RealTime(); }
// Unlike IsCloseWork(), this has no second of grace. If close work is reported without areas, the
// whole screen counts as work.
bool WordsInRoom::IsWorkUnder(const Rect& area) {
  const MeantInRoom& meant = Look().meant;
  return meant.isCloseWork && (meant.work.empty() || std::ranges::any_of(meant.work, [&](const Rect& thing) {
                                 return Overlap(thing, area);
                               }));
}
double WordsInRoom::StandsFor() { return Clock::RealTime() - Look().movedAt; }

bool WordsBehind::HaveChanged(const Rect& area) {
  constexpr double Reads = 1, Free = 3;  // seconds with words below it, or without
  constexpr double Stands = 0.4;  // seconds after which one no longer looks around; then an open card may be read
  const MeantInRoom& meant = Look().meant;
  const bool forAll = kind_ == MakesWayForAll && !(*MeantInRoom::IsTaskNew)(),
             cuts = WordsInRoom::AreCutBy(area, forAll), hidesFace = HidesAny(meant.faces, area),
             hides = cuts || hidesFace || HidesAny(meant.things, area) || HidesAny(meant.task, area) ||
                     (forAll && HidesAny(meant.bystanders, area));
  const bool isSaid =
      hidesFace ||
      (cuts && std::ranges::any_of(WordsInRoom::Said(), [&](const Rect& words) { return Overlap(words, area); }));
  const double now = Clock::RealTime();
  // While the state agrees with what is seen, the deadline moves along with each call. It stands
  // still once they differ, so the difference has to last for the whole wait.
  if (hides == areRead_ || changesAt_ == 0) changesAt_ = now + (areRead_ && kind_ == MakesWayForAll ? Free : Reads);
  const bool stands = hides && kind_ == Usual && WordsInRoom::StandsFor() > Stands;
  // For a usual card before someone who stands still, the deadline comes 0.6 seconds sooner: it
  // makes way after 0.4 seconds instead of 1. A covered face or bubble doesn't wait at all.
  if (hides == areRead_ || (now < changesAt_ - (stands ? Reads - Stands : 0) && !isSaid)) return false;
  areRead_ = hides;
  return true;
}

}  // namespace Quelt::UI
