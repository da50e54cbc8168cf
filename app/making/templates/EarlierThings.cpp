/*
 * Takes down where the areas, places and signs of a space are, and answers whether something new
 * would get in the way of people who walk or look there. The positions are read once, on
 * construction, so later moves don't show.
 */
#include "app/making/templates/EarlierThings.h"

#include <algorithm>

#include "app/space/elements/QueltRecords.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "base/LineDistance.h"

namespace Quelt::Creator {

namespace {

// Whether people who go straight there walk through an area. Nobody can avoid the one in which they stand.
bool IsOnWay(Vector3 area, Vector3 from, Vector3 to) {
  constexpr float Near = EarlierThings::AreaWide / 2 + EarlierThings::PersonWide / 2;
  from.y = to.y = area.y;
  // Near is 1 + 0.3 = 1.3 metres, half an area and half a person. Heights are levelled first, so
  // only the ground counts.
  return Distance(from, area) >= Near && DistanceToLine(from, to, area) < Near;
}

}  // namespace

EarlierThings::EarlierThings() {
  const auto add = [](const char* kind, std::vector<Vector3>& to) {
    for (const RuntimeMadeObject* thing : QueltRecords::All(kind)) to.push_back(thing->node().position());
  };
  add("zone", areas);
  add("point", places);
  add("screen", signs);
  add("control", signs);
}

bool EarlierThings::HasAreaOnWay(Vector3 from, Vector3 to) const {
  return std::ranges::any_of(areas, [&](Vector3 area) { return IsOnWay(area, from, to); });
}

int EarlierThings::WaysThrough(Vector3 area, std::span<const Vector3> doors) const {
  constexpr float Far = 12;  // metres: these don't belong together
  int ways = 0;
  for (size_t i = 0; i < places.size(); ++i) {
    if (!doors.empty()) ways += IsOnWay(area, doors[0], places[i]);
    // The order of places matters: only neighbours in the list count as a way, so 5 metres between
    // them does and 12 doesn't.
    if (i && FlatDistance(places[i - 1], places[i]) < Far) ways += IsOnWay(area, places[i - 1], places[i]);
  }
  return ways;
}

bool EarlierThings::HasSignInLine(Vector3 place, float wide, Vector3 from) const {
  constexpr float SignWide = 1, Readable = 15;  // metres
  const Vector3 way = place - from;
  const auto degreesTo = [](Vector3 way) { return std::atan2(way.x, way.z) * ToDegrees; };
  const auto covers = [](float wide, float away) { return std::atan2(wide / 2, away) * ToDegrees; };
  return std::ranges::any_of(signs, [&](Vector3 sign) {
    const Vector3 toSign = sign - from;
    const float away = std::hypot(toSign.x, toSign.z);
    // Both widths become angles: a sign 5 metres away and a thing 2 wide at 10 metres cover 5.7
    // degrees to each side, so they overlap below 11.4 degrees, whichever is nearer.
    return away < Readable && std::abs(WrapDegrees(degreesTo(toSign) - degreesTo(way))) <
                                  covers(SignWide, away) + covers(wide, std::hypot(way.x, way.z));
  });
}

}  // namespace Quelt::Creator
