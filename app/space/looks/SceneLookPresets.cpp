#include "app/space/looks/SceneLookPresets.h"

#include <map>

#include "base/PerRun.h"
#include "base/Workers.h"
#include "content/spaces/GroundPictures.h"
#include "engine/device/Texture.h"

namespace {

PerRun<std::map<std::string, Ref<Material>>> made;

Own<Texture> Repeating(const Pixels& pixels) {
  return Make<Texture>(pixels, TextureOptions{.wrap = Wrap::Repeat, .mips = true, .anisotropy = 8});
}

}  // namespace

const std::vector<GroundPreset>& SceneLookPresets::Grounds() {
  static const std::vector<GroundPreset> all{
      {"slab", "look.ground.slab", 4, 0.25f},        {"marble", "look.ground.marble", 4, 0.85f},
      {"concrete", "look.ground.concrete", 6, 0.2f}, {"pavers", "look.ground.pavers", 3, 0.2f},
      {"grass", "look.ground.grass", 5, 0.05f},      {"water", "look.ground.water", 12, 0.95f, 0.012f},
      {"studio", "look.ground.studio", 10, 0.45f}};
  return all;
}

const GroundPreset& SceneLookPresets::Ground(std::string_view id) {
  const auto found = std::ranges::find(Grounds(), id, &GroundPreset::id);
  return found == Grounds().end() ? Grounds().front() : *found;
}

Task<Own<Material>> SceneLookPresets::GroundMaterial(std::string id) {
  id = Ground(id).id;
  if (Material* known = made.Get()[id].Get()) co_return Own<Material>(known);
  const GroundPictures pictures = co_await Workers::Run([id] { return GroundPictures::Draw(id); });
  if (Material* known = made.Get()[id].Get()) co_return Own<Material>(known);  // somebody else was quicker
  Own<Material> ground = Material::Of("QUELT/Clad");
  if (!ground) co_return nullptr;
  ground->name = "Ground " + id;
  ground->Set("_BaseMap", Repeating(pictures.colour));
  ground->Set("_BumpMap", Repeating(pictures.bump));
  ground->Set("_Smoothness", Ground(id).gloss);
  made.Get()[id] = ground;
  co_return ground;
}
