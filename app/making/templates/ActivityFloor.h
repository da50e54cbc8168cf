#pragma once
#include <map>
#include <span>

#include "app/making/panels/CreatorEdit.h"
#include "app/making/templates/RoomFloor.h"

namespace Quelt::Creator {

// Finds floor for a group of things before a person: as far apart as they are planned, else at half the distances, else
// for the whole group somewhere near: beside earlier signs, not before or behind them. In a furnished room, what
// belongs together stands together, and the rest where the room has space for it: rather there than outside. Where
// there is no such place, each goes to the nearest free floor.
class ActivityFloor {
 public:
  struct Spot {
    Vector2 at;               // metres to the right and ahead. These distances are halved where there is little room
    Vector2 by;               // from there; these never are
    Vector2 room;             // how wide and deep the thing stands on the floor; zero: it needs none
    bool keepsApart = false;  // an area: others of its kind have to be further away
    float turn = 0;           // degrees; else it faces the person
    std::optional<Vector2> reaches;  // the `at` of its other end: both belong together
    float found = 0;                 // a task leads there, and is done so many metres from it
  };

  ActivityFloor(CreatorEdit::Spot person, std::span<const Spot> spots);
  Vector3 PlaceOf(const Spot& spot) const;                   // on the floor
  float HeadingOf(const Spot& spot) const;                   // of who stands before it and looks at it
  const CreatorEdit::Spot& start() const { return start_; }  // from where all of it is seen
  bool isTight() const { return tight_; }

 private:
  using Key = std::pair<int, int>;
  // What stands around one `at`, or several that belong together.
  struct Group {
    Vector2 at;
    Vector3 place;
    float heading = 0;
    std::vector<const Spot*> spots;
  };
  struct Groups {
    std::vector<Group> all;
    std::map<Key, size_t> by;  // `at`
  };
  static Key KeyOf(Vector2 at) { return {static_cast<int>(at.x * 100), static_cast<int>(at.y * 100)}; }
  static Key CellOf(Vector3 place);
  const Group* GroupOf(const Spot& spot) const;
  std::optional<float> FloorAt(Vector3 place) const;
  Vector3 Flat(const Spot& spot) const;
  bool Fits() const;
  bool Covers(const Group& group) const;
  bool IsFoundOnArrival(const Spot& spot, Vector3 place) const;
  int Crossings() const;
  int BarsEarlierWays(Vector3 area) const;
  bool IsInLineWithSign(Vector3 place, float wide, Vector3 from) const;
  bool FitsBesideSigns();
  bool FitsHere();
  bool SearchRoomAhead();
  bool SearchRoom();
  bool Search();
  bool IsInView(const CreatorEdit::Spot& person) const;
  bool ScatterInRoom();
  bool ScatterAround();
  bool ScatterOn(RoomFloor::Ends ends);
  std::optional<Groups> Scatter(const RoomFloor& room);
  bool IsSeen(Vector3 place) const;
  float Shuffle(Vector3 place, Vector2 group) const;
  bool PutInRoom(Group& group, RoomFloor& room, std::vector<Vector3>& fronts) const;
  void Squeeze();
  Groups Planned() const;

  std::span<const Spot> spots_;
  CreatorEdit::Spot start_;
  float share_ = 1;              // of the distances
  float aside_ = 0;              // by which the area and what stands around it is moved to the right
  std::vector<Vector3> areas_;   // that were there before
  std::vector<Vector3> places_;  // to which earlier tasks lead
  std::vector<Vector3> signs_;   // earlier signs and buttons
  bool besideSigns_ = false;     // nothing may stand in line with them
  bool ahead_ = false;           // its maker sees all of it without turning round
  std::vector<Vector3> doors_;   // where people come in: nobody is to stand in the activity before it begins
  std::vector<CreatorEdit::Spot> entrances_;  // on which nothing may stand
  bool cramped_ = false;                      // things move closer to each other
  int shuffled_ = 0;                          // the number of the try
  bool isHopeless_ = false;                   // a part of it has no room even if it comes first
  std::optional<RoomFloor> room_;             // outside of which nothing may stand
  Groups groups_;                             // where there is no room for all of it together
  bool tight_ = false;
  mutable std::map<Key, bool> seen_;                   // without a wall between, from where the person stands
  mutable std::map<Key, std::optional<float>> floor_;  // how high it is, where one can stand
};

}  // namespace Quelt::Creator
