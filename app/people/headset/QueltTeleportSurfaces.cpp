/*
 * Decides whether a headset wearer may land at a point that was hit. MayLand asks for everything
 * in turn and stops at the first no: the owner of the collider, the slope, the Refused listeners,
 * room for the body, and the way there from where the feet are now.
 */
#include "app/people/headset/QueltTeleportSurfaces.h"

#include "app/people/headset/QueltXRRig.h"
#include "app/people/moving/Passage.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "engine/physics/Collider.h"
#include "engine/render/Camera.h"
#include "engine/scene/Layers.h"

namespace Quelt::XR {

bool SurfacePolicy::IsSurface(Owner owner, bool allowsTeleporting) {
  return owner == Owner::Scene || (owner == Owner::PlacedObject && allowsTeleporting);
}

bool SurfacePolicy::IsWalkable(Vector3 normal, float steepest) {
  const float length = normal.Length();
  // Dividing by the length allows normals that are not of length 1. With a steepest slope of 45
  // degrees, the upward share must reach about 0.707; the tiny slack lets a slope of exactly that
  // angle pass.
  return length > 1e-4f && normal.y / length >= std::cos(steepest * ToRadians) - 1e-5f;
}

}  // namespace Quelt::XR

using Quelt::XR::SurfacePolicy;

namespace {

constexpr float BodyRadius = 0.2f, StepsOver = 0.3f;  // metres

SurfacePolicy::Owner OwnerOf(const QueltXRRig& rig, const Collider& collider) {
  using enum SurfacePolicy::Owner;
  const Node& thing = collider.node();
  if (collider.trigger() || collider.kind() == Collider::Kind::Mover) return Trigger;
  if (thing.Above<PlayerNetworkSetup>()) return Person;
  if (thing.IsBelow(rig.node())) return Rig;
  if (thing.layer == Layers::Number("UI")) return Interface;
  // MayLand accepts only this answer, so anything that must not be landed on has to be caught
  // above.
  return Scene;
}

bool BodyFits(const QueltXRRig& rig, Vector3 feet) {
  const float height =
      std::max(rig.Head() ? rig.Head()->node().position().y - rig.Feet().y : 0, QueltXRRig::LowestBody);
  Collider* around[16];
  // With the feet at 0, the lower ball has its centre at 0.5 and its bottom at 0.3, so anything
  // lower than 0.3 m is stepped over.
  const size_t count =
      Physics::TouchCapsule(feet + Up * (StepsOver + BodyRadius), feet + Up * std::max(height, StepsOver + BodyRadius),
                            BodyRadius, around, {QueltXRRig::SolidLayers(), Physics::Filter::Pass});
  // Touching nothing passes as well; one collider that the rig cannot pass through is enough to
  // refuse.
  return std::all_of(around, around + count, [&](const Collider* one) { return rig.PassesThrough(*one); });
}

}  // namespace

bool QueltTeleportSurfaces::MayLand(const QueltXRRig& rig, const Physics::Hit& hit) {
  return hit.collider && SurfacePolicy::IsSurface(OwnerOf(rig, *hit.collider), false) &&
         SurfacePolicy::IsWalkable(hit.normal, MaxSlope) && !(*Refused)(hit.collider->node()) &&
         BodyFits(rig, hit.point) && Passage::MayGo(rig.Feet(), hit.point);
}
