#include "app/making/toolbox/QueltSpawnLanding.h"

#include "app/files/downloads/CacheSystem.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/making/editing/EditSnapPolicy.h"
#include "app/making/editing/QueltEditRecorder.h"
#include "app/making/editing/RestingPlace.h"
#include "app/making/editing/TurnToThing.h"
#include "app/making/panels/CreatorEdit.h"
#include "app/making/toolbox/QueltSpawnSizing.h"
#include "app/making/toolbox/RoomyFloor.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/people/pointing/QueltViewer.h"
#include "app/space/elements/ElementKind.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "app/space/nodes/DrawingFace.h"
#include "app/space/nodes/EditBounds.h"
#include "base/AlongGround.h"
#include "engine/scene/Clock.h"

using namespace Quelt::Editing;
using Quelt::Creator::CreatorEdit;
using Quelt::UI::QueltToasts, Quelt::UI::ToastKind;

void QueltSpawnLanding::OnCreate() {
  if (auto* element = node().Get<RuntimeMadeObject>())
    element->ContentBuilt.Listen(this, [this] { built_ = Clock::RealTime(); });
}

QueltSpawnLanding& QueltSpawnLanding::WhereOneLooks(Node& thing, Vector3 otherwise) {
  auto& lands = thing.Add<QueltSpawnLanding>();
  lands.onFloor = otherwise;
  lands.nearby = true;
  return lands;
}

void QueltSpawnLanding::TakeAway() {
  auto& element = *node().Get<RuntimeMadeObject>();
  CacheSystem* files = CacheSystem::Instance.Get();
  const bool told = files && ElementKind::Named(element.mytype).isModel && files->doesModelExist(element.spawnedLink);
  if (!told) QueltToasts::ShowKeyWith("toolbox.gone", ToastKind::Warning, {element.myName});
  const QueltEditRecorder::Quietly nothingToUndo;
  element.OnClickDelete();
}

namespace {

// Signs and boards show their face to whoever places them. By quarter turns they stay in line with the room.
float TurnToMaker(const Node& thing, Vector3 place) {
  const auto* board = thing.Below<DrawingFace>();
  const Node *face = board ? &board->node() : thing.Find(QueltSpawnLanding::Lettering), *eye = QueltViewer::Eye();
  return face && eye ? QuarterTurn(face->rotation() * -Forward, eye->position() - place) : 0;
}

// Nobody walks through a sofa, a table or a wall. What one could take in one hand is in nobody's way, and what one
// stands in holds nobody there.
bool IsFurniture(const RuntimeMadeObject& element, const Bounds& box, const EditPose& pose) {
  constexpr float Large = 0.6f, Thick = 0.25f;  // metres: along the longest side, and the one after that
  if (!ElementKind::Named(element.mytype).isModel || element.mytype == "mychar") return false;
  std::array sides{box.size().x, box.size().y, box.size().z};
  std::ranges::sort(sides, std::greater());
  if (sides[0] < Large || sides[1] < Thick) return false;
  const auto* person = PlayerNetworkSetup::Instance.Get();
  return !person || !box.Contains(pose.Rotation.Inverse() * (person->node().position() + Up - pose.Position));
}

Vector3 InFullView(Vector3 place, Vector3 size) {
  const Node* eye = QueltViewer::Eye();
  const float back = RoomyFloor::BackFor(size);
  return eye && back > 0 ? CreatorEdit::Floor(place + HeadingOf(place - eye->position()) * back) : place;
}

}  // namespace

void QueltSpawnLanding::OnFrame() {
  auto* thing = node().Get<QueltEditTarget>();
  if (!arrived_) {
    arrived_ = EditPose::Of(node());
    until_ = Clock::RealTime() + ContentSeconds;
  }
  if (!thing || !thing->IsAlive() || !thing->HasAuthority() || Clock::RealTime() > until_) return Destroy(*this);
  const std::optional<Bounds> box = QueltSpawnSizing::TryMeasure(&node());
  if (!box) {
    if (built_ && Clock::RealTime() > *built_ + ShownSeconds) TakeAway();
    return;
  }
  const float scale = target == 0 ? arrived_->Scale.x : target < 0 ? 1 : QueltSpawnSizing::Fit(*box, target);
  if (scale <= 0) return;
  EditPose pose = EditPose::Of(node());
  if (target != 0 && pose.Scale == arrived_->Scale) pose.Scale = One * scale;
  if (pose.Position == arrived_->Position) {
    const Bounds large{box->min * pose.Scale, box->max * pose.Scale};
    // Only now is it known how much room it needs.
    Vector3 size = large.size();
    if (const float turn = onFloor && outwards == Up ? TurnToMaker(node(), *onFloor) : 0; turn != 0) {
      pose.Rotation = Quaternion::Around(Up, turn) * pose.Rotation;
      size = large.Transformed(Matrix4::Pose({}, pose.Rotation, One)).size();
    }
    if (const auto looked = onFloor && nearby && onTables ? RoomyFloor::Looked(size, &node()) : std::nullopt)
      onFloor = looked;
    else if (onFloor && nearby)
      onFloor = RoomyFloor::Near(InFullView(*onFloor, size), size, &node());
    const bool madeToHang = RestingPlace::IsMadeToHang(large);
    if (onFloor && !nearby && target == 0 && (madeToHang || RestingPlace::IsMadeToStand(large)))
      StandAsFurniture(pose, large);
    const bool hung = (hangs || (nearby && madeToHang)) && HangUp(pose, large);
    if (onFloor && !hung)
      Rest(pose, large, *onFloor, outwards);
    else if (!hung && settles)
      Settle(pose, *box);
  }
  thing->MoveTo(pose);
  auto& element = *node().Get<RuntimeMadeObject>();
  if (IsFurniture(element, {box->min * pose.Scale, box->max * pose.Scale}, pose)) {
    const QueltEditRecorder::Quietly nothingToUndo;
    element.Tell("RPC_Set_Object_Trigger", false);
  }
  (*Landed)(element);
  TurnToThing::WhereItLanded(element);
  Destroy(*this);
}

// It may have been let go before its ghost knew how large it is: a shelf neither stands on the table nor hangs halfway
// in the floor where somebody has let it go at the wall.
void QueltSpawnLanding::StandAsFurniture(EditPose& pose, const Bounds& box) {
  const Node* eye = QueltViewer::Eye();
  if (!eye) return;
  const Ray sight{eye->position(), (*onFloor - eye->position()).Unit()};
  const RestingPlace::Thing thing{.pose = pose,
                                  .box = box,
                                  .level = CreatorEdit::Here().place.y,
                                  .own = [this](const Node& part) { return part.IsBelow(node()); },
                                  .isNew = true};
  const auto found = RestingPlace::Along(sight, sight, thing);
  if (!found) return;
  pose.Rotation = found->pose.Rotation;
  outwards = found->hangs.value_or(Up);
  if (found->hangs) return;
  const Vector3 middle = found->pose.Position + found->pose.Rotation * box.center();
  onFloor = Vector3{middle.x, found->level, middle.z};
}

// Pictures keep clear of each other: the next one hangs beside the last.
bool QueltSpawnLanding::HangUp(EditPose& pose, const Bounds& box) const {
  constexpr float Near = 7, Apart = 0.15f;  // metres
  const Camera* camera = QueltViewer::Camera();
  if (!camera || camera->flat) return false;
  const auto own = [this](const Node& part) { return part.IsBelow(node()); };
  const RestingPlace::Thing thing{.pose = pose, .box = box, .own = own, .node = &node()};
  const Vector3 eye = camera->node().position();
  const Ray looks = towards ? Ray{eye, (*towards - eye).Unit()} : camera->Through(camera->PixelSize() / 2);
  const auto wall = CreatorEdit::See(looks, Near, own);
  if (!wall || std::abs(wall->normal.y) > 0.5f) return false;
  const Vector3 along = Cross(Up, wall->normal).Unit();
  for (const float aside : {0, 1, -1, 2, -2}) {
    const Vector3 way = wall->point + along * (aside * (std::max(box.size().x, box.size().z) + Apart)) - eye;
    const Ray sight{eye, way.Unit()};
    const auto found = RestingPlace::Along(sight, sight, thing);
    if (!found || !found->hangs) continue;
    const Bounds place = box.Transformed(Matrix4::Pose(found->pose.Position, found->pose.Rotation, One));
    if (!RoomyFloor::IsFree(place, &node()) || !RestingPlace::IsSeenFrom(eye, found->pose, thing)) continue;
    pose.Position = found->pose.Position;
    pose.Rotation = found->pose.Rotation;
    return true;
  }
  return false;
}

namespace {

// From below the ground, one finds no floor: it is looked for from where the thing came.
bool IsAboveFloor(const Bounds& place, float cameAt) {
  constexpr float Sinks = 0.05f;  // metres
  Vector3 from = place.center();
  from.y = std::max(from.y, cameAt);
  const float floor = CreatorEdit::Floor(from).y;
  return floor == from.y || floor <= place.min.y + Sinks;  // there is none, or it is below
}

}  // namespace

// On what is near, and where nothing stands yet: else below that place or beside it, in steps of its own size.
void QueltSpawnLanding::Settle(EditPose& pose, const Bounds& box) const {
  constexpr Vector2 Steps[]{{0, 0}, {0, -1}, {0, -2}, {1, 0}, {-1, 0}, {0, 1}, {1, -1}, {-1, -1}, {2, 0}, {-2, 0}};
  constexpr float Apart = 0.1f;  // metres
  const Node* eye = QueltViewer::Eye();
  const Bounds large{box.min * pose.Scale.x, box.max * pose.Scale.x};
  const Vector3 step = large.size() + One * Apart;
  std::optional<EditSnapPolicy::Placement> first;
  for (const Vector2& by : Steps) {
    const auto at = EditSnapPolicy::Settle(pose.Position + pose.Rotation * Vector3{by.x * step.x, by.y * step.y, 0},
                                           pose.Rotation, large, &node(), 0, eye ? eye->forward() : Vector3{});
    if (!first) first = at;
    const Bounds place = large.Transformed(Matrix4::Pose(at.Position, at.Rotation, One));
    if (!RoomyFloor::IsFree(place, &node()) || (by != Vector2{} && !IsAboveFloor(place, pose.Position.y))) continue;
    first = at;
    break;
  }
  pose.Position = first->Position;
  pose.Rotation = first->Rotation;
}

void QueltSpawnLanding::Rest(EditPose& pose, const Bounds& box, Vector3 point, Vector3 outwards) {
  pose.Rotation = EditSnapPolicy::Align(pose.Rotation, outwards, box.size());
  pose.Position = EditSnapPolicy::Touching(pose.Rotation, box, point, outwards);
}
