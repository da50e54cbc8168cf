#pragma once
#include <vector>

#include "base/Math.h"

namespace Quelt::UI {

// The place of something that hangs in the room and turns to the eye. No two such labels lie over each other: each says
// in every frame where it stands, and moves aside for those that come before it, or goes.
class RoomLabel {
 public:
  // Who comes first; of the same rank, the nearer one does. Marks are the names of things, for who builds.
  enum class Rank : uint8_t { Prompt, Name, Count, Mark };
  explicit RoomLabel(Rank rank);
  RoomLabel(const RoomLabel& other) : RoomLabel(other.rank_) {}
  RoomLabel& operator=(const RoomLabel&) = default;
  ~RoomLabel();

  void Stand(const Rect& area, float away);         // in pixels of the picture, and metres; no area: it isn't seen
  void AddTaken(std::vector<Rect>& areas) const;    // by those that come before it
  bool IsUnder(const Rect& area, Rank rank) const;  // whether one of these that comes before it stands there

 private:
  bool ComesBefore(const RoomLabel& other) const;
  Rank rank_;
  Rect area_;
  float away_ = 0;
  int64_t stands_ = -2;  // in this frame
};

}  // namespace Quelt::UI
