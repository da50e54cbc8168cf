#pragma once
#include <optional>
#include <span>
#include <vector>

#include "base/Math.h"

namespace Quelt::Creator {

// The free floor of a room, as far as somebody can walk from where they stand, and what is put there.
class RoomFloor {
 public:
  struct Area {
    Vector3 middle;
    Vector2 size;             // metres
    float heading = 0;        // degrees
    bool isWalkable = false;  // other things keep away from it, but people can cross it
  };
  static constexpr float Patch = 0.25f;  // metres; the room is known so finely

  static std::optional<Vector3> FloorAt(Vector3 feet);  // the floor there, if things can stand on it: water is none

  enum Ends : uint8_t { AtDoors, Nowhere };
  explicit RoomFloor(Vector3 feet, Ends ends = AtDoors);
  std::vector<Vector3> Places() const;
  bool IsFree(const Area& area, float around = 0) const;  // with so many metres around it
  bool IsOpen(Vector3 place) const;                       // nothing bars it
  bool Reaches(std::span<const Vector3> places) const;    // people can still walk to all of them
  void Put(const Area& area);

 private:
  static constexpr int Half = 48, Side = 2 * Half + 1;  // patches
  struct State {
    bool isFloor = false, isTaken = false, isBarred = false;
    float height = 0;
  };
  static constexpr int At(int x, int z) { return (z + Half) * Side + x + Half; }
  int Under(Vector3 place) const;  // its patch; -1: outside
  Vector3 MiddleOf(int patch) const;
  // From where they stand on and on to the next patches. Answers which people reach.
  template <class F>
  static std::vector<bool> Walk(F mayStandOn);
  template <class F>
  bool All(const Area& area, float around, F holds) const;

  Vector3 feet_;
  std::vector<State> patches_{static_cast<size_t>(Side) * Side};
};

}  // namespace Quelt::Creator
