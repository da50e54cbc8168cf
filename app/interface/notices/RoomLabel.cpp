/*
 * Keeps a list of living labels and settles which gives way to which. A label states its area in
 * each frame, and those that come after it read that area to keep clear of it.
 */
#include "app/interface/notices/RoomLabel.h"

#include <algorithm>
#include <tuple>

#include "base/PerRun.h"
#include "base/Rects.h"
#include "engine/scene/Clock.h"

namespace Quelt::UI {

namespace {
PerRun<std::vector<RoomLabel*>> all;
}

// A copy comes through here too, so it is listed under its own address.
RoomLabel::RoomLabel(Rank rank) : rank_(rank) { all->push_back(this); }
RoomLabel::~RoomLabel() { std::erase(*all, this); }

void RoomLabel::Stand(const Rect& area, float away) {
  area_ = area;
  away_ = away;
  stands_ = Clock::Frame();
}

// Some have their turn later in a frame: where they stood in the last one, they still are.
bool RoomLabel::ComesBefore(const RoomLabel& other) const {
  // The address decides last, so two labels of equal rank and distance never both give way.
  return this != &other && area_.width > 0 && stands_ >= Clock::Frame() - 1 &&
         std::tuple(rank_, away_, this) < std::tuple(other.rank_, other.away_, &other);
}

void RoomLabel::AddTaken(std::vector<Rect>& areas) const {
  for (const RoomLabel* other : *all) {
    if (other->ComesBefore(*this)) areas.push_back(other->area_);
  }
}

bool RoomLabel::IsUnder(const Rect& area, Rank rank) const {
  return std::ranges::any_of(*all, [&](const RoomLabel* other) {
    return other->rank_ == rank && other->ComesBefore(*this) && Overlap(other->area_, area);
  });
}

}  // namespace Quelt::UI
