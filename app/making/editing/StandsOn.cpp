/*
 * Finds what rests on the moved elements, and what rests on that in turn, so that it can go along.
 * Find sorts the elements into carriers and possible riders, then lets the list of carriers grow
 * while it walks through it. A rider is reported once, with the carrier right below it.
 */
#include "app/making/editing/StandsOn.h"

#include "app/interface/kit/QueltParts.h"
#include "app/making/panels/CreatorEdit.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "app/space/surroundings/Surroundings.h"

namespace Quelt::Editing {

namespace {

struct Placed {
  IEditTarget* target;
  Bounds area;
};

bool IsThing(const RuntimeMadeObject& element) {
  return !element.beingDeleted && !element.env && !element.isSceneEnvironment && element.node().shown() &&
         !element.node().Get<Surroundings>();
}

// A carpet and a building stay below what stands there.
bool Carries(const Placed& thing) {
  constexpr float Thick = 0.1f, Widest = 6;  // metres
  const Vector3 size = thing.area.size();
  return size.y > Thick && std::max(size.x, size.z) < Widest;
}

bool Bears(const Placed& carrier, const Placed& rider) {
  constexpr float Near = 0.05f;  // metres
  const Vector3 middle = rider.area.center(), half = rider.area.size() / 2;
  const Bounds& below = carrier.area;
  // The rider's bottom may be anywhere from 5 cm above the carrier's bottom to 5 cm above its top,
  // so things on a lower shelf count too. The ray then makes sure that nothing else lies between.
  if (middle.x < below.min.x || middle.x > below.max.x || middle.z < below.min.z || middle.z > below.max.z ||
      rider.area.min.y < below.min.y + Near || rider.area.min.y > below.max.y + Near)
    return false;
  const Node& own = rider.target->node();
  const auto met =
      Creator::CreatorEdit::See({middle, -Up}, half.y + Near, [&own](const Node& part) { return part.IsBelow(own); });
  return met && met->thing == &carrier.target->node();
}

}  // namespace

std::vector<StandsOn> StandsOn::Find(const std::vector<IEditTarget*>& moved) {
  std::vector<Placed> carriers, others;
  for (const RuntimeMadeObject* element : *RuntimeMadeObject::All) {
    Placed thing{element->node().Get<IEditTarget>(), {}};
    if (!thing.target || !IsThing(*element) || !UI::QueltParts::DrawnBounds(&element->node(), thing.area)) continue;
    // What is below a moved node goes with it anyway and must not become a rider as well.
    const bool moves = std::ranges::any_of(
        moved, [&](const IEditTarget* one) { return element->node().IsBelow(one->node()) && one != thing.target; });
    if (std::ranges::find(moved, thing.target) != moved.end())
      carriers.push_back(thing);
    else if (!moves && thing.target->IsAlive() && thing.target->IsEditable() &&
             !thing.target->State().Identity.IsLocked)
      others.push_back(thing);
  }
  std::vector<StandsOn> found;
  for (size_t i = 0; i < carriers.size(); ++i) {
    // A copy, since push_back below may move the vector's contents while this carrier is still in
    // use.
    const Placed carrier = carriers[i];
    if (!Carries(carrier)) continue;
    std::erase_if(others, [&](const Placed& other) {
      if (!Bears(carrier, other)) return false;
      found.push_back({other.target, carrier.target});
      carriers.push_back(other);
      return true;
    });
  }
  return found;
}

}  // namespace Quelt::Editing
