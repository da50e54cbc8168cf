/*
 * Makes the camera circle the selected thing for as long as this component lives. Toggle creates
 * it, and Begin stores the camera's settings before changing them. OnFrame turns and zooms by
 * mouse, while OnLateFrame watches whether selection, camera and mode still fit. Toggling off and
 * a mismatch both just destroy the node, so that the restoring stands in one place, OnDestroy.
 */
#include "app/making/inspector/EnvEditor.h"

#include "app/interface/focus/EditPointer.h"
#include "app/interface/focus/QueltMoveLock.h"
#include "app/interface/panels/QueltPointerMode.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/making/editing/EditBar.h"
#include "app/making/editing/EditCameraDriver.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/room/RoomTool.h"
#include "app/space/nodes/EditBounds.h"
#include "engine/input/Mouse.h"
#include "engine/scene/Scene.h"

namespace Quelt::Creator {

using namespace Quelt::Editing;

namespace {

Only<EnvEditor> now;

EditSession& Session() { return QueltEditPresenter::Ensure().Session(); }

}  // namespace

void EnvEditor::AddChip() {
  RoomTools::Add({.id = "Around",
                  .group = RoomTool::Group::View,
                  .icon = "cached",
                  .label = "edit.around",
                  .press = &EnvEditor::Toggle,
                  .shown = &EditBar::ForThings,
                  .lit = &EnvEditor::IsOn,
                  .usable = [] { return Session().SelectionCount() > 0; }});
}

bool EnvEditor::IsOn() { return bool(now); }

void EnvEditor::Toggle() {
  if (now) return DestroyNow(now->node());
  IEditTarget* thing = Session().Selection();
  if (thing && thing->IsAlive() && CameraOrbit::Current())
    Scenes::Kept().Add("EnvEditor").Add<EnvEditor>().Begin(*thing);
}

void EnvEditor::Begin(IEditTarget& thing) {
  now = this;
  thing_ = Ref<IEditTarget>(thing);
  CameraOrbit& camera = *CameraOrbit::Current();
  camera_ = camera;
  EditCameraDriver& driver = QueltEditPresenter::Ensure().CameraDriver();
  // Mode and pose have to be read before Walk is set below; OnDestroy needs them to go on flying
  // from the same spot.
  flew_ = driver.Mode() == EditCameraMode::Fly;
  view_ = EditPose::Of(camera.node());
  driver.SetMode(EditCameraMode::Walk);
  target_ = camera.target;
  height_ = camera.targetHeight;
  distance_ = camera.DesiredDistance();
  farthest_ = camera.maxDistance;
  overHead_ = camera.overHead;
  walls_ = camera.collisionLayers;
  lowest_ = camera.yMinLimit;
  camera.yMinLimit = 0;  // not from below the floor
  const auto box = EditBounds::TryMeasureWorld(thing.node());
  camera.target = thing.node();
  // Counted from the node's own position: a box centred at y 2.5 on a node at y 1.5 gives 1.
  // Without a box the camera circles that position itself, from a distance of 3.
  camera.targetHeight = box ? box->center().y - thing.node().position().y : 0;
  camera.overHead = 0;
  camera.maxDistance = Farthest;
  camera.collisionLayers = 0;
  camera.SetDesiredDistance(box ? EditCameraDriver::DistanceFor(*box, 60) : 3);
  QueltMoveLock::Hold(this);
  QueltEditPresenter::Ensure().CameraDriver().IsListening = false;
}

// While somebody edits, the camera leaves the mouse to the tools. The right button turns it, as elsewhere there.
void EnvEditor::OnFrame() {
  constexpr float PerNotch = 0.1f;  // of the distance
  const Mouse* mouse = Mouse::Current();
  if (!camera_ || !mouse || DeviceManager::IsMobile()) return;
  // Decided only at the press: a turn begun over the scene goes on across a panel, and one begun
  // on a panel never turns the camera.
  if (mouse->WentDown(Mouse::RightButton)) onPanel_ = EditPointerOverUi::Chrome(mouse->position());
  if (mouse->Held(Mouse::RightButton) && !onPanel_) {
    const Vector2 by = Mouse::Look() * QueltPointerMode::MouseSpeed() * 0.02f;
    camera_->Turn(by.x * camera_->xSpeed, by.y * camera_->ySpeed);
  }
  const float notches = CameraOrbit::WheelBelongsToInterface() ? 0 : mouse->scroll().y / 120;
  // Each notch scales the distance, so that steps feel alike near and far and cancel each other
  // out. From 10, one notch forward asks for 9 and two for 8.1; one back asks for about 11.1.
  if (notches != 0) camera_->SetDesiredDistance(camera_->DesiredDistance() * std::pow(1 - PerNotch, notches));
}

// Whoever frames something, or goes elsewhere, flies there.
void EnvEditor::OnLateFrame() {
  const EditCameraDriver& driver = QueltEditPresenter::Ensure().CameraDriver();
  if (driver.IsHeld()) return;  // the map gives the camera back
  if (driver.Mode() == EditCameraMode::Fly || !QueltEditPresenter::IsEditing() || !IEditTarget::Lives(thing_) ||
      !(Session().Selection() == thing_.Get()) || !(CameraOrbit::Current() == camera_.Get()))
    Destroy(node());
}

// The person may have left meanwhile.
void EnvEditor::OnDestroy() {
  QueltMoveLock::Drop(this);
  // The presenter may be gone by now, so Instance is tested first.
  if (QueltEditPresenter::Instance) QueltEditPresenter::Instance->CameraDriver().IsListening = true;
  if (!camera_) return;
  if (target_) camera_->target = target_;
  camera_->targetHeight = height_;
  camera_->overHead = overHead_;
  camera_->maxDistance = farthest_;
  camera_->collisionLayers = walls_;
  camera_->yMinLimit = lowest_;
  camera_->SetDesiredDistance(distance_);
  // Flying resumes only for somebody who flew before and still edits.
  if (!flew_ || !QueltEditPresenter::IsEditing()) return;
  EditCameraDriver& driver = QueltEditPresenter::Instance->CameraDriver();
  // Already flying means that something else has started it since Begin set Walk; putting view_ on
  // the camera would undo where that one is going.
  if (driver.Mode() == EditCameraMode::Fly) return;
  driver.SetMode(EditCameraMode::Fly);
  view_.PutOn(camera_->node());
}

}  // namespace Quelt::Creator
