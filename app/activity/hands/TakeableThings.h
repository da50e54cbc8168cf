#pragma once
#include <functional>

#include "app/activity/items/QueltItemRoom.h"
#include "app/activity/spots/QueltDropSpot.h"

namespace Quelt::Creator {

// Something that can be taken: a placed item, one that lies on the floor, or one in a drop spot.
struct Takeable {
  Ref<Node> node;  // that is seen
  Ref<QueltItem> item;
  Ref<WorldItem> lying;
  Ref<QueltSpotItem> inSpot;
  explicit operator bool() const { return bool(node); }

  ItemUnit Unit() const;
  Bounds Area() const;  // of what is drawn; a small box where nothing is
  void Take(bool wantsBag) const;

  // Whether the role of who plays here lets them take things. What they have they may put down or give away all the
  // same.
  static bool Allowed();
  // All that there is around a place for them. `byHand` leaves out what is only found by a click.
  static void Each(Vector3 around, float away, bool byHand, const std::function<void(const Takeable&)>& visit);
};

}  // namespace Quelt::Creator
