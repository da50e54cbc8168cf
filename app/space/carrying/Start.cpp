/*
 * Ties carrying to teleporting, pointing, sight and the camera by adding functions to lists that
 * those parts ask. What decides about floors and pointers, and what waits for a headset rig, is
 * set before the first scene, while the grab without a headset and its hooks follow after it. Each
 * rig that is made gets both hand components, which are given that rig as they are added.
 */
#include "app/interface/focus/EditMode.h"
#include "app/people/headset/QueltTeleportSurfaces.h"
#include "app/people/headset/QueltXRPointerBridge.h"
#include "app/people/headset/QueltXRSession.h"
#include "app/people/moving/CameraOrbit.h"
#include "app/people/pointing/QueltSight.h"
#include "app/space/carrying/HandHolding.h"
#include "app/space/carrying/HeadsetGrab.h"
#include "app/space/carrying/QueltFlatGrab.h"
#include "app/space/elements/QueltElementProps.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "app/space/nodes/ApiObjectGrabbable.h"
#include "engine/physics/Collider.h"
#include "engine/scene/Program.h"

namespace {

// Things are no floors, unless their makers say so. The building is one.
bool NoFloor(const Node& node) {
  const auto* thing = node.Above<RuntimeMadeObject>();
  return thing && !thing->env && !thing->isSceneEnvironment && !QueltElementProps::IsTeleportable(thing);
}

// A HandHeld above the hit node decides alone, even if an element above it could be taken too.
// Otherwise the element must be unlocked, within its own holdFrom distance, and of a kind that is
// taken from afar.
bool WouldTake(Hand, const Physics::Hit& hit) {
  const Node& met = hit.collider->node();
  if (HandHeld* held = met.Above<HandHeld>()) return hit.distance <= HandHeld::Far && held->MayTake();
  const auto* thing = met.Above<RuntimeMadeObject>();
  const auto* grabbable = thing ? thing->node().Get<ApiObjectGrabbable>() : nullptr;
  return grabbable && hit.distance <= thing->Props().holdFrom && !thing->Props().locked && grabbable->MayCarry() &&
         HeadsetGrab::IsTakenFromAfar(thing->node());
}

void GiveHands(QueltXRRig& rig) {
  rig.node().Add<HandHolding>([&](HandHolding& hands) { hands.rig = rig; });
  rig.node().Add<HeadsetGrab>([&](HeadsetGrab& hands) { hands.rig = rig; });
}

}  // namespace

void StartSpaceCarrying(Start& start) {
  start.AfterFirstScene(&QueltFlatGrab::Ensure);
  start.AfterFirstScene([] {
    QueltFlatGrab::HandsBusy->Add(&EditMode::IsOn);  // there, E flies upwards
    // While something carried can be turned, the wheel belongs to it and not to the camera.
    CameraOrbit::WheelTaken->Add(&QueltFlatGrab::WheelTaken);
    QueltSight::Carried->Add(&QueltFlatGrab::Carries);
  });
  start.BeforeFirstScene([] {
    QueltTeleportSurfaces::Refused->Add(&NoFloor);
    QueltXRPointerBridge::Takes->Add(&WouldTake);
    QueltXRSession::Made->Listen(Action<QueltXRRig&>(&GiveHands));
  });
}
