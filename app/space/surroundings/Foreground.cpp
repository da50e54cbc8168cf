#include "app/space/surroundings/Foreground.h"

#include <map>

#include "app/people/moving/CameraOrbit.h"
#include "engine/render/Camera.h"
#include "engine/render/Renderer.h"

// Lamps get materials of their own: other furniture that is made of the same stays as it is.
void Foreground::OnCreate() {
  std::map<const Material*, Own<Material>> ofLamps;
  const Node* lamps = node().Child("lamps");
  for (MeshRenderer* part : node().AllBelow<MeshRenderer>()) {
    const bool isLamp = lamps && part->node().IsBelow(*lamps);
    for (Own<Material>& material : part->materials) {
      if (!material || !material->Has("_SeenFrom") || (!isLamp && material->name != "leaf")) continue;
      if (isLamp) {
        Own<Material>& own = ofLamps[material.Get()];
        if (!own) own = material->Copy();
        material = own;
      }
      if (std::ranges::find(materials_, material) == materials_.end()) materials_.push_back(material);
    }
  }
  for (const Own<Material>& material : materials_) material->SetKeyword("_FOREGROUND", true);
}

// Through one's own eyes, and in films, they are looked at closely.
void Foreground::OnLateFrame() {
  constexpr float OfTheWay = 0.9f, Step = 0.05f;
  const Camera* main = Camera::Main();
  const auto* camera = main ? main->node().Get<CameraOrbit>() : nullptr;
  const bool isBehind = camera && camera->ActiveAndEnabled() && camera->target;
  const float seenFrom = isBehind ? Distance(camera->node().position(), camera->HeadPoint()) * OfTheWay : 0;
  if (std::abs(seenFrom - seenFrom_) < Step) return;
  seenFrom_ = seenFrom;
  for (const Own<Material>& material : materials_) material->Set("_SeenFrom", seenFrom);
}
