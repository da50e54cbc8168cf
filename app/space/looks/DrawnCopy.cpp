/*
 * Takes a snapshot of the renderers of a thing and builds plain mesh nodes from it. Of gathers the
 * parts in metres along the axes of the thing, Shift moves them all together, and AddTo hangs them
 * below a node, as often as wanted, since it changes nothing in the copy.
 */
#include "app/space/looks/DrawnCopy.h"

#include "app/interface/kit/EditMarks.h"
#include "app/interface/kit/QueltParts.h"
#include "engine/interface/graphics/Label.h"
#include "engine/interface/graphics/SpriteRenderer.h"
#include "engine/render/SkinnedRenderer.h"

namespace {

// Parts that only help to edit or to wait aren't copied.
bool IsShown(const Renderer& part, const Node& thing) {
  if (!part.mesh() || !part.enabled()) return false;
  // Looks from the part up to the thing and no further, so a thing below an inactive parent can
  // still be copied.
  for (const Node* at = &part.node(); at; at = at == &thing ? nullptr : at->parent()) {
    if (!at->active() || at->Get<EditExcludeFromBounds>()) return false;
  }
  return true;
}

}  // namespace

DrawnCopy DrawnCopy::Of(const Node& thing, bool pictures) {
  DrawnCopy copy;
  const Vector3 size = thing.worldScale();
  const Quaternion turned = thing.rotation().Inverse();
  const Matrix4 toThing = thing.world().Inverse();
  for (const Renderer* part : Quelt::UI::QueltParts::Renderers(&thing)) {
    const auto* skinned = dynamic_cast<const SkinnedRenderer*>(part);
    const bool shape = skinned || dynamic_cast<const MeshRenderer*>(part);
    const bool picture = pictures && dynamic_cast<const SpriteRenderer*>(part);
    if ((!shape && !picture) || part->node().Get<Label>() || !IsShown(*part, thing)) continue;
    // A baked mesh gets scale 1, while other meshes keep the world scale of their node.
    const Vector3 scale = skinned ? One : part->node().worldScale();
    Part made{.mesh = skinned ? skinned->Bake(false) : part->mesh(),
              .materials = part->materials,
              .overrides = {part->GetOverrides()},
              .position = toThing.Point(part->node().position()) * size,
              .scale = scale,
              .rotation = turned * part->node().rotation()};
    for (int i = 0; i < static_cast<int>(part->materials.size()); ++i) made.overrides.push_back(part->GetOverrides(i));
    copy.box.Add(made.mesh->bounds.Transformed(Matrix4::Pose(made.position, made.rotation, made.scale)));
    copy.parts.push_back(std::move(made));
  }
  return copy;
}

void DrawnCopy::Shift(Vector3 by) {
  for (Part& part : parts) part.position = part.position + by;
  box = {box.min + by, box.max + by};
  shifted = shifted + by;
}

void DrawnCopy::AddTo(Node& into) const {
  for (const Part& part : parts) {
    Node& made = into.AddChild("Part");
    made.SetLocalPose(part.position, part.rotation, part.scale);
    auto& drawn = made.Add<MeshRenderer>();
    drawn.SetMesh(part.mesh);
    drawn.materials = part.materials;
    drawn.shadows = Shadows::Off;
    for (int i = 0; const Overrides& values : part.overrides) {
      // The first entry belongs to the whole renderer and goes to index -1; entry 1 goes to
      // material 0, and so on.
      if (!values.Empty()) drawn.SetOverrides(values, i - 1);
      ++i;
    }
  }
}
