#pragma once
#include "base/Event.h"
#include "base/PerRun.h"
#include "engine/scene/Node.h"

// Whether a thing is here. Whoever looks for things, or shows something beside one, asks this first:
//
//   if (Presence::Of(thing) != Presence::Here) continue;
class Presence {
 public:
  enum Is : uint8_t {
    Away,    // taken, still to be found, a mark for makers, or inactive: as good as deleted
    Unseen,  // hidden by its makers or a script, or still loading. It keeps its place, and people may bump into it
    Here
  };
  // For the person here. Who decides for everybody asks for the room: a script or a taken thing of their own may have
  // changed what the person here sees.
  enum class For : uint8_t { Me, Room };
  static Is Of(const Node& thing, For whom = For::Me);

  // As long as one lives, a thing and what hangs under it are no more than that; for the room too, unless it is `mine`.
  class Limit {
   public:
    Limit(const Node& thing, Is is, bool mine = false);
    Limit(const Limit&) = delete;
    ~Limit();

   private:
    const Node* thing_;  // also once it has ended
    Is is_;
    bool mine_;
  };
  static inline PerRun<int> Changes;                         // rises when something goes away or is back
  static inline PerRun<Event<const Node&, For, Is&>> Asked;  // those who know more of a thing lower the answer
};
