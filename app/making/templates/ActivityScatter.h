#pragma once
#include "app/making/templates/ActivityFloor.h"

namespace Quelt::Creator {

// Spreads the groups over the floor of a room, so that people can still walk to all of them. If there is too little
// room, the things of a group move closer to each other. Of several ways to do it, it takes the first that leads nobody
// through an earlier area and shows nobody its back, or else the one that does it least.
class ActivityFloor::Scatter {
 public:
  Scatter(ActivityFloor& activity, RoomFloor::Ends ends);
  bool Finds();  // then the activity has its groups there

 private:
  struct Try {
    bool isCramped = false;  // things move closer to each other
    int shuffled = 0;        // how often places were weighed anew
  };
  struct Found {
    std::optional<Groups> groups;
    bool isHopeless = false;  // a part of it has no room even if it comes first
  };
  struct Way {
    Vector3 place;
    float heading, cost;
  };
  struct Find {  // a place that a task leads to
    Vector3 place;
    float radius;
  };
  RoomFloor Room() const;
  Found Spread(const RoomFloor& room, Try how);
  bool Put(Group& group, RoomFloor& room, std::vector<Vector3>& fronts, Try how);
  std::vector<Way> WaysToPut(const Group& group, const RoomFloor& room, int shuffled);
  static std::vector<float> TurnsOf(const Group& group);
  bool IsSeen(Vector3 place);
  Vector3 NearestView() const;
  static float Shuffle(Vector3 place, Vector2 group, int shuffled);

  ActivityFloor& activity_;
  RoomFloor::Ends ends_;
  std::vector<Find> finds_;   // of the groups that have their place
  std::map<Key, bool> seen_;  // without a wall between, from where the person stands
};

}  // namespace Quelt::Creator
