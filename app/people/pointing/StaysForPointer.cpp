/*
 * Holds a plate on the screen while the mouse is near it, and lets it glide back once the mouse
 * leaves. `Begin` clears the state; `Keep` then shifts the node in each frame and records where
 * the plate was, which `StoodAt` searches for a press that comes slightly late.
 */
#include "app/people/pointing/StaysForPointer.h"

#include "app/interface/notices/ClearOfCards.h"
#include "app/interface/screen/DeviceManager.h"
#include "base/Rects.h"
#include "engine/input/Cursor.h"
#include "engine/input/Mouse.h"
#include "engine/render/Camera.h"
#include "engine/scene/Clock.h"

namespace {

std::optional<Rect> AreaOf(const Box& plate, const Camera& camera) {
  const std::optional<Rect> share = Quelt::UI::ClearOfCards::AreaOf(plate, camera);
  return share ? std::optional(FromShare(*share, camera.Area())) : std::nullopt;
}

// A finger shows nobody where it is going.
bool PointerIsNear(const Rect& plate) {
  // A plate 100 pixels high is grown by 60.
  constexpr float Near = 0.6f;  // of its height
  if (!DeviceManager::IsDesktop() || !Mouse::Current() || Cursor::Locked()) return false;
  const float margin = Near * plate.height;
  return Grown(plate, margin).Contains(Mouse::Pointer());
}

}  // namespace

void StaysForPointer::Begin() {
  seen_ = {};
  way_ = {};
  before_ = Mouse::Pointer();
  isMeant_ = false;
}

// Slots not yet filled keep a negative time and never match.
bool StaysForPointer::StoodAt(Vector2 pixel) const {
  constexpr double Moment = 0.5;  // seconds from the aim to the press
  return std::ranges::any_of(seen_, [&](const Seen& one) {
    return one.at >= 0 && Clock::RealTime() <= one.at + Moment && one.area.Contains(pixel);
  });
}

std::optional<Rect> StaysForPointer::Keep(const Box& plate, const Camera& camera) {
  constexpr float Farthest = 0.8f, Glide = 8;  // in widths of the plate; back to its thing
  constexpr double Every = 0.1;                // seconds
  std::optional<Rect> area = AreaOf(plate, camera);
  if (!area) return area;
  isMeant_ = isMeant_ || Mouse::Pointer() != before_;
  // Measured from where the plate was last seen, not from where it would stand now; otherwise it
  // could slip away from under the mouse.
  if (const Rect last = seen_[0].at < 0 ? *area : seen_[0].area; isMeant_ && PointerIsNear(last)) {
    const Vector2 back = last.center() - area->center();
    // At most 0.8 of its width: a plate 200 pixels wide that would need 400 is held back by 160.
    // The small minimum avoids dividing by zero.
    way_ = back * std::min(Farthest * last.width / std::max(back.Length(), 0.001f), 1.0f);
  } else {
    // At 60 frames a second about 13% of the way goes in each frame; a frame of 0.125 seconds or
    // more ends it at once.
    way_ = way_ * std::max(1 - Glide * Clock::RealDelta(), 0.0f);
  }
  if (way_.Length() > 0.5f) {
    node().SetPosition(camera.ToWorld(camera.ToScreen(node().position()) + Vector3{way_.x, way_.y, 0}));
    area = AreaOf(plate, camera);
  }
  if (!area) return area;
  // The first slot is overwritten in each frame; the others move on only every 0.1 seconds, so
  // five slots reach back over 0.3 seconds at any frame rate.
  if (Clock::RealTime() >= seen_[1].at + Every) std::shift_right(seen_.begin(), seen_.end(), 1);
  seen_[0] = {*area, Clock::RealTime()};
  return area;
}
