#include "app/people/avatars/OwnBodyFade.h"

#include "engine/render/Material.h"
#include "engine/scene/Layers.h"

void OwnBodyFade::Set(Node& player, float seen) {
  auto* fade = player.Get<OwnBodyFade>();
  if (seen < 1) return (fade ? *fade : player.Add<OwnBodyFade>()).Fade(seen);
  if (fade) fade->Restore();
}

void OwnBodyFade::Fade(float seen) {
  static const uint32_t own = Layers::Mask({"LocalAvatarBody", "LocalAvatarHead"});
  std::erase_if(faded_, [](const Faded& one) { return !one.renderer || one.renderer->materials != one.now; });
  for (Renderer* renderer : node().AllBelow<Renderer>()) {
    if (!(own >> renderer->node().layer & 1)) continue;
    auto found = std::ranges::find(faded_, renderer, [](const Faded& one) { return one.renderer.Get(); });
    if (found == faded_.end()) {
      Faded& made = faded_.emplace_back(*renderer, renderer->materials);
      for (Own<Material>& material : renderer->materials) {
        if (material) material = material->Copy();
        if (material) material->SetKeyword("_FADING", true);
      }
      made.now = renderer->materials;
      found = faded_.end() - 1;
    }
    for (const Own<Material>& material : found->now) {
      if (material) material->Set("_Fade", seen);
    }
  }
}

void OwnBodyFade::Restore() {
  for (const Faded& one : std::exchange(faded_, {})) {
    if (one.renderer && one.renderer->materials == one.now) one.renderer->materials = one.before;
  }
}
