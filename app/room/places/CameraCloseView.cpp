/*
 * Takes the camera close to a thing and back again. A prompt near the thing calls onClickBtn,
 * which starts or stops the view. Start notes how the camera stood, shows the way back, holds
 * movement and pointer, and then turns the orbit camera around pointToWatch. Stop puts things back
 * from those notes, whether the back button, OnFrame or OnDisable calls it. back_ doubles as the
 * sign that a view is running.
 */
#include "app/room/places/CameraCloseView.h"

#include "app/interface/focus/EditMode.h"
#include "app/interface/focus/QueltMoveLock.h"
#include "app/interface/notices/ScreenPlaces.h"
#include "app/interface/panels/QueltPointerMode.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/people/moving/CameraManager.h"
#include "app/people/players/MyFeet.h"
#include "app/people/pointing/QueltGrowPrompt.h"
#include "app/room/places/CloseViewBack.h"

using Quelt::UI::ScreenPlaces;

void CameraCloseView::OnStart() {
  // Views that have ended leave empty references behind; they are cleared out whenever another one
  // starts.
  std::erase_if(Instances.Get(), [](const auto& one) { return !one; });
  Instances->emplace_back(this);
  QueltGrowPrompt::Keep(node(), {.reach = DetectionRadius,
                                 .area = {this, &CameraCloseView::Area},
                                 .canGrow = {this,
                                             [](bool& can) {
                                               can = !EditMode::IsOn() && !DeviceManager::IsHeadset() &&
                                                     std::ranges::none_of(Instances.Get(), [](const auto& one) {
                                                       return one && one->viewing();
                                                     });
                                             }},
                                 .grow = {this, &CameraCloseView::onClickBtn}});
}

void CameraCloseView::Area(Bounds& area) {
  // Two opposite corners are enough to span the bounds: a size of 0.8 by 0.8 gives 0.4 and -0.4
  // both ways.
  area = {};
  for (const Vector2 corner : {size / 2, size / -2})
    area.Add(node().position() + node().rotation() * Vector3{corner.x, corner.y, 0});
}

void CameraCloseView::onClickBtn() { viewing() ? Stop() : Start(); }

void CameraCloseView::Start() {
  CameraManager* cameras = CameraManager::Instance.Get();
  if (!cameras || cameras->orbits.empty() || !cameras->orbits[0] || !pointToWatch) return;
  CameraOrbit& orbit = *cameras->orbits[0];
  const CameraOrbit* now = CameraOrbit::Current();
  // Has to come before anything below touches the camera. The angles are those of the camera in
  // use, which need not be the orbit whose distance and height are noted beside them.
  before_ = {cameras->isFps,          now ? now->xDeg : 0, now ? now->yDeg : 0,
             orbit.DesiredDistance(), orbit.overHead,      MyFeet()};

  back_ = Ref<Node>(CloseViewBack::Show({this, &CameraCloseView::Stop}).node());
  quiet_ = std::optional<Quiet>(ScreenPlaces::AllOfPlay);
  QueltMoveLock::Hold(this);
  QueltPointerMode::Hold(this);

  // Straight before it, so near that it fills most of the picture. The camera looks at what is above its target, as at
  // a person, and needs room around that: it can't lie in the wall.
  pointToWatch->SetPosition(node().position() + node().forward() * Before - Up * orbit.targetHeight);
  orbit.overHead = 0;
  orbit.maxDistance = std::max(orbit.maxDistance, 4.0f);
  cameras->Set3RDCameraTarget(pointToWatch.Get());
  cameras->show3rdCamera();
  const Vector3 towards = -pointToWatch->forward();
  // The yaw of the direction against the point's forward, in degrees: a forward along +x gives
  // -90.
  orbit.xDeg = std::atan2(towards.x, towards.z) / ToRadians;
  orbit.yDeg = 0;
  // The wider or higher side decides. For 2 by 1 metres that is 1.3, times 1.4 makes 1.82; if
  // Further is 1, 1.42 remain, because the target already lies 0.4 before the picture.
  orbit.SetDesiredDistance(std::max(size.y, size.x * 0.65f) * 1.4f * orbit.Further() - Before);
  startedViewing();
}

void CameraCloseView::Stop() {
  if (!viewing()) return;
  Destroy(**back_);
  // From here viewing() is false, so a second call of Stop returns at its top.
  back_ = Ref<Node>();
  quiet_ = std::optional<Quiet>();
  QueltMoveLock::Drop(this);
  QueltPointerMode::Drop(this);
  CameraManager* cameras = CameraManager::Instance.Get();
  if (cameras && !cameras->orbits.empty() && cameras->orbits[0]) {
    cameras->resetCameras();
    cameras->orbits[0]->overHead = before_.overHead;
    cameras->orbits[0]->SetDesiredDistance(before_.distance);
    cameras->isFps = before_.fps;
    cameras->showCorrectCamera();
    // Asked for anew after showCorrectCamera, since isFps may have brought back another camera,
    // and the angles belong to that one.
    if (CameraOrbit* now = CameraOrbit::Current()) {
      now->xDeg = before_.yaw;
      now->yDeg = before_.pitch;
    }
  }
  stoppedViewing();
}

void CameraCloseView::OnFrame() {
  if (!viewing()) return;
  // Somebody may have moved the person away meanwhile. Their eyes are still here.
  constexpr float Moved = 1;  // metres
  const std::optional<Vector3> feet = MyFeet();
  // If either place is unknown, nobody counts as moved and the view goes on.
  const bool isTakenAway = feet && before_.feet && Distance(*feet, *before_.feet) > Moved;
  if (const CameraOrbit* now = CameraOrbit::Current(); isTakenAway && now) {  // they look where they were turned to
    before_.yaw = now->xDeg;
    before_.pitch = now->yDeg;
  }
  if (EditMode::IsOn() || isTakenAway) Stop();
}
