#include "app/interface/notices/RoomBesideCards.h"

#include <functional>

#include "app/interface/focus/EditMode.h"
#include "app/interface/kit/QueltMotion.h"
#include "app/interface/notices/ScreenPieces.h"
#include "app/interface/notices/WordsInRoom.h"
#include "base/Rects.h"
#include "engine/input/Cursor.h"
#include "engine/render/Camera.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Screen.h"

namespace Quelt::UI {

namespace {

// Shares of half the screen's width, by which the room stands further right.
struct BesideCards {
  float panels = 0, signs = 0, wantedForPanels = 0, wantedForSigns = 0;
  double nextLook = 0;
  float turned = 0;  // degrees
};
PerRun<BesideCards> besideCards;

// From the middle of the screen to that of the widest part that panels leave free, at the height of faces. Work of
// hands fills the picture: then each panel at a side counts.
float FreeMiddle() {
  constexpr float Low = 0.45f, High = 0.55f, LeastPanel = 0.12f, LeastFree = 0.35f;  // of the screen's sides
  constexpr float Narrow = 0.5f, LeastHigh = 0.2f;                                   // so are these
  const Vector2 screen = Screen::Size();
  const bool isWork = WordsInRoom::IsCloseWork();
  float from = 0, to = screen.x;
  const auto leave = [&](const Rect& panel) {
    const bool isHighEnough = panel.y <= Low * screen.y && panel.top() >= High * screen.y,
               isBesideWork = isWork && panel.width < Narrow * screen.x && panel.height > LeastHigh * screen.y;
    if (panel.width < LeastPanel * screen.x || (!isHighEnough && !isBesideWork)) return;
    if (panel.center().x < screen.x / 2)
      from = std::max(from, panel.right());
    else
      to = std::min(to, panel.x);
  };
  ScreenPieces::Each(ScreenRank::Panel, std::ref(leave));
  return to - from < LeastFree * screen.x ? 0 : (from + to) / screen.x - 1;
}

// How many signs would be cut if the room stood so many pixels further right. One's own head counts more than a row of
// small ones, and what already reaches out of the picture doesn't count.
int CountCut(const std::vector<Rect>& pieces, float further) {
  constexpr float Missed = 0.03f, Edge = 2, Air = 0.15f;  // of a sign; pixels; of one's head
  const float width = Screen::Size().x;
  const auto isCut = [&](const Rect& sign) {
    if (sign.x < Edge || sign.right() > width - Edge) return false;
    const Rect there{sign.x + further, sign.y, sign.width, sign.height};
    return there.x < 0 || there.right() > width || std::ranges::any_of(pieces, [&](const Rect& piece) {
             const Rect common = Common(there, piece);
             return common.width * common.height > Missed * sign.width * sign.height;
           });
  };
  constexpr int Row = 10;  // signs
  const Rect& head = WordsInRoom::OwnHead();
  const int cut = static_cast<int>(std::ranges::count_if(WordsInRoom::Signs(), isCut));
  return isCut(Grown(head, Air * head.width)) ? cut + Row : cut;
}

// The smallest step aside with which the fewest signs are cut.
float StepForSigns() {
  constexpr int Steps = 8;
  constexpr float Step = 0.02f, Stays = 1.5f * Step;
  static std::vector<Rect> pieces;  // its room serves the next look
  pieces.clear();
  ScreenPieces::Each(ScreenRank::Task, [](const Rect& piece) { pieces.push_back(piece); });
  const auto count = [](float step) { return CountCut(pieces, (step - besideCards->signs) * Screen::Size().x / 2); };
  float best = 0;
  int least = count(0);
  for (int i = 1; i <= Steps && least > 0; ++i) {
    for (const float step : {Step * static_cast<float>(i), -Step * static_cast<float>(i)}) {
      if (const int cut = count(step); cut < least) least = cut, best = step;
    }
  }
  const float last = besideCards->wantedForSigns;
  return best != 0 && std::abs(last - best) <= Stays && count(last) <= least ? last : best;
}

float Degrees(const Camera& view, float share) {
  const Vector2 screen = Screen::Size();
  return -std::atan(share * std::tan(view.fieldOfView / 2 * ToRadians) * screen.x / screen.y) * ToDegrees;
}

}  // namespace

// Whoever looks around isn't disturbed, and who points with the middle of the picture goes on pointing at the same
// thing.
float RoomBesideCards::Turn(const Camera& view, bool isTurned) {
  constexpr float Calm = 5, Least = 0.002f;     // a second; of half the width
  constexpr double Every = 0.15, Stands = 0.5;  // seconds
  BesideCards& it = *besideCards;
  if (isTurned) return it.turned;
  const bool isReduced = QueltMotion::Reduced();
  if (const double time = Clock::RealTime(); time >= it.nextLook) {
    it.nextLook = time + Every;
    const bool isFree = !Cursor::Locked() && !EditMode::IsOn();
    it.wantedForPanels = isFree ? FreeMiddle() : 0;
    if (!isFree || isReduced || WordsInRoom::IsCloseWork())  // there, things would move under the finger
      it.wantedForSigns = 0;
    else if (it.signs == it.wantedForSigns && WordsInRoom::StandsFor() > Stands)
      it.wantedForSigns = StepForSigns();
  }
  const float share = isReduced ? 1 : Clamp01(Clock::Delta() * Calm);
  const auto glide = [share](float& now, float wanted) {
    now += (wanted - now) * share;
    if (std::abs(wanted - now) < Least) now = wanted;
  };
  glide(it.panels, it.wantedForPanels);
  glide(it.signs, it.wantedForSigns);
  return it.turned = Degrees(view, it.panels + it.signs);
}

float RoomBesideCards::Turned() { return besideCards->turned; }

float RoomBesideCards::TurnBesidePanels(const Camera& view) { return Degrees(view, besideCards->panels); }

}  // namespace Quelt::UI
