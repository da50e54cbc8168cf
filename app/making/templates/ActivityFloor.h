#pragma once
#include <map>
#include <span>

#include "app/making/panels/CreatorEdit.h"

namespace Quelt::Creator {

// Finds floor for a group of things before a person: as far apart as they are planned, else at half the distances, else
// for the whole group somewhere near. Where there is no such place, each goes to the nearest free floor.
class ActivityFloor {
 public:
  struct Spot {
    Vector2 at;               // metres to the right and ahead. These distances are halved where there is little room
    Vector2 by;               // from there; these never are
    Vector2 room;             // how wide and deep the thing stands on the floor; zero: it needs none
    bool keepsApart = false;  // an area: others of its kind have to be further away
  };

  ActivityFloor(CreatorEdit::Spot person, std::span<const Spot> spots);
  Vector3 PlaceOf(const Spot& spot) const;                   // on the floor
  const CreatorEdit::Spot& start() const { return start_; }  // from where all of it is seen
  bool isTight() const { return !moved_.empty(); }

 private:
  using Key = std::pair<int, int>;
  std::optional<float> FloorAt(Vector3 place) const;
  Vector3 Flat(const Spot& spot) const;
  bool Fits() const;
  bool FitsHere();
  bool Search();
  void Squeeze();

  std::span<const Spot> spots_;
  CreatorEdit::Spot start_;
  float share_ = 1;               // of the distances
  float aside_ = 0;               // by which the area and what stands around it is moved to the right
  std::vector<Vector3> areas_;    // that were there before
  std::optional<Vector3> door_;   // where people come in: nobody is to stand in the activity before it begins
  std::map<Key, Vector3> moved_;  // where there is no room for all: by their `at`, how far
  mutable std::map<Key, std::optional<float>> floor_;  // how high it is, where one can stand
};

}  // namespace Quelt::Creator
