#include "app/lab/card/LabCloseUp.h"

#include "app/interface/focus/EditMode.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/lab/card/LabCard.h"
#include "app/lab/core/LabEdit.h"
#include "app/lab/core/LabObject.h"
#include "app/lab/core/LabParts.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "engine/scene/Scene.h"

namespace Quelt::Interactables {

namespace {

// The camera, and how it stood before.
struct Before {
  Ref<CameraOrbit> orbit;
  Ref<Node> focus, target;
  Ref<QueltZoomCameraMode> zoom;
  float distance = 0, pitch = 0, yaw = 0, height = 0;
  bool active = false;
};
PerRun<Before> before;

CameraOrbit* OrbitOf(const CameraManager* views) {
  CameraOrbit* orbit = views && !views->isFps && !views->orbits.empty() ? views->orbits[0].Get() : nullptr;
  return orbit && orbit->ActiveAndEnabled() ? orbit : nullptr;
}

}  // namespace

bool LabCloseUp::Active() { return before->active; }

void LabCloseUp::Begin(LabObject& lab) {
  constexpr float Sizes = 4;  // as far away as four times its largest side
  CameraManager* views = CameraManager::Instance.Get();
  CameraOrbit* orbit = OrbitOf(views);
  if (!orbit || DeviceManager::IsHeadset() || EditMode::IsOn() || LabEdit::Owner()) return;

  Before& state = before;
  if (!state.active) {
    state = {.orbit = *orbit,
             .focus = state.focus,
             .target = orbit->target,
             .zoom = Ref<QueltZoomCameraMode>(views->node().Get<QueltZoomCameraMode>()),
             .distance = orbit->DesiredDistance(),
             .pitch = orbit->yDeg,
             .yaw = orbit->xDeg,
             .height = orbit->targetHeight,
             .active = true};
  }
  const Bounds bounds = LabParts::BoundsOf(lab.node());
  if (!state.focus) state.focus = Scenes::Active().Add("QueltLabCloseUp");
  if (state.zoom) state.zoom->SetEnabled(false);
  views->Set3RDCameraTarget(state.focus.Get());
  orbit->targetHeight = 0;

  const Vector3 size = bounds.size();
  const bool optics = lab.Def() && lab.Def()->sub == "optics";
  const float distance =
      std::clamp(Sizes * std::max({size.x, size.y, size.z}), optics ? NearestForOptics : Nearest, Farthest);
  orbit->SetDesiredDistance(distance);
  // The card of a phone has the lower half of the screen: the object stands in the upper one.
  constexpr float UnderIt = 0.42f;  // of the distance
  state.focus->SetPosition(bounds.center() - Up * (DeviceManager::IsMobile() ? UnderIt * distance : 0));
  orbit->yDeg = Pitch;
  if (const PlayerNetworkSetup* me = PlayerNetworkSetup::Instance.Get()) {
    constexpr float Aside = 30, AtOnce = 0.1f;  // past one's own shoulder, unless one stands in it
    const Vector3 way = bounds.center() - me->node().position();
    if (std::hypot(way.x, way.z) > AtOnce) orbit->xDeg = std::atan2(way.x, way.z) * ToDegrees + Aside;
  }
}

void LabCloseUp::Around(LabObject& lab) {
  Begin(lab);
  if (before->active && before->orbit) before->orbit->SetDesiredDistance(Farthest);
}

void LabCloseUp::End() {
  Before& state = before;
  if (!std::exchange(state.active, false) || !state.orbit) return;
  if (CameraManager* views = CameraManager::Instance.Get()) {
    if (state.target)
      views->Set3RDCameraTarget(state.target.Get());
    else
      views->resetCameras();
    views->EnablePlayerAudioListener();
  }
  state.orbit->targetHeight = state.height;
  state.orbit->SetDesiredDistance(state.distance);
  state.orbit->yDeg = state.pitch;
  state.orbit->xDeg = state.yaw;
  if (state.zoom) state.zoom->SetEnabled(true);
  state.orbit = nullptr;
}

void LabCloseUp::Boot() {
  LabCard::Opened->Listen(&LabCloseUp::Begin);
  LabCard::Closed->Listen(&LabCloseUp::End);
}

}  // namespace Quelt::Interactables
