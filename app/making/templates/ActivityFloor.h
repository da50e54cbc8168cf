#pragma once
#include <map>
#include <span>

#include "app/making/panels/CreatorEdit.h"
#include "app/making/templates/EarlierThings.h"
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
    bool isSign = false;             // beside an area, it never shows its back to people who come in
  };

  ActivityFloor(CreatorEdit::Spot person, std::span<const Spot> spots);
  Vector3 PlaceOf(const Spot& spot) const;                   // on the floor
  float HeadingOf(const Spot& spot) const;                   // of who stands before it and looks at it
  const CreatorEdit::Spot& start() const { return start_; }  // from where all of it is seen
  bool isTight() const { return tight_; }

 private:
  class Scatter;                              // over the floor of a room
  static constexpr float ShowsFront = 0.25f;  // at least: the cosine of 75 degrees from straight ahead
  static constexpr float FromDoor = 2;        // of what is put there, from where its maker came in
  static constexpr float Half = 0.5f;         // of the planned distances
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
  // What a try asks for.
  struct Limits {
    std::optional<RoomFloor> room{};  // outside of which nothing may stand
    bool ahead = false;               // its maker sees all of it without turning round
    bool besideSigns = false;         // nothing may stand in line with them
  };
  static Key KeyOf(Vector2 at) { return {static_cast<int>(at.x * 100), static_cast<int>(at.y * 100)}; }
  static Key CellOf(Vector3 place);
  const Group* GroupOf(const Spot& spot) const;
  std::optional<float> FloorAt(Vector3 place) const;
  Vector3 PlaceIn(const Group& group, const Spot& spot) const;
  bool IsBesideArea(const Spot& spot) const;  // or is one
  Vector3 Flat(const Spot& spot) const;
  bool Fits(const Limits& limits) const;
  bool Covers(const Group& group) const;
  bool IsFoundOnArrival(const Spot& spot, Vector3 place) const;
  int Crossings() const;
  int Backs() const;
  bool FitsHere(Limits limits);
  bool SearchRoom(Limits limits);
  bool Search(const Limits& limits);
  bool IsInView(const CreatorEdit::Spot& person) const;
  void Squeeze();
  Groups Planned() const;

  std::span<const Spot> spots_;
  CreatorEdit::Spot start_;
  EarlierThings earlier_;
  float share_ = 1;             // of the distances
  float aside_ = 0;             // by which the area and what stands around it is moved to the right
  std::vector<Vector3> doors_;  // where people come in: nobody is to stand in the activity before it begins
  std::vector<CreatorEdit::Spot> entrances_;  // on which nothing may stand
  Groups groups_;                             // where there is no room for all of it together
  bool tight_ = false;
  mutable std::map<Key, std::optional<float>> floor_;  // how high it is, where one can stand
};

}  // namespace Quelt::Creator
