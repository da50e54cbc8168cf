#include "app/making/editing/QueltEditTarget.h"

#include "app/making/editing/QueltEditRecorder.h"
#include "app/making/editing/state/MovedByHand.h"
#include "app/network/Multiplayer.h"
#include "app/network/poses/QueltNetworkTransform.h"
#include "app/space/elements/NetworkGrabbing.h"
#include "app/space/elements/QueltBlob.h"
#include "app/space/elements/QueltElementProps.h"
#include "app/space/elements/QueltObjectRecord.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "app/space/nodes/ApiObjectGrabbable.h"
#include "app/space/nodes/EditPivotAnchor.h"
#include "app/space/nodes/PlacesInSettings.h"
#include "engine/physics/Body.h"
#include "engine/scene/Clock.h"

using namespace Quelt::Editing;

namespace {

PerRun<std::vector<QueltEditTarget*>> all;

// How much of each axis; none of what has no length.
Vector3 Shares(Vector3 part, Vector3 of) {
  for (int axis = 0; axis < 3; ++axis) part[axis] = of[axis] == 0 ? 0 : part[axis] / of[axis];
  return part;
}

EditTransformBlock TransformOf(const QueltElementProps& props) {
  return props.hasPivot ? EditTransformBlock().WithPivot(props.Pivot()) : EditTransformBlock();
}

}  // namespace

// ---- all of them

std::vector<QueltEditTarget*> QueltEditTarget::All() { return all; }

QueltEditTarget* QueltEditTarget::Find(std::string_view id) {
  const auto found = std::ranges::find_if(all.Get(), [&](auto* one) { return one->IsAlive() && one->Id() == id; });
  return found == all->end() ? nullptr : *found;
}

void QueltEditTarget::OnCreate() {
  all->push_back(this);
  auto& anchor = node().Need<EditPivotAnchor>();
  element().ContentBuilt.Listen(&anchor, &EditPivotAnchor::Renew);
  element().PropsChanged.Listen(this, &QueltEditTarget::ShowPivot);
  if (auto* pose = node().Get<QueltNetworkTransform>())
    pose->AuthorityChanged.Listen(this, [this] { AuthorityChanged(); });
  if (auto* net = node().Get<NetView>()) {
    net->view().Refused.Listen(this, [this] { AuthorityChanged(); });
    net->view().calls.Add("RPC_SetPivot", this, &QueltEditTarget::RPC_SetPivot);
    net->view().calls.Add("RPC_ClearPivot", this, &QueltEditTarget::RPC_ClearPivot);
  }
}

void QueltEditTarget::OnDestroy() {
  gone_ = true;
  std::erase(all.Get(), this);
  Despawned();
}

// ---- what it is

RuntimeMadeObject& QueltEditTarget::element() const { return *node().Get<RuntimeMadeObject>(); }

std::string QueltEditTarget::Id() const {
  const std::string& id = element().objectApiID;
  return id.empty() ? "local:" + std::to_string(node().id()) : id;
}

bool QueltEditTarget::IsAlive() const { return !gone_ && !Ended() && !element().beingDeleted; }
bool QueltEditTarget::IsSurroundings() const { return element().env || element().isSceneEnvironment; }
std::optional<Bounds> QueltEditTarget::RestBounds() const { return node().Get<EditPivotAnchor>()->RestBounds(); }

// ---- who may change it

bool QueltEditTarget::IsNetworked() const {
  auto* net = node().Get<NetView>();
  return net && net->id() && Multiplayer::InRoom();
}
bool QueltEditTarget::HasAuthority() const { return !IsNetworked() || node().Get<NetView>()->IsMine(); }
// Also where it is nobody's and this device merely decides: else it is another's as soon as the line is down.
void QueltEditTarget::RequestAuthority() {
  if (IsNetworked()) node().Get<NetView>()->view().AskForIt();
}

void QueltEditTarget::MoveInPlay(const EditPose& pose, const EditPose& home) {
  const bool byHand = !QueltEditRecorder::IsQuiet();
  if (IsLocked() && byHand) return;
  if (auto* part = byHand ? node().Get<MovedByHand>() : nullptr) part->BeforeMove();
  node().Get<QueltNetworkTransform>()->MoveInPlay(pose, home);
}

// ---- how it is

const EditObjectState& QueltEditTarget::State() const {
  if (Clock::RealTime() >= toldUntil_) state_ = Read();
  return state_;
}

EditObjectState QueltEditTarget::Read() const {
  const RuntimeMadeObject& thing = element();
  const QueltElementProps& props = thing.Props();
  const auto frozen = [](bool all) { return all ? EditFrozenAxes::All : EditFrozenAxes::None; };
  EditObjectState state;
  state.Identity = {thing.myName, props.locked, EditFrozenAxes(props.lockedAxes & 7)};
  state.Transform = TransformOf(props);
  const auto* hands = node().Get<NetworkGrabbing>();
  state.Physics = {hands && hands->gravityStatus, thing.isKinematic,           thing.isTrigger,
                   !thing.isBoxCollider,          frozen(thing.isRBPosFrozen), frozen(thing.isRBRotFrozen)};
  if (const auto* body = node().Get<Body>()) state.Physics = state.Physics.WithMass(body->mass());
  if (const auto* hold = node().Get<ApiObjectGrabbable>())
    state.Interaction = {hold->isGrabbable, hold->isDistanceGrabbable};
  state.Interaction = state.Interaction.WithDistance(props.holdFrom);
  if (props.painted) state.Appearance = state.Appearance.WithTint(props.Paint());
  state.Appearance.IsVisible = thing.isMeshVisible;
  return state;
}

void QueltEditTarget::ApplyState(const EditObjectState& wanted) {
  const QueltEditRecorder::Quietly ownEntry;  // who applies it has one for undo
  const EditObjectState before = State();
  EditObjectState next = wanted;
  // A thing that falls can't let people through, and the other way round: the later wish counts.
  const bool chosen =
      next.Physics.UsesGravity != before.Physics.UsesGravity || next.Physics.IsTrigger != before.Physics.IsTrigger;
  if (next.Physics.UsesGravity && next.Physics.IsTrigger && chosen) {
    next.Physics.IsTrigger = before.Physics.UsesGravity;
    next.Physics.UsesGravity = !next.Physics.IsTrigger;
  }
  const EditStateBlocks changed = MultiEditPolicy::Changed(before, next);
  if (changed == EditStateBlocks::None) return;
  (*RuntimeMadeObject::Changing)(element());
  state_ = next;
  toldUntil_ = Clock::RealTime() + 1;
  auto* net = node().Get<NetView>();
  if (next.Identity.Name != before.Identity.Name) element().SetPhotonName(next.Identity.Name);
  if (MultiEditPolicy::Has(changed, EditStateBlocks::Physics)) TellPhysics(before.Physics, next.Physics);
  if (next.Interaction.IsGrabbable != before.Interaction.IsGrabbable)
    net->Keep("RPC_Set_Object_Grabbable", next.Interaction.IsGrabbable);
  if (next.Appearance.IsVisible != before.Appearance.IsVisible)
    net->Keep("RPC_SetMeshRenderer", next.Appearance.IsVisible);
  TellProps(next, MultiEditPolicy::Has(changed, EditStateBlocks::Transform) ? TakePivot(next.Transform) : NewMeasure());
}

// The thing itself goes there, so that nothing seems to move.
NewMeasure QueltEditTarget::TakePivot(const EditTransformBlock& next) const {
  const EditPose now = EditPose::Of(node());
  const Vector3 pivot = next.Pivot, size = node().worldScale();
  auto* anchor = node().Get<EditPivotAnchor>();
  const Vector3 goes = (next.HasPivot ? anchor->Apply(pivot) : anchor->Clear()) - now.Position;
  if (IsNetworked()) {
    RoomView& view = node().Get<NetView>()->view();
    if (next.HasPivot)
      view.Call(CallTo::Others, "RPC_SetPivot", pivot.x, pivot.y, pivot.z);
    else
      view.Call(CallTo::Others, "RPC_ClearPivot");
  }
  const NewMeasure measure{.moves = Shares(now.Rotation.Inverse() * goes, size), .around = Shares(size, now.Scale)};
  auto* pose = node().Get<QueltNetworkTransform>();
  pose->MoveInPlay(measure.Pose(now), pose->IsDisplaced() ? measure.Pose(pose->AuthoredPose()) : measure.Pose(now));
  return measure;
}

// The room takes the other two away from what begins to fall.
void QueltEditTarget::TellPhysics(EditPhysicsBlock now, const EditPhysicsBlock& next) const {
  auto* net = node().Get<NetView>();
  if (next.UsesGravity != now.UsesGravity) net->Keep("RPC_Set_Object_Gravity", next.UsesGravity);
  if (next.UsesGravity && !now.UsesGravity) now.IsTrigger = now.IsKinematic = false;
  if (next.IsTrigger != now.IsTrigger) net->Keep("RPC_Set_Object_Trigger", next.IsTrigger);
  if (next.IsKinematic != now.IsKinematic) net->Keep("RPC_Set_Object_Kinematic", next.IsKinematic);
  if (next.IsMeshCollider != now.IsMeshCollider) net->Keep("RPC_Set_Object_Colliders", !next.IsMeshCollider);
  if (next.FrozenPosition != now.FrozenPosition)
    net->Keep("RPC_Set_Object_Position_Frozen", next.FrozenPosition != EditFrozenAxes::None);
  if (next.FrozenRotation != now.FrozenRotation)
    net->Keep("RPC_Set_Object_Rotation_Frozen", next.FrozenRotation != EditFrozenAxes::None);
  if (next.Mass != now.Mass) net->Keep("RPC_Set_Object_Mass", next.Mass);
}

void QueltEditTarget::TellProps(const EditObjectState& next, const NewMeasure& measure) const {
  const QueltElementProps before = element().Props();
  QueltElementProps props = before;
  props.locked = next.Identity.IsLocked;
  props.lockedAxes = int(next.Identity.LockedAxes);
  props.holdFrom = next.Interaction.DistanceMetres;
  props.painted = next.Appearance.HasTint;
  if (next.Appearance.HasTint) props.SetPaint(next.Appearance.Tint);
  if (next.Transform != TransformOf(before)) {
    props.SetPivot(next.Transform.Pivot);
    props.hasPivot = next.Transform.HasPivot;
  }
  if (const std::string text = props.Write(); text != before.Write()) {
    element().WhenKnown({this, [this, text, measure] {
                           const std::string all = QueltBlob::KeepExtras(element().CurrentProps(), text);
                           element().SetElementBlob(QueltObjectRecord::Remeasured(all, measure));
                         }});
  }
}

// Its place is where its owner says.
void QueltEditTarget::ShowPivot() {
  const QueltElementProps& props = element().Props();
  auto* anchor = node().Get<EditPivotAnchor>();
  if (!props.hasPivot)
    anchor->Clear();
  else if (!anchor->HasPivot() || anchor->Pivot() != props.Pivot())
    anchor->Apply(props.Pivot());
}

// The others hear of it before the place that goes with it, and the settings come later.
void QueltEditTarget::RPC_SetPivot(float x, float y, float z) {
  auto* anchor = node().Get<EditPivotAnchor>();
  const Vector3 pivot = EditTransformBlock().WithPivot({x, y, z}).Pivot;
  if (!anchor->HasPivot() || (anchor->Pivot() - pivot).LengthSquared() >= 1e-10f) anchor->Apply(pivot);
}

void QueltEditTarget::RPC_ClearPivot() { node().Get<EditPivotAnchor>()->Clear(); }
