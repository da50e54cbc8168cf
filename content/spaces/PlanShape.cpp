/*
 * Turns surfaces and materials of a plan into meshes and materials for the renderer. Both
 * functions take colours through DisplayColor; MakeMesh also mirrors the shape, and MakeMaterial
 * picks a shader by the keys it finds.
 */
#include "content/spaces/PlanShape.h"

namespace {

Color DisplayColor(Vector3 light) { return {ToDisplay(light.x), ToDisplay(light.y), ToDisplay(light.z), 1}; }

}  // namespace

Own<Material> PlanShape::MakeMaterial(const Json& values) {
  // `alpha` wins over `light`: a material with both becomes glass and doesn't glow.
  const bool glass = values.contains("alpha"), shines = values.contains("light");
  Own<Material> material = Material::Of(glass ? "Sprites/Default" : shines ? "Standard/Painted" : "Standard/Lit");
  if (glass) {
    material->SetColor(
        DisplayColor(SpacePlan::Light(values["colour"].get<std::string>())).WithAlpha(values["alpha"].get<float>()));
  } else if (shines) {
    material->SetKeyword("_GLOW", true);
    material->Set("_Glow", values["light"].get<float>());
  } else {
    material->SetKeyword("_CORNER_COLORS", true);
    material->Set("_Smoothness", 1 - values.value("rough", 0.85f));
  }
  if (values.contains("sides")) material->Set("_Cull", 0.0f);
  return material;
}

// Plans are measured in right-handed axes.
Own<Mesh> PlanShape::MakeMesh(const SpacePlan::Surface& surface, const std::string& name, bool coloured) {
  auto mesh = Make<Mesh>(name + ", " + surface.material);
  for (const SpacePlan::Corner& corner : surface.corners) {
    mesh->positions.push_back({-corner.place.x, corner.place.y, corner.place.z});
    mesh->normals.push_back({-corner.normal.x, corner.normal.y, corner.normal.z});
    if (coloured) mesh->colors.push_back(DisplayColor(corner.color));
  }
  std::vector<uint32_t> triangles;
  // Mirroring x turns the order of each triangle around, so b and c change places to keep its
  // front outside.
  for (const auto& [a, b, c] : surface.faces) triangles.insert(triangles.end(), {a, c, b});
  mesh->SetTriangles(std::move(triangles));
  mesh->Changed();
  return mesh;
}
