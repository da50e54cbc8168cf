/*
 * Hooks rendering into the program's start: one function that registers a maker for each shared
 * material, and one that is to run before the first scene.
 */
#include "engine/bundles/Resources.h"
#include "engine/render/Camera.h"
#include "engine/render/Material.h"
#include "engine/scene/Program.h"

namespace {

// Materials that others load by path and copy.
void AddMaterials() {
  auto add = [](const char* path, const char* shader) {
    // Keeps the pointers, not the text, so path and shader must outlive the maker, as string
    // literals do.
    Resources::Add(path, [path, shader]() -> Own<Object> {
      Own<Material> material = Material::Of(shader);
      if (material) material->name = path;
      return material;
    });
  };
  for (const char* path :
       {"QUELT/BlobShadow", "QUELT/Creator/Accessory", "QUELT/Fx/Materialize", "QUELT/Fx/MaterializeGlow"}) {
    add(path, path);
  }
  add("QUELT/Interactables/LabLiquid", "Quelt/LabLiquid");
}

}  // namespace

void StartEngineRender(Start& start) {
  start.Loaded(AddMaterials);
  start.BeforeFirstScene(Frames::HookUp);
}
