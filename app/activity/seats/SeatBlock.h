#pragma once
#include "app/activity/players/Who.h"
#include "base/Math.h"
#include "base/data/Record.h"

namespace Quelt::Creator {

// A place on a seat: where the hips of who sits there are, and where they look.
struct SeatPlace {
  static constexpr Vector3 Usual{0, 0.45f, 0};
  std::vector<float> p{0, 0.45f, 0};  // in the thing's own measure
  float yaw = 0;                      // degrees, from where the thing looks
  std::optional<int> key;             // by which people hold it; none: its position in the list
  Vector3 Local() const { return p.size() < 3 ? Usual : Vector3{p[0], p[1], p[2]}; }
  void SetLocal(Vector3 place) { p = {Round(place.x), Round(place.y), Round(place.z)}; }
  static float Round(float value);  // to a thousandth
  FIELDS(p, yaw, UnlessNull(key))
};

// What makes a thing a seat.
struct SeatBlock {
  static constexpr size_t MostPlaces = 12;
  std::vector<SeatPlace> places;
  std::string who = Interactables::Who::All;
  FIELDS(places, who)

  int KeyOf(size_t place) const { return places[place].key.value_or(static_cast<int>(place)); }
  // People on the other places stay where they are.
  void Add(SeatPlace place);
  void Remove(size_t place);

 private:
  void KeepKeys();
};

}  // namespace Quelt::Creator
