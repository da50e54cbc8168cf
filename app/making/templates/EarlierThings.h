#pragma once
#include <span>
#include <vector>

#include "base/AlongGround.h"

namespace Quelt::Creator {

// What is in a space before an activity comes there, and how people go and look between it.
struct EarlierThings {
  static constexpr float AreaWide = 2, PlaceWide = 1, PersonWide = 0.6f;  // metres

  EarlierThings();
  bool HasAreaOnWay(Vector3 from, Vector3 to) const;
  // How many ways from the first door to places, and between these, would lead through a new area.
  int WaysThrough(Vector3 area, std::span<const Vector3> doors) const;
  // Whether somebody who stands there would see one of the two only behind the other.
  bool HasSignInLine(Vector3 place, float wide, Vector3 from) const;

  std::vector<Vector3> areas;
  std::vector<Vector3> places;  // to which tasks lead
  std::vector<Vector3> signs;   // and buttons
};

}  // namespace Quelt::Creator
