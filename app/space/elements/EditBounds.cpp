/*
 * Joins the boxes of all enabled meshes and canvas parts below a node, measured in the space of
 * another node, and widens thin sides around the middle.
 */
#include "app/space/elements/EditBounds.h"

#include "engine/interface/canvas/Visual.h"
#include "engine/render/Renderer.h"

std::optional<Bounds> EditBounds::TryMeasure(const Node& space, const Node& root) {
  const Matrix4 toSpace = space.world().Inverse();
  Bounds all;
  for (const Renderer* shown : root.AllBelow<Renderer>(false)) {
    if (!shown->enabled() || shown->node().Get<EditExcludeFromBounds>() || !shown->mesh()) continue;
    all.Add(shown->follows() ? shown->WorldBounds().Transformed(toSpace)
                             : shown->mesh()->bounds.Transformed(toSpace * shown->node().world()));
  }
  for (const Visual* shown : root.AllBelow<Visual>(false)) {
    if (shown->node().Get<EditExcludeFromBounds>()) continue;
    for (Vector3 corner : shown->box().Corners()) all.Add(toSpace.Point(corner));
  }
  if (all.Empty()) return {};
  // A flat picture of 1 by 1 by 0 m gets half a depth of 0.025 and so becomes 0.05 m deep.
  Vector3 middle = all.center(), half = Max(all.size(), One * Least) / 2;
  return Bounds{middle - half, middle + half};
}
