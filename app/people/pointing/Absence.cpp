#include "app/people/pointing/Absence.h"

#include "app/files/models/QueltPartMerge.h"
#include "engine/interface/canvas/Canvas.h"
#include "engine/physics/Body.h"
#include "engine/physics/Collider.h"
#include "engine/render/Light.h"

namespace {

// People see it, or bump into it. The merged mesh is drawn in place of other parts.
bool IsFelt(Component& part) {
  return As<Renderer>(part) || As<Collider>(part) || As<Body>(part) || As<Canvas>(part) || As<Light>(part) ||
         As<QUELT::GlbTools::QueltPartMerge>(part);
}

}  // namespace

Absence::Absence(Node& thing, bool mine) : limit_(thing, Presence::Away, mine) {
  for (Component* part : thing.AllBelow<Component>()) {
    if (!IsFelt(*part)) continue;
    off_.emplace_back(*part);
    if (auto* body = As<Body>(*part)) {  // it comes back at rest
      body->SetVelocity({});
      body->SetSpin({});
    }
  }
}
