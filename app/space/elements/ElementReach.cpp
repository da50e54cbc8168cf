/*
 * Measures how far the player stands from what is drawn of a thing and compares that with the
 * thing's reach. Seen gathers the bounds, on which Top and MayPress build. Of supplies the limit
 * from the element's properties.
 */
#include "app/space/elements/ElementReach.h"

#include "app/interface/kit/QueltParts.h"
#include "app/people/players/MyFeet.h"
#include "app/space/elements/QueltElementProps.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "app/space/nodes/EditBounds.h"

float ElementReach::Of(const RuntimeMadeObject& element) {
  const float reach = element.Props().reach;
  // Zero or less means the usual 2.5; a reach of 0.3 is raised to 0.8.
  return reach > 0 ? std::max(reach, Least) : Usual;
}

Bounds ElementReach::Seen(const Node& thing, float otherwise) {
  Bounds seen;
  for (Renderer* part : Quelt::UI::QueltParts::Renderers(&thing)) {
    if (part->ActiveAndEnabled() && part->mesh() && !part->node().Get<EditExcludeFromBounds>() &&
        RuntimeMadeObject::Holds(thing, *part))
      seen.Add(part->WorldBounds());
  }
  return seen.Empty() ? Bounds{thing.position() - One * otherwise, thing.position() + One * otherwise} : seen;
}

Vector3 ElementReach::Top(const Node& thing) {
  const Bounds seen = Seen(thing);
  return {seen.center().x, seen.max.y, seen.center().z};
}

bool ElementReach::MayPress(const RuntimeMadeObject& element) {
  const std::optional<Vector3> from = MyFeet();
  if (!from) return true;
  const Bounds seen = Seen(element.node());
  // The feet clamped into the bounds give the nearest point. Feet at x 5 beside bounds that end at
  // x 2 are 3 away, within 2.5 + 0.75.
  const Vector3 nearest = Min(Max(*from, seen.min), seen.max);
  return std::hypot(nearest.x - from->x, nearest.z - from->z) <= Of(element) + PressSlack;
}
