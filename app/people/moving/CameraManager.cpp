/*
 * Runs the two views of the player here, which are two orbits on one camera: the first from
 * behind, the second with their own eyes. OnCreate collects them, OnDressed gives them something
 * to look at once an avatar is there, and Show turns one off and the other on. QueltZoomCameraMode
 * watches the distance of the first orbit, even while that is off, and calls Show when it has
 * crossed a limit for long enough.
 */
#include "app/people/moving/CameraManager.h"

#include "app/interface/focus/QueltMoveLock.h"
#include "app/interface/panels/QueltPointerMode.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/people/moving/PCPlayerUiManager.h"
#include "app/people/moving/PlayerMovement.h"
#include "app/people/moving/QueltSteadyEye.h"
#include "app/people/moving/QueltTouchFingers.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Screen.h"

void CameraManager::OnCreate() {
  auto* player = node().Get<PlayerNetworkSetup>();
  // Players of others, and a second manager, lose just this component; their node stays.
  if (Instance.Get() || !player || !player->mine || !player->cam) return Destroy(*this);
  Instance = this;
  currentActiveCamera = own_ = player->cam;
  Node& camera = player->cam->node();
  playerAudioListener = Ref<SoundListener>(node().Get<SoundListener>());
  cameraAudioListener = Ref<SoundListener>(camera.Get<SoundListener>());
  // The order found here matters: Orbit uses its bool as the index, false for the view from
  // behind.
  for (CameraOrbit* orbit : camera.AllBelow<CameraOrbit>()) orbits.emplace_back(orbit);
  if (CameraOrbit* tps = Orbit(false)) {
    OriginalTPSObject = tps->target;
    OriginaltpsMaxDistance = tps->maxDistance;
  }
  if (CameraOrbit* fps = Orbit(true)) {
    originalFpsObject = fps->target;
    OriginalfpsMaxDistance = fps->maxDistance;
  }
  // From here on the camera doesn't move with the body, and doesn't go with it either: OnDestroy
  // has to remove it.
  camera.SetParent(nullptr);
  player->onPlayerLoaded.Listen(this, &CameraManager::OnDressed);
  node().Need<QueltZoomCameraMode>();
  if (!DeviceManager::IsDesktop()) return;
  node().Need<QueltPointerMode>();
  QueltPointerMode::Capture();
}

void CameraManager::OnStart() { EnablePlayerAudioListener(); }

void CameraManager::OnDestroy() {
  // One that gave up in OnCreate was never Instance and must not take the camera along. own_ is
  // used because ViewThrough may have replaced currentActiveCamera.
  if (Instance.Get() == this && own_) Destroy(own_->node());
}

void CameraManager::HearFrom(bool camera) {
  if (playerAudioListener) playerAudioListener->SetEnabled(!camera);
  if (cameraAudioListener) cameraAudioListener->SetEnabled(camera);
}

// ---- what is looked at

void CameraManager::OnDressed(Node& head) {
  constexpr Vector3 LookPoint{0, -1.369f, 0};  // below the top of the head: what the camera circles
  Node& model = *node().Get<PlayerNetworkSetup>()->model();
  SetFpsCameraTarget(&QueltSteadyEye::Attach(head, model));
  // It hangs on the model, not on the head, so nodding doesn't move what the camera circles.
  Node& look = model.AddChild("PlayerLook");
  look.SetPosition(head.position() + LookPoint);
  OriginalTPSObject = look;
  Set3RDCameraTarget(&look);
}

void CameraManager::DisableCameraOrbits(bool disable) {
  for (const auto& orbit : orbits) {
    if (orbit) orbit->SetEnabled(!disable);
  }
}

void CameraManager::SetFpsCameraTarget(Node* target) {
  // Unlike Set3RDCameraTarget, this also changes what resetCameras goes back to.
  originalFpsObject = Ref<Node>(target);
  if (CameraOrbit* fps = Orbit(true)) fps->target = originalFpsObject;
}

void CameraManager::Set3RDCameraTarget(Node* target) {
  EnableCameraAudioListener();
  if (CameraOrbit* tps = Orbit(false)) tps->target = Ref<Node>(target);
}

void CameraManager::resetCameras() {
  EnableCameraAudioListener();
  if (CameraOrbit* tps = Orbit(false)) {
    tps->target = OriginalTPSObject;
    tps->maxDistance = OriginaltpsMaxDistance;
  }
  if (CameraOrbit* fps = Orbit(true)) {
    fps->target = originalFpsObject;
    fps->maxDistance = OriginalfpsMaxDistance;
  }
}

void CameraManager::changeCameraTarget(Node* target) {
  // The original targets are left as they are, so that resetCameras finds the way back.
  if (CameraOrbit* tps = Orbit(false)) {
    tps->target = Ref<Node>(target);
    tps->maxDistance = OriginaltpsMaxDistance;
  }
  if (CameraOrbit* fps = Orbit(true)) {
    fps->target = Ref<Node>(target);
    fps->maxDistance = OriginalfpsMaxDistance;
  }
}

// ---- the two views

void CameraManager::switchCamera() {
  CameraOrbit* tps = Orbit(false);
  bool fps = tps && tps->enabled();
  if (auto* zoom = node().Get<QueltZoomCameraMode>(); zoom && tps) {  // which would else switch back
    // From 5 metres, the distance becomes 0.9 and 5 is remembered for the way back. Had one stood
    // at 1.2, the way back would lead to 1.8.
    if (fps) farther_ = tps->DesiredDistance();
    tps->SetDesiredDistance(fps ? zoom->enterFirstPersonAt : std::max(farther_, zoom->leaveFirstPersonAt));
  }
  Show(fps);
}

// The view goes on in the direction in which one looked.
void CameraManager::Show(bool fps) {
  CameraOrbit *shown = Orbit(fps), *other = Orbit(!fps);
  // Without a target, isFps keeps its value too, so it still tells which view is there.
  if (!shown || !shown->target) return;
  if (PlayerMovement* player = PlayerMovement::Instance()) player->mainCamera = currentActiveCamera;
  isFps = fps;
  if (other && other->enabled()) {
    float yaw = other->xDeg, pitch = other->yDeg;
    other->SetEnabled(false);
    shown->SetEnabled(true);
    // The angles are set after SetEnabled, since enabling an orbit runs its Begin, which can
    // overwrite them.
    shown->xDeg = yaw;
    shown->yDeg = pitch;
  }
  // This is for when neither was on, as after DisableCameraOrbits.
  shown->SetEnabled(true);
}

// ---- switched by coming closer

void QueltZoomCameraMode::PullOut(CameraOrbit& orbit) const {
  PCPlayerUiManager* controls = PCPlayerUiManager::Instance.Get();
  // The first orbit is off now and doesn't zoom by itself. A wheel at -0.1 gives a pull of -1.2,
  // which takes 0.9 metres to 2.1, beyond the limit of 1.8. zoomValue is just read here;
  // CameraOrbit::Zoom empties it.
  float pull = (CameraOrbit::Wheel() + (controls ? controls->zoomValue : 0)) * firstPersonPullOut;
  auto pinch = QueltTouchFingers::PinchNow();
  if (pinch && Screen::Size().y >= 1) pull += (pinch->apart - pinch->before) / Screen::Size().y * pinchPullOut;
  if (pull != 0) orbit.SetDesiredDistance(orbit.DesiredDistance() - pull);
}

void QueltZoomCameraMode::OnFrame() {
  CameraManager* views = CameraManager::Instance.Get();
  CameraOrbit* orbit = views && !views->orbits.empty() ? views->orbits[0].Get() : nullptr;
  if (!orbit || QueltMoveLock::Held()) return;
  // Whoever flies, or looks at the map, has neither of the two: the wheel is for that.
  const bool looks = std::ranges::any_of(views->orbits, [](const auto& one) { return one && one->enabled(); });
  if (!looks) return;
  if (views->isFps) PullOut(*orbit);
  // One comes in at 0.9 but leaves beyond 1.8, so the view doesn't flicker at one limit. The 0.01
  // keeps a gap even if the two are set the wrong way round.
  bool close = orbit->DesiredDistance() <=
               (views->isFps ? std::max(leaveFirstPersonAt, enterFirstPersonAt + 0.01f) : enterFirstPersonAt);
  // The time starts anew when the wish changes or already matches the view. At 60 frames a second,
  // the eighth frame in a row switches.
  if (std::exchange(wanted_, close) != close || close == views->isFps) heldFor_ = 0;
  if (close == views->isFps || (heldFor_ += Clock::RealDelta()) < settleSeconds) return;
  heldFor_ = 0;
  // Whoever came closer than that starts from the limit, so pulling out takes the same way each
  // time.
  if (close) orbit->SetDesiredDistance(enterFirstPersonAt);
  close ? views->showFpsCamera() : views->show3rdCamera();
}
