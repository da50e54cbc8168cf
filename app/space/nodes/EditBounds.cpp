/*
 * Joins the boxes of all enabled meshes and world-space graphics below a root into one box, in the
 * space that the given matrix leads to. Exact gathers them and may come back empty. Measure builds
 * on it, and turns an empty box into none and a thin one into one that can be gripped.
 */
#include "app/space/nodes/EditBounds.h"

#include "app/interface/screen/VisualArea.h"
#include "app/network/NetView.h"
#include "engine/render/Renderer.h"

namespace {

// Climbs from the part towards the thing and stops early at a node with a NetView, the part's own
// included. The part must lie at or below the thing, or the climb runs off the top.
bool HangsUnder(const Node& thing, const Node* part) {
  while (part != &thing && !part->Get<NetView>()) part = part->parent();
  return part != &thing;
}

}  // namespace

bool EditBounds::IsInWorld(const Visual& visual) {
  return visual.ActiveAndEnabled() && visual.canvas() && visual.canvas()->Root().kind() == Canvas::Kind::World;
}

Bounds EditBounds::Exact(const Matrix4& toSpace, const Node& root, bool alone) {
  Bounds all;
  for (const Renderer* shown : root.AllBelow<Renderer>(false)) {
    if (alone && HangsUnder(root, &shown->node())) continue;
    if (!shown->enabled() || shown->node().Get<EditExcludeFromBounds>() || !shown->mesh()) continue;
    // World bounds need only the step into the target space, while a mesh's bounds are in its
    // node's measure and need the node's matrix first.
    all.Add(shown->follows() ? shown->WorldBounds().Transformed(toSpace)
                             : shown->mesh()->bounds.Transformed(toSpace * shown->node().world()));
  }
  for (const Visual* shown : root.AllBelow<Visual>(false)) {
    if (alone && HangsUnder(root, &shown->node())) continue;
    if (!IsInWorld(*shown) || shown->node().Above<EditExcludeFromBounds>()) continue;  // words lie below their mark
    const Rect part = VisualArea(*shown);
    if (part.width <= 0 || part.height <= 0) continue;
    const Matrix4 place = toSpace * shown->node().world();
    for (Vector2 corner :
         {Vector2{part.x, part.y}, {part.right(), part.y}, {part.x, part.top()}, {part.right(), part.top()}})
      all.Add(place.Point({corner.x, corner.y, 0}));
  }
  return all;
}

std::optional<Bounds> EditBounds::Measure(const Matrix4& toSpace, const Node& root, bool alone) {
  const Bounds all = Exact(toSpace, root, alone);
  if (all.Empty()) return {};
  // A picture of 2 by 1 by 0 becomes 2 by 1 by 0.05, about the same centre.
  Vector3 middle = all.center(), half = Max(all.size(), One * Least) / 2;
  return Bounds{middle - half, middle + half};
}
