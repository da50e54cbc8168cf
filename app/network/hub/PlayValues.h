#pragma once
#include <algorithm>
#include <string>
#include <vector>

#include "base/Event.h"
#include "base/PerRun.h"

class RoomPlayer;

namespace Quelt::Creator {

// The names of the values that play leaves in a room and with its people. Whoever begins anew has none of them. Each
// feature adds its own when the program starts; one that ends in a dot stands for all that begin so.
//
//   PlayValues::Add(PlayValues::OfRoom, {ZoneState::Key});
struct PlayValues {
  using Names = std::vector<std::string>;
  static inline PerRun<Names> OfRoom, OfPerson,  // what each person's own device writes
      Decided;                                   // and what the deciding one writes of each person
  // One person begins anew while the room goes on. First the deciding device hears it, and removes what the room keeps
  // for them alone. Then their own does: it gives back what the others would miss, and forgets what it has stored.
  static inline PerRun<Event<const RoomPlayer&>> RoomForgets;
  static inline PerRun<Event<>> PersonForgets;
  static void Add(PerRun<Names>& to, std::initializer_list<std::string_view> names) {
    to->insert(to->end(), names.begin(), names.end());
  }
  static bool Has(const Names& names, std::string_view name) {
    return std::ranges::any_of(
        names, [&](const std::string& one) { return one.ends_with('.') ? name.starts_with(one) : name == one; });
  }
};

}  // namespace Quelt::Creator
