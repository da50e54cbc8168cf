/*
 * Turns named objects of a plan asset into meshes with materials, and keeps both for later calls.
 * Of builds an object through SpacePlan and PlanShape, and Hang puts the result below a node.
 */
#include "app/space/looks/DrawnPlan.h"

#include "base/Log.h"
#include "base/data/Assets.h"
#include "content/spaces/PlanShape.h"
#include "engine/render/Renderer.h"

const Json& DrawnPlan::values() {
  if (!plan_.is_null()) return plan_;
  const Reading<Json> read = ReadJson(Assets::Read(asset_).value_or(""));
  if (!read) Log::Error(std::string("[DrawnPlan] ") + asset_ + ": " + read.why);
  // A plan that can't be read becomes an empty object, which isn't null, so it is neither read nor
  // reported again.
  return plan_ = read ? *read : Json::object();
}

Own<Material> DrawnPlan::MaterialOf(const std::string& name) {
  Own<Material>& material = materials_[name];
  if (!material) material = PlanShape::MakeMaterial(values()["materials"][name]);
  return material;
}

const std::vector<DrawnPlan::Part>& DrawnPlan::Of(const std::string& object, const Json& swap) {
  // The swap is part of the key, so the same object in other colours gets an entry of its own.
  std::vector<Part>& parts = made_[object + (swap.is_null() ? "" : WriteJson(swap))];
  if (!parts.empty()) return parts;
  // Works on a copy whose plan is replaced by this one object; the palette and the rest of the
  // kept plan stay as they were.
  Json plan = values(), line = {{"use", object}};
  if (!swap.is_null()) line["swap"] = swap;
  plan["plan"] = {{"drawn", Json::array({line})}};
  for (const SpacePlan::Surface& surface : SpacePlan(plan).Build()) {
    const Own<Material> material = MaterialOf(surface.material);
    parts.push_back({PlanShape::MakeMesh(surface, "Drawn", material->HasKeyword("_CORNER_COLORS")), material});
  }
  return parts;
}

Node& DrawnPlan::Hang(Node& parent, const std::string& object) {
  Node& made = parent.AddChild(object);
  for (const Part& part : Of(object)) {
    made.AddChild("Part").Add<MeshRenderer>([&](MeshRenderer& renderer) {
      renderer.SetMesh(part.mesh);
      renderer.SetMaterial(part.material);
    });
  }
  return made;
}
